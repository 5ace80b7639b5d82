#include "sim/combat/corpses.h"
#include "sim/planes/features.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::corpses {
namespace {

Feature& featureAt(World& world, std::size_t position) { return world.terrain.features[position]; }

const FeatType& typeOf(const World& world, const Feature& feature) {
    return world.terrain.featTypes[static_cast<std::size_t>(feature.type)];
}

bool canCatchFire(const World& world, const Feature& feature) {
    if (!feature.alive || feature.burning || feature.type < 0 || feature.dieTicks != 0 ||
        feature.fadeTicks != 0)
        return false;
    const FeatType& type = typeOf(world, feature);
    return type.flamable && type.burns;
}

// To what stands within three cells.
void spreadFire(World& world, const Feature& from) {
    const Terrain& terrain = world.terrain;
    const CellRect middle = footprintAt(from.x, from.z, from.footprintX, from.footprintZ);
    eachCell({middle.x - 3, middle.z - 3, 7, 7}, terrain.mapWidth, terrain.mapHeight, [&](std::size_t cell) {
        const auto width = static_cast<std::size_t>(terrain.mapWidth);
        const Cell at{static_cast<std::int32_t>(cell % width), static_cast<std::int32_t>(cell / width)};
        const std::optional<Cell> anchor = features::anchorAt(terrain, at);
        Feature* const other =
            anchor ? features::feature(world, anchor->z * terrain.mapWidth + anchor->x) : nullptr;
        if (other && canCatchFire(world, *other) && world.gameRand(100) < typeOf(world, *other).spreadChance)
            igniteFeature(world, *other);
    });
}

// The three return whether it goes on.
bool burn(World& world, Feature& feature) {
    if (!feature.alive || !feature.burning) return false;
    if (feature.burnTicks < 2) {
        feature.burnTicks = 0;
        features::swapFeature(world, feature, typeOf(world, feature).burntType);
        return false;
    }
    --feature.burnTicks;
    if (feature.spreadTicks > 0 && --feature.spreadTicks == 0) spreadFire(world, feature);
    return true;
}

bool breakDown(World& world, Feature& feature) {
    if (!feature.alive || feature.type < 0 || feature.dieTicks == 0) return false;
    if (feature.dieTicks > 1) return --feature.dieTicks, true;
    features::swapFeature(world, feature, typeOf(world, feature).deadType);
    return false;
}

bool fade(World& world, Feature& feature) {
    if (feature.fadeTicks == 0) return false;
    if (--feature.fadeTicks > 0) return true;
    if (feature.alive) features::swapFeature(world, feature, -1);
    return false;
}

}  // namespace

void igniteFeature(World& world, Feature& feature) {
    if (!canCatchFire(world, feature)) return;
    Terrain& terrain = world.terrain;
    const FeatType& type = typeOf(world, feature);
    feature.burning = true;
    feature.ignitedTick = static_cast<std::int32_t>(world.clock.tick);
    feature.ignitionSerial = ++terrain.ignitions;
    const std::int32_t half = type.sparkTicks / 2;
    feature.spreadTicks = std::max(1, half + world.gameRand(half));
    feature.burnTicks = std::max(1, type.burnTicks);
    terrain.burningFeatures.add(static_cast<std::size_t>(&feature - terrain.features.data()));
    features::noteChange(world);
}

// What catches fire further on in the list burns already in the same pass.
void tickFeatures(World& world) {
    const auto pass = [&](FeatureMarks& marks, auto step) {
        marks.visitEach([&](std::size_t position) { return step(world, featureAt(world, position)); });
    };
    pass(world.terrain.burningFeatures, burn);
    pass(world.terrain.dyingFeatures, breakDown);
    pass(world.terrain.fadingFeatures, fade);
}

}  // namespace vh::sim::corpses
