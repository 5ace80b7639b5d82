#include "server/ai/map_survey.h"

#include "server/ai/controller.h"
#include "server/ai/type_table.h"
#include "sim/economy/metal.h"
#include "sim/planes/features.h"
#include "sim/planes/nav_classes.h"
#include "sim/world/world.h"

#include <algorithm>
#include <map>

namespace vh::ai {
namespace {

std::vector<sim::Cell> oreOf(const sim::World& world) {
    std::vector<sim::Cell> ore;
    if (world.economy.metalPlane.empty()) return ore;
    for (std::int32_t z = 0; z < world.terrain.mapHeight; ++z)
        for (std::int32_t x = 0; x < world.terrain.mapWidth; ++x)
            if (const int metal = cellMetal(world, {x, z}); metal > 0 && metal != world.economy.defaultMetal)
                ore.push_back({x, z});
    return ore;
}

void addCoarseGrids(MapSurvey& survey, const sim::Terrain& terrain, const sim::TypeRegistry& types) {
    std::map<std::pair<const sim::NavGrid*, std::int32_t>, std::int32_t> numbers;
    for (const auto& [name, type] : types.types()) {
        std::int32_t& number = survey.coarseGridOfType.emplace_back(MapSurvey::noGrid);
        if (!isMobile(type) || type.canFly) continue;
        const sim::NavGrid& grid = navFor(terrain, &type);
        if (grid.empty()) continue;
        const auto [entry, isNew] =
            numbers.try_emplace({&grid, bodySize(type)}, std::ssize(survey.coarseGrids));
        if (isNew) survey.coarseGrids.emplace_back(grid, bodySize(type));
        number = entry->second;
    }
}

}  // namespace

std::shared_ptr<const MapSurvey> surveyMap(const sim::World& world, const sim::TypeRegistry& types) {
    const sim::Terrain& terrain = world.terrain;
    const auto survey = std::make_shared<MapSurvey>();
    survey->oreCells = oreOf(world);
    survey->ventCells = sim::features::geothermalCells(terrain);
    if (!terrain.heights.empty())
        survey->deepestWater =
            terrain.seaLevel - std::ranges::min(std::span(terrain.heights.data(), terrain.heights.size()));
    addCoarseGrids(*survey, terrain, types);
    return survey;
}

}  // namespace vh::ai
