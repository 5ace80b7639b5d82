#include "sim/tick/consistency.h"

#include "sim/core/require.h"
#include "sim/membership/consistency.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/planes/bodies.h"
#include "sim/planes/features.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/planes/search_grades.h"
#include "sim/units/slots.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim {
namespace {

class Audit {
  public:
    explicit Audit(const World& w) : world(w) {}

    std::string run() {
        checkRoster();
        for (const Unit& unit : world.roster.units) {
            checkBody(unit);
            checkFlight(unit);
            checkCargo(unit);
            checkQueue(unit);
            checkYard(unit);
            checkSlots(unit);
            checkSite(unit);
        }
        checkGround();
        checkClosedCells();
        checkFeatures();
        checkSearchPlanes();
        checkAir();
        checkUnitGrid();
        for (std::size_t player = 0; player < world.roster.players.size(); ++player) checkPlayer(player);
        checkSight();
        checkShots();
        checkCorpses();
        return fault.empty() ? nav::firstInconsistency(world) : fault;
    }

  private:
    void expect(bool holds, const char* otherwise, std::int64_t id) {
        if (!holds && fault.empty()) fault = otherwise + (": " + std::to_string(id));
    }

    void checkRoster() {
        const Roster& roster = world.roster;
        const std::size_t count = roster.units.size();
        expect(world.scripts.unitScripts.size() == count && world.movement.tickStart.size() == count,
               "the units and what lies beside them are not equally many", std::ssize(roster.units));
        std::size_t weight = 0;
        for (const UnitScript& script : world.scripts.unitScripts) weight += script.weight();
        expect(weight == world.scripts.unitScriptWeight, "the scripts have another weight than all of them",
               static_cast<std::int64_t>(weight));
        expect(std::ranges::count_if(roster.unitIndex, [](std::int32_t place) { return place >= 0; }) ==
                   std::ssize(roster.units),
               "the index names units that are gone", std::ssize(roster.units));
        std::int32_t last = 0;
        for (const Unit& unit : roster.units) {
            expect(unit.id > last && unit.id < roster.nextUnitId, "the ids of units do not ascend", unit.id);
            expect(world.unit(unit.id) == &unit, "the index does not find a unit", unit.id);
            const std::int32_t slot = roster.entitySlots.slotOf(unit.id);
            expect(!unit.alive() || (slot >= 0 && roster.entitySlots.slots(
                                                      unit.owner)[static_cast<std::size_t>(slot)] == unit.id),
                   "a unit has no turn at the search for routes", unit.id);
            expect(unit.type && unit.owner >= 0 && unit.owner < std::ssize(roster.players),
                   "a unit has no type or no owner", unit.id);
            last = unit.id;
        }
    }

    // ---- Who stands where

    Cell cellOf(std::size_t index) const {
        const auto width = static_cast<std::size_t>(world.terrain.mapWidth);
        return {static_cast<std::int32_t>(index % width), static_cast<std::int32_t>(index / width)};
    }
    static CellRect stampOf(const Unit& unit) {
        return {unit.motion.stampX, unit.motion.stampZ, unit.motion.stampW, unit.motion.stampH};
    }
    bool isLoose(const Unit& unit) const {
        return std::ranges::binary_search(world.movement.looseBodies.on(stampOf(unit)), unit.id);
    }

    void checkBody(const Unit& unit) {
        const int place = unit.motion.stampFlags & stamp_flag::placeBits;
        expect(place == 0 || (unit.alive() && unit.carrierId == 0),
               "a unit is dead or on board and has a stamp", unit.id);
        if (!isBody(unit) || !fault.empty())
            return;  // One that flies holds no cells, so nobody moves its stamp.
        expect(place != 0 && stampOf(unit) == footprintOf(unit), "a body has no stamp where it is", unit.id);
        if (isLoose(unit)) return;
        expect(place == stamp_flag::onPlane, "a body beyond the plane is not loose", unit.id);
        eachCell(stampOf(unit), world.terrain.mapWidth, world.terrain.mapHeight, [&](std::size_t cell) {
            expect(!standsOn(world, unit, cellOf(cell)) || world.movement.groundCells[cell] == unit.id,
                   "a body stands on cells that it neither holds nor waits for", unit.id);
        });
    }

    void checkGround() {
        const auto& holders = world.movement.groundCells;
        for (std::size_t cell = 0; cell < holders.size(); ++cell) {
            if (holders[cell] == 0) continue;
            const Unit* const holder = world.unit(holders[cell]);
            expect(holder && isBody(*holder) && standsOn(world, *holder, cellOf(cell)),
                   "a cell of the ground is held by somebody who does not stand there", holders[cell]);
        }
        const CellRect map{0, 0, world.terrain.mapWidth, world.terrain.mapHeight};
        for (const std::int32_t id : world.movement.looseBodies.on(map)) {
            const Unit* const unit = world.unit(id);
            expect(unit && unit->alive() && isLoose(*unit), "a loose body is listed where it does not stand",
                   id);
        }
    }

    // Where nobody can drive, there is a reason: a building, a feature, or the map itself.
    void checkClosedCells() {
        const Terrain& terrain = world.terrain;
        if (terrain.mapFeatureCells.empty())
            return;  // Whoever made this World may have walled it as he liked.
        std::vector<bool> stands(terrain.blockOverlay.size());
        const auto mark = [&](const CellRect& cells) {
            eachCell(cells, terrain.mapWidth, terrain.mapHeight,
                     [&](std::size_t cell) { stands[cell] = true; });
        };
        for (const Unit& unit : world.roster.units)
            if (unit.alive() && isStructure(*unit.type)) eachClosedRect(*unit.type, footprintOf(unit), mark);
        for (std::size_t cell = 0; cell < terrain.mapFeatureCells.size(); ++cell) {
            if (terrain.mapFeaturePlane[cell] == cell_code::blocker) stands[cell] = true;
            const std::uint16_t code = terrain.mapFeatureCells[cell].code;
            if (code >= cell_code::firstSpecial) continue;
            const RetailMapFeatureType& type = terrain.mapFeatureTypes[code];
            const Cell at = cellOf(cell);
            if (type.blocking) mark({at.x, at.z, type.footprintX, type.footprintZ});
        }
        for (std::size_t cell = 0; cell < stands.size(); ++cell)
            expect(stands[cell] || terrain.blockOverlay[cell] == 0,
                   "a cell is closed on which nothing stands", static_cast<std::int64_t>(cell));
    }

    void checkFeatures() {
        const Terrain& terrain = world.terrain;
        for (const Feature& feature : terrain.features) {
            if (!feature.alive) continue;  // Another may have come to its place since, with the same id.
            expect(features::feature(world, feature.id) == &feature, "the index does not find a feature",
                   feature.id);
            if (terrain.mapFeatureCells.empty()) continue;
            const CellRect cells = footprintAt(feature.x, feature.z, feature.footprintX, feature.footprintZ);
            expect(features::anchorAt(terrain, {cells.x, cells.z}) == Cell{cells.x, cells.z},
                   "a feature has lost its cells", feature.id);
        }
    }

    // They follow every change, so they have to show what fresh ones would. Only the border is graded
    // otherwise at first.
    void checkSearchPlanes() {
        const Terrain& terrain = world.terrain;
        for (const SearchGradePlane& plane : terrain.searchPlanes) {
            SearchGradePlane fresh = plane;
            refreshSearchRect(world, fresh, {0, 0, terrain.mapWidth, terrain.mapHeight});
            const CellRect inner{1, 1, terrain.mapWidth - plane.type->footprintX - 2,
                                 terrain.mapHeight - plane.type->footprintZ - 2};
            eachCell(inner, terrain.mapWidth, terrain.mapHeight, [&](std::size_t cell) {
                expect(plane.grades[cell] == fresh.grades[cell],
                       "a search would go by an old picture of this cell", static_cast<std::int64_t>(cell));
            });
        }
    }

    static CellRect airCellsOf(const Unit& unit) {
        return {unit.flight.airCellX, unit.flight.airCellZ, unit.type->footprintX, unit.type->footprintZ};
    }

    void checkFlight(const Unit& unit) {
        expect(unit.type->canFly || unit.flightState == flight_state::onGround, "a unit flies that cannot",
               unit.id);
        const RetailAirOccupancy& air = world.movement.airCells;
        const CellRect cells = footprintOf(unit);
        const bool isUp = unit.alive() && unit.health > Fixed() && unit.carrierId == 0 &&
                          unit.flightState == flight_state::airborne;
        const bool isOn = cells.x >= 0 && cells.z >= 0 && cells.x + cells.width < air.width &&
                          cells.z + cells.height < air.height;
        if (isUp && isOn)
            expect(airCellsOf(unit) == cells, "a flyer does not hold the air under it", unit.id);
    }

    void checkAir() {
        const RetailAirOccupancy& air = world.movement.airCells;
        for (std::int32_t z = 0; z < air.height; ++z)
            for (std::int32_t x = 0; x < air.width; ++x) {
                const std::int32_t id = air.cells[static_cast<std::size_t>(z * air.width + x)];
                const Unit* const holder = id == 0 ? nullptr : world.unit(id);
                expect(id == 0 || (holder && holder->alive() && overlap(airCellsOf(*holder), {x, z, 1, 1})),
                       "a cell of the air is held by somebody who does not fly there", id);
            }
    }

    // Searches allow for what a unit has moved since the grid was built, but not for more.
    void checkUnitGrid() {
        const UnitGrid& grid = world.movement.unitGrid;
        const auto& units = world.roster.units;
        expect(grid.units.size() == grid.ids.size() &&
                   (grid.first.empty() || grid.first.back() == grid.ids.size()),
               "the unit grid miscounts", std::ssize(grid.ids));
        for (std::size_t entry = 0; entry < grid.units.size(); ++entry) {
            const auto place = static_cast<std::size_t>(grid.units[entry]);
            expect(place < units.size() && units[place].id == grid.ids[entry],
                   "the unit grid names a place where somebody else is", grid.ids[entry]);
        }
    }

    // ---- What a unit has to do with others

    void checkCargo(const Unit& unit) {
        const auto& attached = unit.transport.attached;
        for (auto id = attached.begin(); id != attached.end(); ++id)
            expect(std::find(id + 1, attached.end(), *id) == attached.end(),
                   "a transport lists its cargo twice", unit.id);
        if (unit.carrierId == 0) return;
        const Unit* const carrier = world.unit(unit.carrierId);
        expect(unit.alive() && carrier && carrier->alive(), "the dead carry, or are carried", unit.id);
        if (!carrier) return;
        expect(std::ranges::count(carrier->transport.attached, unit.id) == 1,
               "a unit is on board of a transport that does not know it", unit.id);
        expect(carrier->carrierId == 0, "a transport is carried with its cargo", unit.id);
    }

    void checkQueue(const Unit& unit) {
        const auto& orders = unit.orders;
        expect(unit.alive() || orders.empty(), "a dead unit has orders", unit.id);
        if (!orders.empty()) {
            // A flyer without orders lands by a leg alone.
            const Order& last = orders.back();
            expect(last.base || last.flightGoalSet, "a leg leads to no order", unit.id);
        }
        for (const Order& order : orders) {
            expect(order.pathSerial <= world.clock.orderSerial,
                   "an order waits for a route that nobody asked for", unit.id);
            expect(order.scriptedIndex <= world.scripts.scriptedOrders.size(),
                   "an order refers to a script that is not there", unit.id);
        }
        const auto& rally = unit.standing.rallyOrders;
        expect(rally.size() <= orders::mostRallyOrders && std::ranges::all_of(rally, &Order::base),
               "a factory hands on legs, or too many orders", unit.id);
    }

    void checkYard(const Unit& unit) {
        const auto works = [](const Unit* one) { return one && one->alive() && one->health > Fixed(); };
        const UnitFactory& factory = unit.factory;
        const Unit* const child = factory.childId == 0 ? nullptr : world.unit(factory.childId);
        if (works(&unit) && works(child) && child->owner == unit.owner) {
            expect(!factory.productionQueue.empty() && factory.productionQueue.front() == child->type,
                   "a factory makes what nobody ordered", unit.id);
            expect(child->underConstruction && child->site.yardHostId == unit.id,
                   "a factory works on a unit that is not its own", unit.id);
        }
        if (!works(&unit) || unit.site.yardHostId == 0) return;
        const Unit* const host = world.unit(unit.site.yardHostId);
        expect(unit.underConstruction && host && host->factory.childId == unit.id,
               "a unit lies in the yard of a factory that has forgotten it", unit.id);
    }

    void checkSlots(const Unit& unit) {
        const UnitWeapons& weapons = unit.weapons;
        expect(weapons.slotAuto <= allSlots && weapons.slotPointMask <= allSlots &&
                   weapons.slotManualKind <= disabled,
               "a unit has more weapon slots than there are", unit.id);
        for (int slot = 0; slot < weaponSlots; ++slot) {
            const auto index = static_cast<std::size_t>(slot);
            const bool aimsAtPoint = (weapons.slotPointMask >> slot & 1) != 0;
            expect(!aimsAtPoint || weapons.slotTarget[index] == 0,
                   "a weapon slot aims at a unit and at a point", unit.id);
            expect(slot < slotCount(*unit.type) || (weapons.slotTarget[index] == 0 && !aimsAtPoint),
                   "a weapon slot without a weapon has a target", unit.id);
            expect(weapons.slotTarget[index] >= 0 && weapons.slotTarget[index] < world.roster.nextUnitId,
                   "a weapon slot aims at a unit that never was", unit.id);
            expect(weapons.reloadLeft[index] >= 0 && weapons.stockJobs[index].queued >= 0,
                   "a weapon slot waits for less than nothing", unit.id);
        }
    }

    void checkSite(const Unit& unit) {
        expect(unit.health <= Fixed::fromInt(unit.type->maxDamage), "a unit has more health than it can",
               unit.id);
        expect(unit.site.buildLeft >= 0 && unit.site.buildLeft <= 1, "a building site is more than whole",
               unit.id);
        if (!unit.alive() || unit.type->maxVelocity > Fixed() || world.terrain.blockOverlay.empty()) return;
        eachClosedRect(*unit.type, footprintOf(unit), [&](const CellRect& cells) {
            eachCell(cells, world.terrain.mapWidth, world.terrain.mapHeight, [&](std::size_t cell) {
                expect(world.terrain.blockOverlay[cell] != 0, "units could drive through a building",
                       unit.id);
            });
        });
    }

    // ---- What belongs to a player or to the match

    void checkPlayer(std::size_t index) {
        const Player& player = world.roster.players[index];
        const auto number = static_cast<std::int64_t>(index);
        const auto counts = [&](const Unit& unit) { return unit.owner == number && !unit.death.uncounted; };
        expect(player.stats.unitCount == std::ranges::count_if(world.roster.units, counts),
               "a player's units are miscounted", number);

        const IdSet& seen = world.sight.enemiesInSight[index];
        expect(seen.size() == player.visibleEnemies.size() &&
                   std::ranges::all_of(
                       player.visibleEnemies,
                       [&](std::uint32_t id) { return seen.contains(static_cast<std::int32_t>(id)); }),
               "a player's lists of enemies differ", number);

        const PlayerEconomy& economy = player.economy;
        const auto isFilled = [](float stored, float most) { return stored >= 0 && stored <= most; };
        if (economy.active && world.clock.tick > economy.nextSettleTick)
            expect(isFilled(economy.energy, economy.energyStorage) &&
                       isFilled(economy.metal, economy.metalStorage),
                   "a player has more than the stores can hold, or less than nothing", number);
    }

    void checkSight() {
        const auto& counts = world.sight.viewCounts;
        const auto fewest = std::ranges::min_element(counts);
        expect(fewest == counts.end() || *fewest >= 0, "fewer than nobody see a place",
               fewest - counts.begin());
    }

    void checkShots() {
        std::uint32_t last = 0;
        for (const Projectile& shot : world.combat.projectiles) {
            expect(shot.serial > last && shot.serial <= world.combat.shotSerial,
                   "the shots are not in the order in which they were fired", shot.serial);
            last = shot.serial;
        }
    }

    void checkCorpses() {
        const Combat& combat = world.combat;
        expect(combat.corpses.size() == combat.corpseByCell.size(),
               "the wrecks and their cells are not equally many", std::ssize(combat.corpses));
        for (const auto& [id, corpse] : combat.corpses) {
            const Unit* const dead = world.unit(id);
            expect(dead && !dead->alive(), "a wreck is of nobody who has died", id);
            const auto at = combat.corpseByCell.find(corpse.cellZ * world.terrain.mapWidth + corpse.cellX);
            expect(at != combat.corpseByCell.end() && at->second == id, "a wreck is not found by its cell",
                   id);
        }
        for (const auto& [id, sink] : combat.corpseSinks)
            expect(combat.corpses.contains(id), "something sinks that is no wreck", id);
    }

    const World& world;
    std::string fault;
};

}  // namespace

std::string firstInconsistency(const World& world) { return Audit(world).run(); }

void requireConsistent(const World& world) {
    const std::string broken = firstInconsistency(world);
    require(broken.empty(), broken.c_str());
}

bool checksItself() {
#ifdef VH_CHECK
    return true;
#else
    static const bool isWanted = std::getenv("VH_CHECK") != nullptr;
    return isWanted;
#endif
}

}  // namespace vh::sim
