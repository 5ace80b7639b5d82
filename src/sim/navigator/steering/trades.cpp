#include "sim/navigator/steering/trades.h"

#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/bodies/window_search.h"
#include "sim/navigator/steering/clear_cells.h"
#include "sim/navigator/steering/liveness.h"
#include "sim/navigator/steering/patience.h"
#include "sim/navigator/steering/standstills.h"
#include "sim/navigator/steering/swaps.h"
#include "sim/planes/placement.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace vh::sim::nav {
namespace {

constexpr Tick tradePeriod = 16;  // Even, so that a resting member is awake for it.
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
        if (before != 0 && before != kUnreached && after != kUnreached) return std::int64_t{before} - after;
    }
    const auto costFrom = [&](Cell cell) { return lengthOf(wide(goal - cell) * straightCost); };
    return costFrom(from) - costFrom(to);
}

struct Trade {
    std::vector<Jump> jumps;  // The member's own comes first.
    std::int64_t gain = 0;
};

// Looks for the trade that gains most.
class TradeSearch {
  public:
    // Outside a jam nobody may lose by it: a queue that moves keeps its order.
    enum class Losers : bool { None, Allowed };

    TradeSearch(const Mover& stuck, const Bodies& inTheWay, Losers who)
        : mover(stuck), world(stuck.world), blockers(inTheWay), losers(who) {}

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
        const auto blocks = [&](std::int32_t id) { return blockers.contains(id); };
        if (trade.gain <= 0 || displaced.size() > mostDisplaced ||
            (losers == Losers::None && std::ranges::none_of(displaced, blocks)))
            return std::nullopt;

        displaced.sort();
        KeepClear taken;
        taken.add(mover.body.at(cell));
        for (const std::int32_t id : displaced) {
            Unit& other = *world.unit(id);
            const std::optional<Cell> place = placeFor(other, displaced, taken);
            const std::int64_t gain = place ? gainOf(world, other, *place) : 0;
            if (!place || (gain < 0 && losers == Losers::None)) return std::nullopt;
            taken.add(bodyOf(*other.type).at(*place));
            trade.jumps.push_back({&other, *place});
            trade.gain += gain;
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
            if (taken.meets(body) || anyBody(world, body, unit.id, stays)) return;
            if (const std::int64_t gain = gainOf(world, unit, cell); !place || gain > most) {
                place = cell;
                most = gain;
            }
        });
        return place;
    }

    const Mover& mover;
    World& world;
    const Bodies& blockers;
    const Losers losers;
};

// The gentler remedies get their turn first. There are none where an attacker, a unit that leaves its factory
// or one without a way is involved.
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
    return (isKnot ? knotTicks : staleStandDownTicks) + lastTries;
}

}  // namespace

bool tradesPlaces(Mover& mover, Standstill& standstill, Cell wanted) {
    const Tick now = mover.now;
    const bool isOnItsWayOut =
        standstill.tradeTick != never && now - standstill.tradeTick < patience::firstTrade;
    if ((now + static_cast<Tick>(mover.unit.id)) % tradePeriod != 0 ||
        (!isOnItsWayOut && now - standstill.since < patience::firstTrade) ||
        swappedLately(mover.nav, mover.unit.id, now))
        return false;
    const Bodies blockers = stepBodies(mover.world, mover.unit, mover.cell, wanted);
    if (blockers.empty() ||
        !std::ranges::all_of(blockers, [&](std::int32_t id) { return living(mover.world, id); }))
        return false;

    const Tick needed = patienceOf(mover, blockers);
    const auto isMate = [&](std::int32_t id) {
        const Member* const other = mover.nav.core.members.find(id);
        return other && other->groupId == mover.member.groupId;
    };
    const bool isJammed = now - standstill.liveTick >= needed;
    if (!isJammed &&
        ((!isOnItsWayOut && now - standstill.since < needed) || std::ranges::all_of(blockers, isMate)))
        return false;

    using enum TradeSearch::Losers;
    const Trade trade = TradeSearch(mover, blockers, isJammed ? Allowed : None).best();
    if (trade.jumps.empty()) return false;
    standstill.tradeTick = now;
    ++mover.nav.stats.trades;
    jumpBodies(mover.world, trade.jumps);
    return true;
}

}  // namespace vh::sim::nav
