/*
 * Keeps the units of a formation at one pace while they travel, and remembers the places where
 * they came to rest. The update rebuilds the group areas, arrival counts and paces from nothing,
 * while the slots last from tick to tick and go when their unit dies, changes its group or sets
 * out with others. formationPace and rirozoStandbyCheck read these tables, so the update has to
 * come before them. A slot also holds how far the way back has got: in place, sent back, or given
 * up.
 */
#include "sim/missions/formations.h"

#include "sim/navigator/navigator.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <tuple>
#include <vector>

namespace vh::sim::missions {
namespace {

using Slot = RirozoFormationSlot;
using Key = std::tuple<std::int32_t, std::int32_t, std::int32_t, std::int32_t>;

// Group numbers have to stay below this, or statsIndex would reach into the next player's part of
// the table.
constexpr std::size_t groupsOfPlayer = 100;

// Units share a pace and count as fellow travellers only when all four parts match, so two
// commands to one group stay apart.
Key commandOf(const Unit& unit, std::int32_t group, const Order& order) {
    return {unit.owner, group, order.convoyId, order.commandId};
}

// Ships and land units of one group count apart.
std::size_t statsIndex(const Unit& unit, std::int32_t group) {
    // A floater that needs no depth of water counts with the land units. For owner 1 and group 3
    // the index is 206 for land units and 207 for ships.
    const bool naval = unit.type->floater && unit.type->minWaterDepth > 0;
    return (static_cast<std::size_t>(unit.owner) * groupsOfPlayer + static_cast<std::size_t>(group)) * 2 +
           naval;
}

std::int32_t areaOf(const Unit& unit) { return unit.type->footprintX * unit.type->footprintZ; }

Slot* slotOf(World& world, const Unit& unit) {
    const auto found = world.movement.rirozoFormationSlots.find(unit.id);
    return found == world.movement.rirozoFormationSlots.end() ? nullptr : &found->second;
}

// One look at all units that belong to a formation.
class Muster {
  public:
    explicit Muster(World& w) : world(w) {}

    void run() {
        movement.rirozoGroupStats.clear();
        movement.rirozoArrivalCounts.clear();
        movement.rirozoPaces.clear();
        std::erase_if(movement.rirozoFormationSlots, [&](const auto& entry) {
            const Unit* const unit = world.unit(entry.first);
            return !unit || !unit->alive() || rirozoFormationGroup(world, *unit) != entry.second.group;
        });
        for (const Unit& unit : world.roster.units)
            if (unit.squad < 0 || unit.aiGroup > 0) count(unit);

        // Whoever sets out together with others gives up its place; one who is sent alone comes back to it.
        for (const auto& [unit, command] : travellers)
            if (travellerCounts[command] >= 2) movement.rirozoFormationSlots.erase(unit->id);
        // Only now are the arrival counts complete. Placed during the pass above, the first of two
        // units would find a count of 1 and get no slot.
        for (const Arrived& one : arrived) place(one);
    }

  private:
    struct Arrived {
        const Unit* unit;
        std::int32_t group;
        nav::Position anchor;
        Cell point;
    };

    // Enters one unit in the tables. A flyer counts at most for the pace. A unit on its way back
    // to its place still adds to the area, but is neither a traveller nor one who has arrived.
    void count(const Unit& unit) {
        const std::int32_t group = rirozoFormationGroup(world, unit);
        if (group == 0 || !unit.alive() || isStructure(*unit.type) || unit.underConstruction ||
            unit.carrierId != 0)
            return;
        // Attacks and work belong to no convoy, and nobody waits for anybody on those.
        if (const Order* const order = currentOrder(unit); order && order->convoyId != -1) {
            // An entry that is there already is kept, so the first unit sets the pace and the
            // later ones can only lower it: speeds of 3, 2 and 2.5 give 2.
            Fixed& pace =
                movement.rirozoPaces.try_emplace(commandOf(unit, group, *order), unit.maxSpeed).first->second;
            pace = std::min(pace, unit.maxSpeed);
        }
        if (unit.type->canFly) return;
        addArea(unit, group);
        if (isSentBack(unit)) return;

        const Order* const move = groundMissionOrder(unit, false);
        if (move && nav::goalPoint(world, unit.id)) {
            travellers.emplace_back(&unit, commandOf(unit, group, *move));
            ++travellerCounts[travellers.back().second];
        } else if (const auto anchor = nav::anchorGoal(world, unit.id)) {
            // Read without a test: there has to be an arrival point wherever there is an anchor.
            const Cell point = *nav::arrivalPoint(world, unit.id);
            arrived.push_back({&unit, group, *anchor, point});
            ++movement.rirozoArrivalCounts[{unit.owner, group, point.x, point.z}];
        }
    }

    void addArea(const Unit& unit, std::int32_t group) {
        constexpr std::uint32_t onTheMove = 0x1000000;  // A bit of all mission words that lead somewhere.
        constexpr std::uint32_t standsBy = 0x4000000;   // The word of standby has both.
        // The first call after the clear makes a table of zeros for all players, and later calls
        // in the same tick leave its size alone.
        movement.rirozoGroupStats.resize(specialPlayer * groupsOfPlayer * 2);
        RirozoGroupStats& stats = movement.rirozoGroupStats[statsIndex(unit, group)];
        stats.area += areaOf(unit);
        // Only the first bit without the second passes: 0x1000000 counts as marked, 0x5000000 does
        // not.
        if ((retailMissionFlags(world, unit) & (onTheMove | standsBy)) != onTheMove) return;
        stats.markedArea += areaOf(unit);
        ++stats.markedCount;
    }

    // True until a unit that was sent back to its place gets another order.
    bool isSentBack(const Unit& unit) {
        Slot* const slot = slotOf(world, unit);
        if (!slot || slot->standbyState == Slot::InPlace) return false;
        const Order* const order = currentOrder(unit);
        // The way back is known by the tick in which rirozoStandbyCheck ordered it. A unit with no
        // order at all still counts as sent back, even after it gave up.
        if (!order ||
            (order->groundMission && order->issueTick == static_cast<std::uint32_t>(slot->standbyTick)))
            return true;
        // Any other order takes back GaveUp as well, so the unit can be sent back again later.
        slot->standbyState = Slot::InPlace;
        return false;
    }

    void place(const Arrived& one) {
        const Unit& unit = *one.unit;
        const CellRect here = footprintOf(unit), home = footprintOf(*unit.type, one.anchor.x, one.anchor.z);
        const Fixed x = centreOf(here.x, here.width), z = centreOf(here.z, here.height);
        Slot* const slot = slotOf(world, unit);
        // The same anchor means the same arrival. Within a cell of it the slot follows the unit;
        // farther off the slot keeps the old place, from which hasStrayed measures.
        if (slot && one.anchor == nav::Position{slot->anchorX, slot->anchorZ}) {
            // It may have been nudged a cell aside since it arrived.
            if (nav::cellsBetween({here.x, here.z}, {home.x, home.z}) <= 1)
                std::tie(slot->x, slot->z) = std::tie(x, z);
        } else if (movement.rirozoArrivalCounts[{unit.owner, one.group, one.point.x, one.point.z}] >= 2) {
            // The whole slot is replaced, so its standby state starts afresh. A unit that has
            // arrived alone does not get here and keeps the slot it may have from before.
            movement.rirozoFormationSlots[unit.id] = {.group = static_cast<std::int8_t>(one.group),
                                                      .x = x,
                                                      .z = z,
                                                      .anchorX = one.anchor.x,
                                                      .anchorZ = one.anchor.z,
                                                      .arrivalX = one.point.x,
                                                      .arrivalZ = one.point.z};
        }
    }

    World& world;
    Movement& movement = world.movement;
    std::vector<std::pair<const Unit*, Key>> travellers;
    std::map<Key, std::int32_t> travellerCounts;
    std::vector<Arrived> arrived;
};

// The larger the formation, the farther its units may stray: to about twice its width.
bool hasStrayed(const World& world, const Unit& unit, const Slot& slot) {
    const std::int32_t dx = std::abs(unit.x.floorInt() - slot.x.floorInt()),
                       dz = std::abs(unit.z.floorInt() - slot.z.floorInt());
    // Comes close to the straight distance without a root: 40 along and 16 across make 44 map
    // units, which are then turned into cells.
    const std::int32_t cells = (std::max(dx, dz) + std::min(dx, dz) / 4) / cellSize;
    const RirozoGroupStats& stats = world.movement.rirozoGroupStats[statsIndex(unit, slot.group)];
    // While some of the group are marked, only they and the unit itself set the limit, with half
    // their area: 4 and 36 make 20.
    const std::int32_t area = stats.markedCount > 0 ? (areaOf(unit) + stats.markedArea) / 2 : stats.area;
    // An area of 36 allows 12 cells, as 144 / 4 is not above 36, and 13 cells are too far. The
    // floor of 2 allows 3 cells even to the smallest group.
    return cells * cells / 4 > std::max(area, 2);
}

}  // namespace

void updateRirozoFormations(World& world) { Muster(world).run(); }

Fixed formationPace(const World& world, const Unit& unit) {
    const auto& paces = world.movement.rirozoPaces;
    if (paces.empty() || unit.orders.empty()) return unit.maxSpeed;
    // currentOf needs an order, hence the test above. An order without a convoy has no entry here,
    // and its unit keeps its own speed.
    const auto pace = paces.find(commandOf(unit, rirozoFormationGroup(world, unit), currentOf(unit)));
    return pace == paces.end() ? unit.maxSpeed : std::min(unit.maxSpeed, pace->second);
}

bool rirozoStandbyCheck(World& world, Unit& unit) {
    Slot* const slot = slotOf(world, unit);
    if (!slot || slot->group != rirozoFormationGroup(world, unit) || slot->standbyState == Slot::GaveUp)
        return false;
    const auto& counts = world.movement.rirozoArrivalCounts;
    const auto mates = counts.find({unit.owner, slot->group, slot->arrivalX, slot->arrivalZ});
    // Arrivals are counted only after addArea has sized the table of areas, so past this test
    // hasStrayed can index it.
    if (mates == counts.end() || mates->second < 2) return false;

    if (!hasStrayed(world, unit, *slot)) {
        slot->standbyState = Slot::InPlace;
        return false;
    }
    // Still far off though already sent: it gives up, or it would be sent again and again to a
    // place that it does not reach.
    if (slot->standbyState == Slot::SentBack) {
        slot->standbyState = Slot::GaveUp;
        return false;
    }
    const CellRect place = footprintOf(*unit.type, slot->x, slot->z);
    // A blocked place leaves the state as it was, so a later check can try again.
    if (!mobilePlacement(world, *unit.type, unit.id, {place.x, place.z})) return false;
    orders::order(world, unit.id, slot->x.toFloat(), slot->z.toFloat(), false);
    if (unit.orders.empty()) return false;
    slot->standbyState = Slot::SentBack;
    // This has to be the tick of the order itself, since isSentBack compares it with the order's
    // issueTick.
    slot->standbyTick = static_cast<std::int32_t>(world.clock.tick);
    return true;
}

}  // namespace vh::sim::missions
