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
#include <array>
#include <map>
#include <optional>
#include <vector>

namespace vh::sim::nav {
namespace {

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
    for (const StructureStamp& structure : mover.nav.ground.stamps)
        if (overlap(structure.cells, around)) found.push_back(structure.cells);
    return found;
}

// A place for a friend who is in the way.
struct Spot {
    Cell cell;
    std::int64_t gain = 0;
    std::int32_t holder = 0;  // One of those who would have to leave it first, or 0.
};

struct Trade {
    std::vector<Jump> jumps;  // The member's own comes first.
    std::int64_t gain = 0;
};

// Looks for the trade that gains most.
class TradeSearch {
  public:
    TradeSearch(const Mover& stuck, const Bodies& inTheWay)
        : mover(stuck), world(stuck.world), blockers(inTheWay), yards(structuresNear(stuck)) {}

    Trade best() {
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
    void eachCellNear(const Unit& unit, std::int32_t reach, Visit&& visit) {
        const Plane& ground = plane(world, planeFor(world, *unit.type));
        const Cell from = cellOf(unit);
        WindowSearch<largestFootprint + 1> search(ground, from);
        auto isOpen = search.remembering([&](Cell cell) {
            return cellsBetween(cell, from) <= reach && !isBarred(bodyOf(ground).at(cell));
        });
        search.run([&](Cell a, Cell b) { return allOfStep(a, b, isOpen); },
                   [&](Cell cell) {
                       if (cell != from) visit(cell);
                       return SearchOn::FromHere;
                   });
    }

    // True when somebody stands on the ground who cannot be moved. A search comes to each cell many times.
    bool isBarred(const CellRect& cells) {
        bool barred = false;
        forCells(boxOf(cells), [&](Cell cell) {
            Tested& answer = isFree[slotIn(surroundings, cell)];
            if (answer == Tested::NotYet) {
                const std::int32_t id = occAt(world, indexOf(cell, world.terrain.mapWidth));
                answer =
                    id == 0 || id == mover.unit.id || mayBeDisplaced(mover, id) ? Tested::Yes : Tested::No;
            }
            barred = barred || answer == Tested::No;
        });
        return barred;
    }

    std::optional<Trade> tradeFor(Cell cell) {
        const std::int64_t gain = gainOf(world, mover.unit, cell);
        if (gain <= 0) return std::nullopt;
        Bodies displaced = bodiesOn(world, mover.unit, cell);
        if (displaced.size() > mostDisplaced) return std::nullopt;

        displaced.sort();
        Trade trade{{{&mover.unit, cell}}, gain};
        KeepClear taken;
        taken.add(mover.body.at(cell));
        for (const std::int32_t id : displaced) {
            Unit& other = *world.unit(id);
            const std::optional<Spot> spot = spotFor(other, displaced, taken);
            if (!spot) return std::nullopt;
            taken.add(bodyOf(*other.type).at(spot->cell));
            trade.jumps.push_back({&other, spot->cell});
            trade.gain += spot->gain;
        }
        return trade;
    }

    std::optional<Spot> spotFor(const Unit& unit, const Bodies& displaced, const KeepClear& taken) {
        const auto stays = [&](std::int32_t id) { return id != mover.unit.id && !displaced.contains(id); };
        std::optional<Spot> best;
        for (const Spot& spot : spotsOf(unit)) {
            if ((best && spot.gain <= best->gain) || (spot.holder != 0 && stays(spot.holder))) continue;
            const CellRect body = bodyOf(*unit.type).at(spot.cell);
            if (!taken.meets(body) && !anyBody(world, body, unit.id, stays) && !entersYard(unit, body))
                best = spot;
        }
        return best;
    }

    // Returns where the unit could go if its friends were not there. Most of the cells that the member could
    // get ask this of the same few units.
    const std::vector<Spot>& spotsOf(const Unit& unit) {
        const auto [known, isNew] = spots.try_emplace(unit.id);
        std::vector<Spot>& found = known->second;
        if (!isNew || !requestPlane(world, planeFor(world, *unit.type))) return found;
        eachCellNear(unit, mover.body.size() + 1, [&](Cell cell) {
            const CellRect body = bodyOf(*unit.type).at(cell);
            Spot spot{cell, gainOf(world, unit, cell)};
            anyBody(world, body, unit.id, [&](std::int32_t id) {
                spot.holder = id != mover.unit.id ? id : 0;
                return spot.holder != 0;
            });
            found.push_back(spot);
        });
        return found;
    }

    // A factory makes nothing while somebody stands in it.
    bool entersYard(const Unit& unit, const CellRect& body) const {
        return std::ranges::any_of(yards, [&](const CellRect& yard) {
            return overlap(yard, body) && !overlap(yard, footprintOf(unit));
        });
    }

    static constexpr std::int32_t farthest = 4 * largestFootprint;  // Two jumps away, with both bodies.

    const Mover& mover;
    World& world;
    const Bodies& blockers;
    const Box surroundings = boxAround(mover.cell, farthest);
    std::array<Tested, boxAround({}, farthest).cellCount()> isFree{};
    const std::vector<CellRect> yards;
    std::map<std::int32_t, std::vector<Spot>> spots;  // By unit id.
};

// A search looks at some hundred places for each body, so in a large jam each member has its turn less often.
// All that are held have a standstill, and their ids spread them over the ticks.
Tick periodOf(const Navigator& nav) {
    // Multiples of 8, so that a resting member is awake for it.
    constexpr Tick shortest = 16, longest = 128;
    constexpr std::size_t smallJam = 512;
    Tick period = shortest;
    while (period < longest && nav.steering.standstills.size() * shortest > smallJam * period) period *= 2;
    return period;
}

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
    return isKnot ? knotTicks + lastTries
                  : staleStandDownTicks - 2 * std::max(lastTries, periodOf(mover.nav));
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
    if (!mover.hasTurn(periodOf(nav)) || mover.now - standstill.since < shortestWait ||
        swappedLately(nav, mover.unit.id, mover.now))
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
