#include "client/driver/world_door.h"
#include "client/visuals/feature_news.h"
#include "sim/world/world.h"

namespace vh::client {

namespace {

FeatureSync syncOf(const sim::World& world, const sim::Feature& feature) {
    // What is gone must not change any more: something else may lie in its place by now.
    const auto after = [&](std::int32_t ticks) {
        return feature.alive && ticks > 0 ? static_cast<std::int32_t>(world.clock.tick) + ticks : 0;
    };
    const std::vector<sim::FeatType>& types = world.terrain.featTypes;
    const auto type = static_cast<std::size_t>(feature.type);
    const bool stands = feature.alive && feature.fadeTicks == 0 && feature.dieTicks <= 0;
    return {.id = feature.id,
            .typeIndex = feature.type,
            .footprintX = feature.footprintX,
            .footprintZ = feature.footprintZ,
            .burnStart = feature.ignitedTick,
            .fadeEnd = after(feature.fadeTicks),
            .deathTick = after(feature.dieTicks),
            .drawn = feature.alive,
            .burning = feature.alive && feature.burning,
            .reclaimable = stands && (feature.type < 0 || (type < types.size() && types[type].reclaimable)),
            .blocking = feature.blocking};
}

}  // namespace

FeaturePlane askFeaturePlane(const WorldDoor& door) {
    return door.ask([](const sim::World& world) {
        const auto& plane = world.terrain.mapFeaturePlane;
        return FeaturePlane{{plane.begin(), plane.end()}, world.terrain.mapFeatureNames};
    });
}

std::future<std::vector<FeatureSync>> askFeatures(const WorldDoor& door) {
    return door.askLater([](const sim::World& world) {
        std::vector<FeatureSync> features;
        features.reserve(world.terrain.features.size());
        for (const sim::Feature& feature : world.terrain.features) features.push_back(syncOf(world, feature));
        return features;
    });
}

}  // namespace vh::client
