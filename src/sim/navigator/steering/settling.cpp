#include "sim/navigator/steering/settling.h"

#include "sim/navigator/arrival/packing.h"
#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/steering/crowd_contact.h"
#include "sim/navigator/steering/lanes.h"
#include "sim/navigator/steering/liveness.h"
#include "sim/navigator/steering/patience.h"
#include "sim/navigator/steering/ranks.h"
#include "sim/navigator/steering/rechoose.h"
#include "sim/navigator/steering/standstills.h"

#include <algorithm>

namespace vh::sim::nav {
namespace {

constexpr Tick ranksMatterFor =
    180;  // Ticks without progress after which any arrived mate is as good as another.

template <class Map>
std::int64_t countIn(const Map& counts, const typename Map::key_type& key, std::int64_t otherwise) {
    const auto found = counts.find(key);
    return found != counts.end() ? found->second : otherwise;
}

class SettleTest {
  public:
    SettleTest(Mover& stalled, const Field& route, std::int64_t distance)
        : mover(stalled),
          member(stalled.member),
          field(route),
          value(route.known(stalled.cell)),
          toTarget(distance),
          size(stalled.body.size()),
          rank(stalled.sinceProgress() < ranksMatterFor ? rankOf(stalled.point, member.unit) : noRank) {}

    bool run() {
        if (value == unreached) return false;
        if (isAloneAtTarget()) return true;
        if (isSentAlone() && !(toTarget <= crowdRadius() && isPlaceTaken())) return false;
        const CrowdContact contact = crowdContact(mover, field, toTarget, rank);
        const bool blocked = contact.blocked || (contact.busy && mover.rules.ownTest && isPressed());
        if (isJammedNearTarget()) return true;
        if (!blocked && !contact.arrivedAhead && !isInsideArea()) return false;
        if (blocked && toTarget <= crowdRadius() && mayStopHere()) return true;
        if (!mover.rules.shares) return false;

        member.windowMark = true;
        return hasNoBetterPlace() && isWithinLimit(contact.bestAhead);
    }

  private:
    bool sharesTarget() const {
        return mover.inFormation() || countIn(mover.group.areaSizes, member.targetCell, 1) > 1;
    }
    bool isOutOfExitLanes() const { return !inExitLane(mover.world, mover.unit, mover.body.span()); }
    std::int64_t ownAreaBound() const { return areaBound(mover.world, mover.group, member); }

    bool isAloneAtTarget() const {
        return mover.rules.shares && member.slot == noSlot && !sharesTarget() &&
               toTarget <= mover.body.span() + 4 && isOutOfExitLanes();
    }
    // Where nobody else was sent there is no crowd to arrive in: those in the way are strangers, and there
    // are better remedies for them than to stop short.
    bool isSentAlone() const {
        return mover.rules.shares && member.slot == noSlot && !sharesTarget() && mover.point.refs <= 1 &&
               countIn(mover.nav.core.anchorCounts, destinationOf(member.commandKey), 0) == 0;
    }
    // Whoever only passes over the place leaves it again.
    bool isPlaceTaken() const {
        return anyBody(mover.world, mover.body.at(mover.goal()), member.unit, [&](std::int32_t id) {
            const Member* const other = mover.nav.core.members.find(id);
            return !other || !wantsToGoOn(mover.world, *other);
        });
    }
    // Units that were sent one by one to places in the same crowd would all wait for each other to move on.
    bool isJammedNearTarget() const {
        constexpr Tick jammedFor = 300;
        constexpr std::int64_t nearTarget = 16 * cellSize, fewMates = 8;
        return mover.rules.shares && mover.point.refs <= fewMates && mover.sinceProgress() >= jammedFor &&
               toTarget <= nearTarget && !mover.waitedAtPassage && mayStopHere();
    }
    bool isInsideArea() const {
        return mover.rules.shares && rank == noRank && (member.slot != noSlot || sharesTarget()) &&
               value <= ownAreaBound();
    }

    // Returns a generous radius, in map units, for those who have arrived so far.
    std::int64_t crowdRadius() const {
        const std::int64_t units =
            countIn(mover.nav.core.anchorCounts, destinationOf(member.commandKey), 0) + 1;
        const std::int64_t hundredths = rootOf(units * 100'000'000 / 31416);  // Of a disc of that area.
        return hundredths * mover.body.span() / 25 + 2 * mover.body.span();
    }

    // Returns the highest route value that a place so far away can have with no wall in between.
    std::int64_t valueAcross(std::int64_t distance) const {
        constexpr std::int64_t throughCrowd =
            4;  // A field charges so much more for the ground of units at rest.
        return (diagonalCost * distance / cellSize + 3 * straightCost * size) *
               (field.softMet ? throughCrowd : 1);
    }
    bool mayStopHere() const { return value <= valueAcross(toTarget) && isOutOfExitLanes(); }

    // True when a body stands on every neighbouring cell that lies lower.
    bool isPressed() const {
        return std::ranges::none_of(neighbourSteps, [&](Cell by) {
            return field.known(mover.cell + by) < value && mover.canStep(by);
        });
    }
    bool canStepToPlace() const {
        const std::int64_t ownSq = cellsApartSq(mover.cell, mover.goal());
        return std::ranges::any_of(neighbourSteps, [&](Cell by) {
            return cellsApartSq(mover.cell + by, mover.goal()) < ownSq && mover.canStep(by);
        });
    }

    bool hasNoBetterPlace() {
        const bool stuck = isPressed() && !(member.slot != noSlot && canStepToPlace());
        if (!stuck && mover.sinceProgress() < patience::window) return false;
        if (member.ringRechooses >= maxRechooses || mover.onGoal()) return true;
        ++member.ringRechooses;
        if (!rechoose(mover, field) && stuck) return true;
        showLife(member, mover.now);
        return false;
    }

    // Units that a factory sends to one place come one by one, so the area is that of all who came and will
    // come.
    std::int64_t boundOfAllComers() const {
        constexpr std::int64_t most = 1 << 24;
        const Point& point = mover.point;
        const std::int64_t sent = countIn(mover.group.areaSizes, member.targetCell, 1);
        const std::int64_t arrived = countIn(mover.nav.core.arrivedArea, destinationOf(member.commandKey), 0);
        const std::int64_t cells = std::max(static_cast<std::int64_t>(point.footprintPeak),
                                            arrived + static_cast<std::int64_t>(point.footprintSum));
        const std::int64_t comers = std::min((cells + member.footprintArea - 1) / member.footprintArea, most);
        if (comers <= sent) return ownAreaBound();
        return packedBound(mover.world, mover.group, mover.group.packBounds[member.targetCell],
                           member.targetCell, static_cast<std::int32_t>(comers));
    }

    bool isWithinLimit(std::uint32_t bestAhead) {
        const std::int64_t growth = 2 * straightCost * size, radius = crowdRadius();
        const bool justBehindMate = bestAhead != unreached && value <= bestAhead + growth;
        std::int64_t widest = std::max(valueAcross(2 * radius), justBehindMate ? bestAhead + growth : 0);
        if (static_cast<std::int32_t>(member.commandKey.commandId) < -1)
            widest = std::min(widest, growth + boundOfAllComers() * (size + 1) * 9 / (8 * size));
        widest = std::min<std::int64_t>(widest, unreached - 1);

        const std::int64_t limit =
            member.settleLimit != 0 ? member.settleLimit : std::min(widest, growth + ownAreaBound());
        if (value <= limit && (toTarget <= 2 * radius || justBehindMate) && mayStopHere()) return true;
        if (limit < std::min<std::int64_t>(widest, value)) showLife(member, mover.now);
        member.settleLimit = static_cast<std::uint32_t>(std::min(limit + growth, widest));
        return false;
    }

    Mover& mover;
    Member& member;
    const Field& field;
    const std::uint32_t value;  // Of the member's cell.
    const std::int64_t toTarget, size;
    const std::int32_t rank;
};

}  // namespace

bool settleWindow(Mover& mover, std::int64_t toTarget) {
    const Field* const field = mover.readableField();
    return field && (!mover.member.cutOff || mover.hasPlace()) && mover.rules.completes &&
           SettleTest(mover, *field, toTarget).run();
}

}  // namespace vh::sim::nav
