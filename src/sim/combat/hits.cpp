#include "sim/combat/hits.h"

#include "sim/combat/collision.h"
#include "sim/combat/corpses.h"
#include "sim/combat/damage.h"
#include "sim/planes/bodies.h"
#include "sim/planes/features.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vh::sim::combat {
namespace {

// In whole map units.
std::int32_t lengthOf(Fixed x, Fixed y, Fixed z) {
    const double dx = x.raw(), dy = y.raw(), dz = z.raw();
    return toInt32(std::sqrt(dx * dx + dy * dy + dz * dz)) >> 16;
}

Point3 centreOf(const World& world, const Impact& impact) {
    if (impact.blastPoint) return *impact.blastPoint;
    if (impact.point) return *impact.point;
    const Fixed x = Fixed::fromFloat(impact.x), z = Fixed::fromFloat(impact.z);
    const Fixed height =
        impact.struck ? heightOf(*impact.struck) : Fixed::fromInt(groundHeightAt(world.terrain, x, z));
    return {x, height, z};
}

// On some maps the sea hides what falls into it.
bool sinks(const World& world, const Impact& impact, const Point3& centre) {
    if (!world.rules.noSeaLevelTrigger || impact.struck) return false;
    const Cell cell = cellAt(centre[0], centre[2]);
    return world.terrain.landNav.contains(cell) &&
           world.terrain.cellHeights[world.terrain.landNav.indexOf(cell)].highest < world.terrain.seaLevel;
}

HitFx& show(World& world, const Impact& impact) {
    HitFx& shown = world.output.hitFx.emplace_back();
    shown.hitX = shown.originX = impact.x;
    shown.hitZ = shown.originZ = impact.z;
    shown.weapon = impact.weapon;
    shown.ownerPlayer = impact.ownerPlayer;
    shown.impact = impact.point;
    if (impact.struck) {
        shown.struckType = impact.struck->type;
        shown.struckId = impact.struck->id;
        if (!shown.impact) shown.impact = placeOf(*impact.struck);
    }
    if (const Unit* const shooter = world.unit(impact.shooterId)) {
        shown.originX = shooter->x.toFloat();
        shown.originZ = shooter->z.toFloat();
        shown.shooterPoint = placeOf(*shooter);
    }
    return shown;
}

// ---------------------------------------------------------------------------------------------------------
// What stands on the ground

bool breaks(const FeatType& type, std::int32_t& damage, const Weapon& weapon) {
    if (type.indestructible || type.damage <= 0) return false;
    damage = saturate32(std::int64_t{damage} + weapon.defaultDamage);
    return damage >= type.damage;
}

void hitFeature(World& world, Feature& feature, const Weapon& weapon) {
    if (!feature.alive || feature.type < 0 || feature.burning || feature.dieTicks != 0 ||
        feature.fadeTicks != 0)
        return;
    const FeatType& type = world.terrain.featTypes[static_cast<std::size_t>(feature.type)];
    if (weapon.fireStarter != 0 && !type.indestructible && type.flamable && type.burns)
        return corpses::igniteFeature(world, feature);
    if (breaks(type, feature.damage, weapon)) features::destroyFeature(world, feature);
}

void hitCorpse(World& world, Unit& dead, const Weapon& weapon) {
    CorpseFootprint& corpse = world.combat.corpses.at(dead.id);
    const std::vector<FeatType>& types = world.terrain.featTypes;
    const FeatType& type = types[static_cast<std::size_t>(corpse.featureType)];
    if (!breaks(type, corpse.damage, weapon)) return;
    const Cell cell{corpse.cellX, corpse.cellZ};
    corpses::retireCorpse(world, dead);
    if (type.deadType < 0) return;
    const FeatType& remains = types[static_cast<std::size_t>(type.deadType)];
    features::addFeature(world, {.id = static_cast<std::int32_t>(world.terrain.landNav.indexOf(cell)),
                                 .x = Fixed::fromInt(cell.x * cellSize + remains.footprintX * 8),
                                 .z = Fixed::fromInt(cell.z * cellSize + remains.footprintZ * 8),
                                 .footprintX = remains.footprintX,
                                 .footprintZ = remains.footprintZ,
                                 .energy = remains.energy,
                                 .blocking = remains.blocking,
                                 .type = type.deadType});
}

void hitFeatures(World& world, const Impact& impact, const Point3& centre, std::int32_t radius,
                 const CellRect& window) {
    Terrain& terrain = world.terrain;
    if (terrain.featTypes.empty() || impact.weapon->has(WeaponFlag::UnitsOnly)) return;
    const Cell struck = cellAt(centre[0], centre[2]);
    eachCell(window, terrain.mapWidth, terrain.mapHeight, [&](std::size_t index) {
        if (terrain.mapFeatureCells[index].code == cell_code::empty) return;
        const auto width = static_cast<std::size_t>(terrain.mapWidth);
        const Cell cell{static_cast<std::int32_t>(index % width), static_cast<std::int32_t>(index / width)};
        const std::optional<Cell> anchor = features::anchorAt(terrain, cell);
        // Each once: where the window first meets it.
        if (!anchor || cell.x != std::max({anchor->x, window.x, 0}) ||
            cell.z != std::max({anchor->z, window.z, 0}))
            return;
        const RetailMapFeatureType& type = *features::typeAt(terrain, *anchor);
        // A small blast at the edge of a wreck does not reach its middle, and yet it was the wreck that
        // stopped the shot.
        const bool isStruck =
            overlap({anchor->x, anchor->z, type.footprintX, type.footprintZ}, {struck.x, struck.z, 1, 1});
        const Fixed x = Fixed::fromInt(anchor->x * cellSize + type.footprintX * 8),
                    z = Fixed::fromInt(anchor->z * cellSize + type.footprintZ * 8);
        const Fixed ground = Fixed::fromInt(groundHeightAt(terrain, x, z));
        if (!isStruck && lengthOf(x - centre[0], ground - centre[1], z - centre[2]) >= radius) return;

        const auto id = static_cast<std::int32_t>(terrain.landNav.indexOf(*anchor));
        const auto corpse = world.combat.corpseByCell.find(id);
        if (corpse == world.combat.corpseByCell.end()) {
            if (Feature* const feature = features::feature(world, id))
                hitFeature(world, *feature, *impact.weapon);
        } else if (corpse->second != impact.sourceUnit) {
            hitCorpse(world, *world.unit(corpse->second), *impact.weapon);
        }
    });
}

// ---------------------------------------------------------------------------------------------------------
// Units

std::int32_t distanceToBody(const Unit& unit, const Point3& from) {
    const auto gap = [](Fixed at, Fixed low, Fixed high) {
        return at < low ? low - at : at > high ? at - high : Fixed();
    };
    const Fixed halfX = Fixed::fromInt(unit.type->footprintX * 8),
                halfZ = Fixed::fromInt(unit.type->footprintZ * 8), base = heightOf(unit);
    return lengthOf(gap(from[0], unit.x - halfX, unit.x + halfX),
                    gap(from[1], base, base + Fixed::fromRaw(unit.type->modelTop)),
                    gap(from[2], unit.z - halfZ, unit.z + halfZ));
}

struct Victim {
    std::int32_t id;
    float share;  // of the weapon's power
};

// In the order in which their cells come, row by row.
std::vector<Victim> victimsOf(const World& world, const Impact& impact, const Point3& centre,
                              std::int32_t radius, const CellRect& window) {
    std::vector<Victim> victims;
    std::vector<const Unit*> seen;
    const auto meet = [&](const Unit* unit) {
        if (!unit || std::find(seen.rbegin(), seen.rend(), unit) != seen.rend()) return;
        seen.push_back(unit);
        if (unit->id == impact.shooterId) return;
        const std::int32_t distance = distanceToBody(*unit, centre);
        if (distance >= radius) return;
        const float depth = static_cast<float>(distance) / static_cast<float>(radius) - 1.0f;
        const float atEdge = impact.weapon->edgeEffectiveness;
        victims.push_back({unit->id, distance == 0 ? 1.0f : depth * depth * (1.0f - atEdge) + atEdge});
    };
    const SearchBodyRect bodies(world, window);
    for (std::int32_t z = window.z; z < window.z + window.height; ++z)
        for (std::int32_t x = window.x; x < window.x + window.width; ++x) {
            meet(bodies.at({x, z}));
            meet(flyerAt(world, {x, z}));
        }
    return victims;
}

// The shooter's mission learns whom the shot has hurt.
void report(Unit& shooter, int slot, const Blow& blow) {
    if (slot < 0 || slot >= weaponSlots || !shooter.alive()) return;
    constexpr std::uint32_t hitOthers = 1U << 24, hitOwnSide = 1U << 21;
    shooter.pendingEvents |= blow.toOthers > 2 * blow.toOwnSide ? hitOthers : hitOwnSide << slot;
}

}  // namespace

void applyHit(World& world, const Impact& impact) {
    const Point3 centre = centreOf(world, impact);
    if (sinks(world, impact, centre)) return;
    HitFx& shown = show(world, impact);
    Blow blow{.weapon = *impact.weapon,
              .shooter = culprit(world, impact.shooterId, impact.ownerPlayer),
              .ownerPlayer = impact.ownerPlayer,
              .x = Fixed::fromFloat(impact.x),
              .z = Fixed::fromFloat(impact.z),
              .newlyAttacked = shown.newlyAttacked};

    constexpr std::int32_t widestPoint = 16;  // a hit that reaches no farther touches one unit alone
    if (impact.struck && impact.weapon->areaOfEffect <= widestPoint) {
        strike(world, blow, *impact.struck, 1.0f);
    } else {
        const std::int32_t radius = impact.weapon->areaOfEffect / 2, reach = radius / cellSize + 1;
        const Cell cell = cellAt(centre[0], centre[2]);
        const CellRect window = clipped({cell.x - reach, cell.z - reach, 2 * reach, 2 * reach},
                                        world.terrain.mapWidth, world.terrain.mapHeight);
        hitFeatures(world, impact, centre, radius, window);
        for (const Victim& victim : victimsOf(world, impact, centre, radius, window))
            strike(world, blow, *world.unit(victim.id), victim.share);
    }
    if (blow.shooter) report(*blow.shooter, impact.slot, blow);
}

void applyDeathBlasts(World& world) {
    constexpr std::size_t mostInATick = 4096;
    std::vector<DeathBlast>& blasts = world.combat.deathBlasts;
    if (blasts.size() > mostInATick) blasts.resize(mostInATick);
    for (const DeathBlast& blast : blasts) {
        if (!blast.weapon) continue;
        applyHit(world, {.weapon = blast.weapon,
                         .x = blast.x.toFloat(),
                         .z = blast.z.toFloat(),
                         .ownerPlayer = blast.owner,
                         .shooterId = blast.shooterId,
                         .point = Point3{blast.x, blast.y, blast.z},
                         .sourceUnit = blast.sourceUnit});
    }
    blasts.clear();
}

}  // namespace vh::sim::combat
