/*
 * Decides whether a building or unit fits at a point, without changing the world. canPlace,
 * canPlaceOrder and clearableForPlacement all go through placementCheck: it turns the point into a
 * rectangle of cells, then asks in turn whether this lies on the map, whether the ground suits,
 * whether anything fixed closes a cell, and whether units leave room. SiteTerms goes along to the
 * last two steps and says what may be overlooked or listed for reclaiming. geothermalOrigins works
 * the other way, from a vent to the places a building could take, and looks at terrain only.
 */
#include "sim/planes/build_site.h"

#include "sim/planes/bodies.h"
#include "sim/planes/features.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <string>

namespace vh::sim {

namespace {

// A yard without any solid part: it floats, and units may stand on its 'Y' cells.
bool isOpenYard(const UnitType& type) {
    return type.yardMap.find_first_of("CYw") != std::string::npos &&
           type.yardMap.find_first_not_of(".CYw") == std::string::npos;
}

// Lava carries nothing but the shafts of a geothermal plant, and one of those must reach a vent.
bool lavaAndVentsSuit(const World& world, const UnitType& type, const CellRect& site) {
    const Terrain& terrain = world.terrain;
    // Without a 'G' there is no vent to reach. With one, the answer starts as no, and a single
    // shaft on a vent turns it to yes; the other shafts may miss.
    bool onVent = type.yardMap.find('G') == std::string::npos;
    const bool cool = everyYardCell(type, site, [&](char letter, Cell cell) {
        if (letter == 'G') {
            onVent = onVent || features::geothermalAt(terrain, cell);
            return true;
        }
        return !world.rules.lavaWorld ||
               terrain.cellHeights[terrain.landNav.indexOf(cell)].lowest > terrain.seaLevel;
    });
    return cool && onVent;
}

// Units, and buildings without a yard map, need ground that they could stand on if they moved.
bool gridSuits(const Terrain& terrain, const UnitType& type, const CellRect& site) {
    const NavGrid& own = navFor(terrain, &type);
    const bool floats = isOpenYard(type), atShore = type.yardMap.find('w') != std::string::npos;
    return everyYardCell(type, site, [&](char letter, Cell cell) {
        const std::size_t at = own.indexOf(cell);
        // A floating yard needs its waterline's depth over the highest point of the cell: with sea
        // level 75 and waterline 10, that point may be at 65 at most.
        if (floats)
            return terrain.cellHeights[at].highest <=
                   terrain.seaLevel - static_cast<std::uint8_t>(type.waterline);
        // Positive under water, negative on dry land: sea level 75 and height 60 give 15. Mobile
        // types skip these limits and go by the grid alone.
        const std::int32_t depth = terrain.seaLevel - terrain.heights[at];
        if (isStructure(type) && (depth < type.minWaterDepth || depth > type.landMaxWaterDepth)) return false;
        const NavGrid& grid = !atShore ? own : letter == 'w' ? terrain.seaNav : terrain.landNav;
        return grid.passable(at);
    });
}

bool groundSuits(const World& world, const UnitType& type, const CellRect& site) {
    if (!isStructure(type) || type.yardMap.empty()) return gridSuits(world.terrain, type, site);
    return yardSuitsGround(world.terrain, type, site) && lavaAndVentsSuit(world, type, site);
}

// The first cell of what covers this one. Features and wrecks are known by it.
std::int32_t anchorOf(const Terrain& terrain, Cell cell) {
    const RetailMapFeatureCell& at = terrain.mapFeatureCells[terrain.landNav.indexOf(cell)];
    return static_cast<std::int32_t>(terrain.landNav.indexOf({cell.x - at.anchorDx, cell.z - at.anchorDz}));
}

const Feature* closingFeature(const World& world, Cell cell) {
    const Terrain& terrain = world.terrain;
    if (terrain.mapFeatureCells.empty()) return nullptr;
    const Feature* const found = features::feature(world, anchorOf(terrain, cell));
    // Emptying a cell resets its code but not its offsets, so they can still point to a feature
    // that does not reach here. The overlap test rules that out.
    const bool closes = found && found->alive && found->blocking &&
                        overlap(footprintAt(found->x, found->z, found->footprintX, found->footprintZ),
                                {cell.x, cell.z, 1, 1});
    return closes ? found : nullptr;
}

// The unit whose wreck closes a cell.
const Unit* closingWreck(const World& world, Cell cell) {
    if (world.terrain.mapFeatureCells.empty()) return nullptr;
    const auto found = world.combat.corpseByCell.find(anchorOf(world.terrain, cell));
    return found == world.combat.corpseByCell.end() ? nullptr : world.unit(found->second);
}

bool canBeTakenApart(const World& world, const Unit& wrecked) {
    const auto type = static_cast<std::size_t>(wrecked.death.corpseFeature);
    return !wrecked.death.corpseGone && world.terrain.featTypes[type].reclaimable;
}

// Whether the cells are free of all that stands there for good: buildings, wrecks, features, what the map
// itself closes.
bool cellsAreOpen(const World& world, const UnitType& type, const CellRect& site, const SiteTerms& terms) {
    const Terrain& terrain = world.terrain;
    return everyYardCell(type, site, [&](char, Cell cell) {
        if (!terrain.blockOverlay[terrain.landNav.indexOf(cell)]) return true;
        // A feature covers several cells and can be met once for each, so it is listed only the
        // first time. Call this only where toClear is known to be set.
        const auto clear = [&](std::int32_t target) {
            if (std::ranges::find(*terms.toClear, target) == terms.toClear->end())
                terms.toClear->push_back(target);
            return true;
        };
        const Feature* const feature = closingFeature(world, cell);
        if (!feature) {
            const Unit* const wreck = closingWreck(world, cell);
            // No feature here means a wreck, a building or the map itself. Without a list the cell
            // passes only under structuresOnly, and only for a wreck that is already gone; if no
            // wreck is found it stays closed.
            if (!terms.toClear) return terms.structuresOnly && wreck && wreck->death.corpseGone;
            return terms.clearsWrecks && wreck && canBeTakenApart(world, *wreck) && clear(-wreck->id);
        }
        if (!terms.toClear) return terms.structuresOnly && feature->fadeTicks > 0;
        if (feature->fadeTicks > 0 || feature->dieTicks > 0) return false;
        if (feature->type >= 0 && !terrain.featTypes[static_cast<std::size_t>(feature->type)].reclaimable)
            return false;
        return clear(feature->id);
    });
}

bool isInTheWay(const Unit& unit, const SiteTerms& terms) {
    if (unit.id == terms.ignoreUnit) return false;
    // Structures are in the way whatever the other terms say. With the default terms yieldsToSite
    // gets player -1 and refuses, so mobile units are in the way too.
    return isStructure(*unit.type) || !(terms.structuresOnly || yieldsToSite(unit, terms.yieldingPlayer));
}

// Whether no unit stands on the cells that the building will take.
bool bodiesLeaveRoom(const World& world, const UnitType& type, const CellRect& site, const SiteTerms& terms) {
    const bool openYard = isOpenYard(type);
    const auto everyTakenCell = [&](auto&& isFree) {
        return everyYardCell(
            type, site, [&](char letter, Cell cell) { return (openYard && letter == 'Y') || isFree(cell); });
    };
    const SearchBodyRect bodies(world, site);
    const bool free = everyTakenCell([&](Cell cell) {
        const Unit* const body = bodies.at(cell);
        return !body || !isInTheWay(*body, terms);
    });
    if (!free || !bodies.anyLoose()) return free;

    // Where several share a cell, only the first was asked, and it may be the only one to make way.
    return std::ranges::all_of(world.movement.looseBodies.on(site), [&](std::int32_t id) {
        // For example, an idle unit of the yielding player holds a cell and an enemy tank stands
        // loose on it: the first pass saw only the unit that yields, this one finds the tank.
        const Unit& unit = *world.unit(id);
        return !isBody(unit) || !isInTheWay(unit, terms) ||
               everyTakenCell([&](Cell cell) { return !standsOn(world, unit, cell); });
    });
}

bool hasDistance(const World& world, const UnitType& type, float x, float z, const SiteTerms& terms) {
    // Measured from point to point, by the longer side: a footprint of 3 by 2 gives 3 * 8 + 12 =
    // 36 map units.
    const float radius = static_cast<float>(std::max(type.footprintX, type.footprintZ)) * 8 + 12;
    return std::ranges::none_of(world.roster.units, [&](const Unit& unit) {
        return unit.alive() && unit.type && isWithin(radius, x, z, unit.x, unit.z) && isInTheWay(unit, terms);
    });
}

}  // namespace

// The order matters: the steps after siteOnMap look up the terrain by cell, and cellsAreOpen fills
// toClear before the units are asked, so the list can have entries even when the answer is no.
bool placementCheck(const World& world, const UnitType* type, float x, float z, const SiteTerms& terms) {
    if (!type || world.terrain.heights.empty()) return false;
    const CellRect site = footprintOf(*type, Fixed::fromFloat(x), Fixed::fromFloat(z));
    if (!siteOnMap(world.terrain, *type, site) || !groundSuits(world, *type, site) ||
        !cellsAreOpen(world, *type, site, terms))
        return false;
    return terms.asBody && !isStructure(*type) ? hasDistance(world, *type, x, z, terms)
                                               : bodiesLeaveRoom(world, *type, site, terms);
}

bool canPlace(const World& world, const UnitType* type, float x, float z) {
    return placementCheck(world, type, x, z, {.asBody = true});
}

bool canPlaceOrder(const World& world, const UnitType* type, float x, float z, int player,
                   std::int32_t builder) {
    // A builder may stand where it will make a unit, but not where it will put up a building.
    const bool overlooked = type && !isStructure(*type) && player >= 0;
    // Id 0 ignores nobody. For a building the builder is judged like other units and makes way
    // only if yieldsToSite says so.
    return placementCheck(world, type, x, z,
                          {.ignoreUnit = overlooked ? builder : 0, .yieldingPlayer = player});
}

std::optional<std::vector<std::int32_t>> clearableForPlacement(const World& world, const UnitType* type,
                                                               float x, float z, int player) {
    // An empty list means that the site is open as it is. clearsWrecks stays off, so a wreck that
    // closes a cell gives nothing.
    std::vector<std::int32_t> found;
    if (!type || !isStructure(*type) ||
        !placementCheck(world, type, x, z, {.yieldingPlayer = player, .toClear = &found}))
        return std::nullopt;
    return found;
}

std::vector<Cell> geothermalOrigins(const Terrain& terrain, const UnitType& type, Cell vent) {
    std::vector<Cell> origins;
    if (!isStructure(type) || !features::geothermalAt(terrain, vent)) return origins;
    const std::int32_t wide = type.footprintX, high = type.footprintZ;
    const std::string& yard = type.yardMap;
    for (std::size_t letter = yard.size(); letter-- > 0;) {
        if (yard[letter] != 'G') continue;
        // Letters run row by row. With a width of 4, letter 6 is column 2, row 1, so a vent at
        // (20, 10) puts the first cell at (18, 9).
        const auto shaft = static_cast<std::int32_t>(letter);
        const Cell first{vent.x - shaft % wide, vent.z - shaft / wide};
        const auto middle = [](std::int32_t cell, std::int32_t size) {
            return static_cast<float>(cellSize * cell + 8 * size);
        };
        if (yardTerrainFits(terrain, &type, middle(first.x, wide), middle(first.z, high)))
            origins.push_back(first);
    }
    // Sorts by twice the distance in cells, summed over both axes, between the middles of the
    // footprint and the vent cell; doubling keeps halves whole. Width 3 with the vent in column 1
    // gives |3 - 2 - 1| = 0. Equal distances stay in the order found, later letters first.
    std::ranges::stable_sort(origins, {}, [&](Cell first) {
        return std::abs(wide + 2 * (first.x - vent.x) - 1) + std::abs(high + 2 * (first.z - vent.z) - 1);
    });
    return origins;
}

bool yieldsToSite(const Unit& unit, int player) {
    if (player < 0 || unit.owner != player || !unit.alive() || !unit.type || isStructure(*unit.type))
        return false;
    if (unit.underConstruction || unit.carrierId != 0 || unit.paralysisTicks > 0) return false;
    if (unit.factory.repeatType || unit.work.buildTarget || unit.work.repairTarget || unit.work.reclaimTarget)
        return false;
    // Guarding counts as idle. Of the other orders, only one with exitSet and no goalArea lets the
    // unit make way.
    const Order* const order = currentOrder(unit);
    return !order || order->guard || (order->exitSet && !order->goalArea);
}

}  // namespace vh::sim
