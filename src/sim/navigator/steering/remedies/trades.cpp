#include "sim/navigator/steering/remedies/trades.h"

#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/bodies/window_search.h"
#include "sim/navigator/steering/ending/liveness.h"
#include "sim/navigator/steering/ending/standstills.h"
#include "sim/navigator/steering/patience.h"
#include "sim/navigator/steering/remedies/clear_cells.h"
#include "sim/navigator/steering/remedies/swaps.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace vh::sim::nav {
namespace {

constexpr Tick tradePeriod = 16;   // Even, so that a resting member is awake for it.
constexpr Tick shortestWait = 90;  // At one place, also in a jam that is being worked off.
constexpr std::size_t mostDisplaced = 4;

bool mayBeDisplaced(const Mover& mover, std::int32_t id) {
    const Navigator& nav = mover.nav;
    const Unit* const unit = living(mover.world, id);
    if (!unit || !mover.world.allied(unit->owner, mover.unit.owner) || unit->underConstruction ||
        !isNavigable(*unit->type) || nav.core.isPending(id) || nav.steering.yields.contains(id))
        return false;
    // A crowd keeps the places that it has taken, and a front line is not relieved by force.
    if (const Anchor* const anchor = nav.core.anchors.find(id))
        return anchor->commandKey != mover.member.commandKey;
    const Member* const member = nav.core.members.find(id);
    return !member || member->state != MemberState::Engaged || member->missionKind != MissionKind::Attack ||
           !fights(mover.member.missionKind);
}

// Returns by how much the unit's way gets shorter when it is put on the cell, in the costs of a field.
std::int64_t gainOf(const World& world, const Unit& unit, Cell to) {
    const Navigator& nav = *world.navigator;
    const Member* const member = nav.core.members.find(unit.id);
    if (!member || member->goalCell == noCell || !wantsToGoOn(world, *member)) return 0;
    const Cell from = cellOf(unit), goal = cellOf(member->goalCell, world.terrain.mapWidth);
    const Field* const field = nav.routes.field(nav.core.groups[member->groupId].field);
    if (field && field->readable() && !member->lineOpen) {
        const std::uint32_t before = field->cellAt(from), after = field->cellAt(to);
        if (before != 0 && before != unreached && after != unreached) return std::int64_t{before} - after;
    }
    const auto costFrom = [&](Cell cell) { return lengthOf(wide(goal - cell) * straightCost); };
    return costFrom(from) - costFrom(to);
}

std::vector<CellRect> structuresNear(const Mover& mover) {
    const CellRect around = grownBy(mover.body.at(mover.cell), 3 * largestFootprint);
    std::vector<CellRect> found;
    for (const std::int32_t id : mover.world.roster.immobileIds)
        if (const Unit* const unit = living(mover.world, id); unit && overlap(footprintOf(*unit), around))
            found.push_back(footprintOf(*unit));
    return found;
}

struct Trade {
    std::vector<Jump> jumps;  // The member's own comes first.
    std::int64_t gain = 0;
};

// Looks for the trade that gains most.
class TradeSearch {
  public:
    TradeSearch(const Mover& stuck, const Bodies& inTheWay)
        : mover(stuck), world(stuck.world), blockers(inTheWay), yards(structuresNear(stuck)) {}

    Trade best() const {
        std::int32_t largest = 0;
        for (const std::int32_t id : blockers)
            largest = std::max(largest, bodyOf(*world.unit(id)->type).size());
        Trade found;
        eachCellNear(mover.unit, largest + 1, [&](Cell cell) {
            if (std::optional<Trade> trade = tradeFor(cell); trade && trade->gain > found.gain)
                found = std::move(*trade);
        });
        return found;
    }

  private:
    // Visits, nearest first, the cells to which the unit could drive if its friends were not there.
    template <class Visit>
    void eachCellNear(const Unit& unit, std::int32_t reach, Visit&& visit) const {
        const Plane& ground = plane(world, planeFor(world, *unit.type));
        const Cell from = cellOf(unit);
        const auto isFixed = [&](std::int32_t id) {
            return id != mover.unit.id && !mayBeDisplaced(mover, id);
        };
        WindowSearch<largestFootprint + 1> search(ground, from);
        auto isOpen = search.remembering([&](Cell cell) {
            return cellsBetween(cell, from) <= reach &&
                   !anyBody(world, bodyOf(ground).at(cell), unit.id, isFixed);
        });
        search.run([&](Cell a, Cell b) { return allOfStep(a, b, isOpen); },
                   [&](Cell cell) {
                       if (cell != from) visit(cell);
                       return SearchOn::FromHere;
                   });
    }

    std::optional<Trade> tradeFor(Cell cell) const {
        Trade trade{{{&mover.unit, cell}}, gainOf(world, mover.unit, cell)};
        Bodies displaced = bodiesOn(world, mover.unit, cell);
        if (trade.gain <= 0 || displaced.size() > mostDisplaced) return std::nullopt;

        displaced.sort();
        KeepClear taken;
        taken.add(mover.body.at(cell));
        for (const std::int32_t id : displaced) {
            Unit& other = *world.unit(id);
            const std::optional<Cell> place = placeFor(other, displaced, taken);
            if (!place) return std::nullopt;
            taken.add(bodyOf(*other.type).at(*place));
            trade.jumps.push_back({&other, *place});
            trade.gain += gainOf(world, other, *place);
        }
        return trade;
    }

    std::optional<Cell> placeFor(const Unit& unit, const Bodies& displaced, const KeepClear& taken) const {
        if (!requestPlane(world, planeFor(world, *unit.type))) return std::nullopt;
        const auto stays = [&](std::int32_t id) { return id != mover.unit.id && !displaced.contains(id); };
        std::optional<Cell> place;
        std::int64_t most = 0;
        eachCellNear(unit, mover.body.size() + 1, [&](Cell cell) {
            const CellRect body = bodyOf(*unit.type).at(cell);
            if (taken.meets(body) || anyBody(world, body, unit.id, stays) || entersYard(unit, body)) return;
            if (const std::int64_t gain = gainOf(world, unit, cell); !place || gain > most) {
                place = cell;
                most = gain;
            }
        });
        return place;
    }

    // A factory makes nothing while somebody stands in it.
    bool entersYard(const Unit& unit, const CellRect& body) const {
        return std::ranges::any_of(yards, [&](const CellRect& yard) {
            return overlap(yard, body) && !overlap(yard, footprintOf(unit));
        });
    }

    const Mover& mover;
    World& world;
    const Bodies& blockers;
    const std::vector<CellRect> yards;
};

// The gentler remedies get their turn first. There are none where an attacker, a unit that leaves its factory
// or one without a way is involved. Before units that will never move on by themselves a member soon gives
// up, so there the trades have to come in time for some attempts.
Tick patienceOf(const Mover& mover, const Bodies& blockers) {
    constexpr Tick lastTries = 2 * patience::knotRetry;
    if (!standKind(mover.member)) return patience::firstTrade;
    bool isKnot = !swapLeg(mover.member.missionKind);
    for (const std::int32_t id : blockers) {
        const Member* const other = mover.nav.core.members.find(id);
        const bool isAtRest = !other || other->state == MemberState::Engaged;
        if (!isAtRest && !standKind(*other)) return patience::firstTrade;
        isKnot = isKnot && !isAtRest && !swapLeg(other->missionKind);
    }
    return isKnot ? knotTicks + lastTries : staleStandDownTicks - 2 * lastTries;
}

bool tradedLately(const Mover& mover, std::int32_t id) {
    const Standstill* const record = mover.nav.steering.standstills.find(id);
    return record && record->tradeTick != never && mover.now - record->tradeTick < patience::firstTrade;
}

// Where trading has begun, nobody waits out his patience anew for each body that he meets. That does not hold
// among mates, whose queue keeps its order, nor near the goal, where a member should rather settle.
bool isTimeToTrade(const Mover& mover, const Standstill& standstill, const Bodies& blockers) {
    constexpr std::int32_t nearGoal = 16;  // Cells.
    const Tick needed = patienceOf(mover, blockers);
    if (mover.now - standstill.liveTick >= needed) return true;
    if (std::ranges::all_of(blockers, [&](std::int32_t id) { return isMate(mover, id); }) ||
        (mover.rules.shares && cellsBetween(mover.cell, mover.goal()) <= nearGoal))
        return false;
    return mover.now - standstill.since >= needed || tradedLately(mover, mover.unit.id) ||
           std::ranges::any_of(blockers, [&](std::int32_t id) { return tradedLately(mover, id); });
}

}  // namespace

bool tradesPlaces(Mover& mover, Standstill& standstill, Cell wanted) {
    Navigator& nav = mover.nav;
    if ((mover.now + static_cast<Tick>(mover.unit.id)) % tradePeriod != 0 ||
        mover.now - standstill.since < shortestWait || swappedLately(nav, mover.unit.id, mover.now))
        return false;
    const Bodies blockers = stepBodies(mover.world, mover.unit, mover.cell, wanted);
    const auto isGone = [&](std::int32_t id) { return !living(mover.world, id); };
    if (blockers.empty() || std::ranges::any_of(blockers, isGone) ||
        !isTimeToTrade(mover, standstill, blockers))
        return false;

    const Trade trade = TradeSearch(mover, blockers).best();
    if (trade.jumps.empty()) return false;
    for (const Jump& jump : trade.jumps)
        if (Standstill* const record = nav.steering.standstills.find(jump.unit->id))
            record->tradeTick = mover.now;
    ++nav.stats.trades;
    jumpBodies(mover.world, trade.jumps);
    return true;
}

}  // namespace vh::sim::nav
