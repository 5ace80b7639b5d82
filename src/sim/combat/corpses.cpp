#include "sim/combat/corpses.h"

#include "sim/core/require.h"
#include "sim/planes/blocking.h"
#include "sim/planes/bodies.h"
#include "sim/planes/features.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/planes/spatial.h"
#include "sim/planes/terrain.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

namespace vh::sim::corpses {
namespace {

constexpr Fixed sinkingSpeed = Fixed::fromRaw(-11468);

const FeatType& typeOf(const World& world, std::int32_t number) {
    require(number >= 0 && number < std::ssize(world.terrain.featTypes), "a wreck is of no known kind");
    return world.terrain.featTypes[static_cast<std::size_t>(number)];
}

std::int32_t indexOf(const World& world, Cell cell) { return cell.z * world.terrain.mapWidth + cell.x; }

bool isOverWater(const Terrain& terrain, const Unit& unit) {
    return !terrain.heights.empty() && groundHeightAt(terrain, unit.x, unit.z) <= terrain.seaLevel;
}

// The middle of the cell under it, -1 off the map.
std::int32_t floorUnder(const Terrain& terrain, const Unit& unit) {
    const Cell cell = cellAt(unit.x, unit.z);
    if (!terrain.landNav.contains(cell)) return -1;
    const HeightRange& corners = terrain.cellHeights[terrain.landNav.indexOf(cell)];
    return (corners.lowest + corners.highest) / 2;
}

// A wreck that stops units would pin whoever it falls on: a plane comes down anywhere, and a factory leaves a
// heap with its newest unit in it. An open yard holds none of its cells, so the planes cannot answer this.
bool liesOnSomebody(const World& world, const Feature& wreck, const CellRect& cells) {
    constexpr std::int32_t longestFootprint = 64;
    bool found = false;
    spatial::forUnitsNear(world, wreck.x, wreck.z,
                          8 * (longestFootprint + std::max(cells.width, cells.height)),
                          [&](std::size_t place) {
                              const Unit& other = world.roster.units[place];
                              found = other.alive() && other.type &&
                                      (isStructure(*other.type) || (wreck.blocking && isBody(other))) &&
                                      overlap(footprintOf(other), cells);
                              return !found;
                          });
    return found;
}

// False: nothing is left of it.
bool sinkOn(const World& world, const Unit& unit, CorpseSink& sink) {
    if (sink.sinking) sink.fade -= sink.fadeStep;
    if (sink.fade <= 0) return false;
    if (sink.speed == Fixed()) {
        sink.settled = true;
        return true;
    }
    sink.height += sink.speed;
    const std::int32_t floor = floorUnder(world.terrain, unit);
    if (sink.height <= Fixed::fromInt(floor)) {
        sink.height = Fixed::fromInt(floor);
        sink.speed = Fixed();
    } else if (sink.height >= Fixed::fromInt(world.terrain.seaLevel)) {
        sink.speed -= Fixed::fromRaw(world.rules.gravityPerTick);
    } else {
        sink.speed = sinkingSpeed;
        if (floor != 0 || sink.sinking) return true;
        sink.sinking = true;
        sink.fadeStep = static_cast<float>(-sinkingSpeed.raw()) / static_cast<float>(sink.height.raw());
    }
    return true;
}

}  // namespace

std::int32_t corpseTypeOf(const World& world, const UnitType& type) {
    const auto found = world.terrain.corpseTypes.find(type.name);
    return found == world.terrain.corpseTypes.end() ? -1 : found->second;
}

bool placeCorpse(World& world, Unit& unit, std::int32_t featureType) {
    if (featureType < 0 || world.combat.corpses.contains(unit.id)) return false;
    const FeatType& type = typeOf(world, featureType);
    const CellRect body = footprintOf(unit);
    const CellRect cells{body.x + unit.type->corpseOffsetX, body.z + unit.type->corpseOffsetZ,
                         type.footprintX, type.footprintZ};
    const Feature wreck{.x = centreOf(cells.x, cells.width),
                        .z = centreOf(cells.z, cells.height),
                        .footprintX = cells.width,
                        .footprintZ = cells.height,
                        .blocking = type.blocking,
                        .type = featureType};
    if (liesOnSomebody(world, wreck, cells) || !features::takeCells(world, wreck)) return false;
    if (type.blocking) blockCells(world, cells, true);

    world.combat.corpses[unit.id] = {.cellX = cells.x, .cellZ = cells.z, .featureType = featureType};
    world.combat.corpseByCell[indexOf(world, {cells.x, cells.z})] = unit.id;
    unit.death.corpseFeature = featureType;
    if (isOverWater(world.terrain, unit) && !unit.type->floater)
        world.combat.corpseSinks[unit.id] = {.height = heightOf(unit), .speed = sinkingSpeed};
    return true;
}

void updateCorpseWindow(const World& world, Unit& unit) {
    constexpr std::int32_t ticksToFade = 58;
    UnitDeath& death = unit.death;
    death.corpseTick = death.deathScriptEnd;
    if (!death.corpseAllowed || death.deathScriptEnd == neverTick || death.corpseFeature < 0) return;
    const std::int32_t lasts = typeOf(world, death.corpseFeature).decomposeTicks;
    death.corpseTick =
        lasts < 1 ? neverTick : saturate32(std::int64_t{death.deathScriptEnd} + lasts + ticksToFade);
}

void fadeCorpse(World& world, Unit& unit) {
    constexpr std::int32_t ticksToFade = 35;
    unit.death.corpseGone = true;
    unit.death.corpseTick = saturate32(std::int64_t{unit.deathAge} + ticksToFade);
    const auto found = world.combat.corpseSinks.find(unit.id);
    if (found == world.combat.corpseSinks.end()) return;
    CorpseSink& sink = found->second;
    sink.sinking = false;
    sink.fade = 1;
    sink.settled = true;
}

void retireCorpse(World& world, Unit& unit) {
    world.combat.corpseSinks.erase(unit.id);
    if (const auto corpse = world.combat.corpses.extract(unit.id)) {
        const auto& [x, z, featureType, damage] = corpse.mapped();
        const FeatType& type = typeOf(world, featureType);
        world.combat.corpseByCell.erase(indexOf(world, {x, z}));
        if (type.blocking) blockCells(world, {x, z, type.footprintX, type.footprintZ}, false);
        features::leaveCells(world, {x, z});
    }
    unit.deathAge = units::retiredAge;
    unit.death.corpseTick = 0;
}

void tickSinks(World& world) {
    auto& sinks = world.combat.corpseSinks;
    for (auto next = sinks.begin(); next != sinks.end();) {
        auto& [id, sink] = *next++;
        if (sink.settled) continue;
        require(world.unit(id), "a sinking wreck has lost the record of its unit");
        Unit& unit = *world.unit(id);
        if (!sinkOn(world, unit, sink)) retireCorpse(world, unit);
    }
}

}  // namespace vh::sim::corpses
