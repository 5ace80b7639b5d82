#include "sim/navigator/steering/ending/settling.h"

#include "sim/membership/listing.h"
#include "sim/navigator/arrival/packing.h"
#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/members/upkeep.h"
#include "sim/navigator/steering/attack/gap_walk.h"
#include "sim/navigator/steering/ending/crowd_contact.h"
#include "sim/navigator/steering/ending/liveness.h"
#include "sim/navigator/steering/ending/ranks.h"
#include "sim/navigator/steering/ending/rechoose.h"
#include "sim/navigator/steering/ending/standstills.h"
#include "sim/navigator/steering/lanes/lanes.h"
#include "sim/navigator/steering/patience.h"
#include "sim/navigator/steering/remedies/detours.h"
#include "sim/orders/queue.h"
#include "sim/world/unit_facts.h"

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
        if (!blocked && !contact.arrivedAhead && !contact.atGoal && !isInsideArea()) return false;
        if (blocked && toTarget <= crowdRadius() && mayStopHere()) return true;
        if (!mover.rules.shares) return false;

        member.windowMark = true;
        return (contact.atGoal || goesOnFromHere() || touchesCrowd(contact.bestAhead)) &&
               hasNoBetterPlace() && isWithinLimit();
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
    // True for a body that has nothing to do with the crowd here, and stays where it is.
    bool isStranger(std::int32_t id) const {
        const Unit* const other = living(mover.world, id);
        if (!other) return false;
        if (!mover.world.allied(other->owner, mover.unit.owner)) return true;
        const Anchor* const anchor = mover.nav.core.anchors.find(id);
        return other->orders.empty() &&
               !(anchor && lengthSq(goalOf(anchor->commandKey) - goalOf(member.commandKey)) <=
                               square(2 * mover.body.span()));
    }
    bool isBarredByStranger() const {
        return std::ranges::any_of(neighbourSteps, [&](Cell by) {
            const Cell to = mover.cell + by;
            return field.known(to) < value && step(mover.plane, mover.cell, by) &&
                   std::ranges::any_of(stepBodies(mover.world, mover.unit, mover.cell, to),
                                       [&](std::int32_t id) { return isStranger(id); });
        });
    }
    // Units that were sent one by one to places in the same crowd would all wait for each other to move on.
    // Past strangers they have other remedies, but not when an enemy has closed the only way.
    bool isJammedNearTarget() const {
        constexpr Tick jammedFor = 300, triesFor = 900;
        constexpr std::int64_t nearTarget = 16 * cellSize, fewMates = 8;
        return mover.rules.shares && mover.point.refs <= fewMates && mover.sinceProgress() >= jammedFor &&
               toTarget <= nearTarget && !mover.waitedAtPassage && mayStopHere() &&
               (mover.sinceProgress() >= triesFor || !isBarredByStranger());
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
        return hundredths * mover.body.span() / 75 + 2 * mover.body.span();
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

    // Nobody stays at a waypoint, so there is no crowd to touch.
    bool goesOnFromHere() const { return currentIndex(mover.unit) + 1 < mover.unit.orders.size(); }
    // Each who arrives in the crowd stands next to one who has, so that a chain leads from it to the goal.
    // The mate behind a wall is near, but not by the way there.
    bool touchesCrowd(std::uint32_t bestAhead) const {
        return bestAhead != unreached && value <= bestAhead + valueAcross(2 * mover.body.span());
    }

    // The last fifth of a crowd shut hardly anybody out, wherever they stop. And nobody stays at a waypoint.
    bool hasManyBehind() const {
        constexpr std::int64_t share = 4;
        const std::int64_t arrived =
            countIn(mover.nav.core.anchorCounts, destinationOf(member.commandKey), 0);
        return !goesOnFromHere() && share * mover.point.refs >= arrived;
    }
    // Stopping at the first who have arrived would fill the way in, with free ground behind them.
    bool goesRoundCrowd() const {
        return mover.hasPlace() && !mover.onGoal() &&
               (hasManyBehind() ? detourToPlace(mover) : member.lineOpen && localDetour(mover, nullptr));
    }

    bool hasNoBetterPlace() {
        const bool isLarge = isLargeCrowd(mover.nav.core, member.commandKey);
        if (isLarge && goesRoundCrowd()) return false;
        const bool stuck = isPressed() && !(member.slot != noSlot && canStepToPlace());
        if (!stuck && mover.sinceProgress() < patience::window) return false;
        const bool mayChoose = member.ringRechooses < maxRechooses;
        if (mover.onGoal() || (!mayChoose && isInsideCrowd())) return true;
        if (!rechoose(mover, field, isLarge && !isInsideCrowd() ? Claims::GiveWay : Claims::Hold) && stuck)
            return true;
        if (!mayChoose) return false;
        ++member.ringRechooses;
        showLife(member, mover.now);
        return false;
    }

    std::int64_t boundOfAllComers() const {
        constexpr std::int64_t most = 1 << 24;
        const std::int64_t comers =
            std::min((mover.point.crowdArea + member.footprintArea - 1) / member.footprintArea, most);
        return packedBound(mover.world, mover.group, mover.group.packBounds[member.targetCell],
                           member.targetCell, static_cast<std::int32_t>(comers));
    }

    // The crowd reaches as far as its members would if they stood packed round the goal.
    bool isInsideCrowd() const { return value <= 2 * straightCost * size + boundOfAllComers(); }

    // Whoever comes to the crowd outside of that looks for its free side first. The group's field may be
    // older than the crowd, and lead right through it.
    bool isWithinLimit() {
        constexpr Tick searchesFor = 450, fieldLasts = 300;
        static_assert(searchesFor < staleStandDownTicks);
        if ((isInsideCrowd() && !standsInGap(mover.plane, mover.cell)) ||
            standingFor(member, mover.now) >= searchesFor)
            return isOutOfExitLanes();
        Group& group = mover.group;
        if (group.nextField != noField || mover.now - group.fieldTick < fieldLasts) return false;
        group.refreshWanted = group.reseeded = group.replanMark = true;
        listGroup(mover.world, group);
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
