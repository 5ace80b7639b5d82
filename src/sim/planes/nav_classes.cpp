#include "sim/planes/nav_classes.h"

#include <algorithm>
#include <stdexcept>

namespace vh::sim {

NavLimits navLimitsOf(const UnitType& type) {
    NavLimits limits{
        type.maxSlope,         type.maxWaterSlope,   10000, -10000, type.badSlope, type.badWaterSlope,
        type.badMaxWaterDepth, type.badMinWaterDepth};
    if (type.moveKind == MoveKind::Ground)
        limits.maxWaterDepth = type.maxWaterDepth > 0 ? type.maxWaterDepth : 20;
    if (type.moveKind == MoveKind::Naval)
        limits.minWaterDepth = type.minWaterDepth > 0 ? type.minWaterDepth : 13;
    return limits;
}

void buildNavClasses(Terrain& terrain, const std::map<std::string, UnitType>& types) {
    terrain.classNavs.clear();
    terrain.navClassKeys.clear();
    terrain.navClassOfType.assign(types.size(), -1);
    terrain.navClassesReady = false;
    terrain.searchPlanes.clear();
    terrain.activeSearchPlane = -1;
    if (terrain.mapWidth <= 0 || terrain.heights.empty()) return;

    for (const auto& [name, type] : types) {
        if (type.canFly) continue;
        const NavLimits limits = navLimitsOf(type);
        const auto next = static_cast<std::int32_t>(terrain.classNavs.size());
        const auto [known, fresh] = terrain.navClassKeys.try_emplace(limits, next);
        if (fresh) terrain.classNavs.push_back({limits, {}});
        if (terrain.classNavs.size() > maxNavClasses) {
            throw std::runtime_error("the unit types have more than " + std::to_string(maxNavClasses) +
                                     " different sets of slope and depth limits; \"" + name +
                                     "\" has one too many");
        }
        if (type.index < terrain.navClassOfType.size()) terrain.navClassOfType[type.index] = known->second;
    }
    terrain.navClassesSince = terrain.landNav.revision;
    terrain.navClassesReady = true;
}

std::int32_t navClassIndex(const Terrain& terrain, const UnitType& type) {
    if (type.canFly) return -1;
    const auto found = terrain.navClassKeys.find(navLimitsOf(type));
    return found == terrain.navClassKeys.end() ? -1 : found->second;
}

namespace {

// No body may enter the rim of a map or its lava, whatever its limits. Nothing can be put there either, so
// it does not matter when a grid is made.
void closeRim(const Terrain& terrain, NavGrid& grid) {
    if (terrain.mapFeatureCells.empty()) return;
    const RetailMapFeatureCell* const cells = terrain.mapFeatureCells.data();
    grid.closeWhere([&](std::size_t cell) { return cells[cell].code == cell_code::unplaceable; });
}

}  // namespace

void closeRim(Terrain& terrain) {
    const auto close = [&](NavGrid& grid) {
        closeRim(terrain, grid);
        grid.overlayChanged({0, 0, grid.width, grid.height});
    };
    for (NavGrid* const grid : {&terrain.landNav, &terrain.seaNav, &terrain.hoverNav}) close(*grid);
    for (const NavClass& each : terrain.classNavs)
        if (!each.grid.empty()) close(each.grid);
}

const NavGrid& navFor(const Terrain& terrain, const UnitType* type) {
    if (!type) return terrain.landNav;
    const std::int32_t listed =
        type->index < terrain.navClassOfType.size() ? terrain.navClassOfType[type->index] : -1;
    const std::int32_t index = listed >= 0 ? listed : navClassIndex(terrain, *type);
    if (index < 0) {
        if (type->moveKind == MoveKind::Naval) return terrain.seaNav;
        return type->moveKind == MoveKind::Hover ? terrain.hoverNav : terrain.landNav;
    }

    const NavClass& found = terrain.classNavs[static_cast<std::size_t>(index)];
    if (found.grid.empty()) {
        found.grid = NavGrid({terrain.cellHeights.begin(), terrain.cellHeights.size()}, terrain.mapWidth,
                             terrain.mapHeight, terrain.seaLevel, found.limits);
        closeRim(terrain, found.grid);
        found.grid.blockOverlay = &terrain.blockOverlay;
        if (!terrain.roadCells.empty()) found.grid.roadCells = &terrain.roadCells;
        // As if it had been there from the start: peers compare revisions.
        found.grid.revision += terrain.landNav.revision - terrain.navClassesSince;
    }
    return found.grid;
}

bool passable(const Terrain& terrain, const UnitType* type, Cell cell) {
    const NavGrid& grid = navFor(terrain, type);
    if (!grid.open(cell)) return false;
    if (!type) return true;
    const std::int32_t slope = terrain.slopePlane[grid.indexOf(cell)],
                       depth = terrain.depthPlane[grid.indexOf(cell)];
    switch (type->moveKind) {
        case MoveKind::Ground:
            return slope <= type->maxSlope && (type->maxWaterDepth <= 0 || depth <= type->maxWaterDepth);
        case MoveKind::Naval:
            return type->minWaterDepth <= 0 || depth >= type->minWaterDepth;
        case MoveKind::Hover:
            return true;
    }
    return true;
}

namespace {

std::int32_t bodySize(const UnitType* type) {
    return type ? std::clamp(std::max(type->footprintX, type->footprintZ), 1, 15) : 1;
}

}  // namespace

bool pathExists(const Terrain& terrain, const UnitType* type, float x0, float z0, float x1, float z1) {
    const NavGrid& grid = navFor(terrain, type);
    if (grid.empty()) return false;
    const std::int32_t size = bodySize(type);
    const CompGrid& regions = grid.components(size);
    const auto regionOf = [&](float x, float z) {
        return regions.componentNear({firstCell(Fixed::fromFloat(x), size) + size / 2,
                                      firstCell(Fixed::fromFloat(z), size) + size / 2});
    };
    const std::int32_t goal = regionOf(x1, z1);
    return goal >= 0 && goal == regionOf(x0, z0);
}

bool pathLeadsNear(const Terrain& terrain, const UnitType& type, Fixed fromX, Fixed fromZ, Fixed x, Fixed z,
                   std::int32_t distance) {
    const NavGrid& grid = navFor(terrain, &type);
    if (grid.empty()) return false;
    const std::int32_t size = bodySize(&type), cells = distance / cellSize;
    const CompGrid& regions = grid.components(size);
    const auto middleOf = [&](Fixed atX, Fixed atZ) {
        return Cell{firstCell(atX, size) + size / 2, firstCell(atZ, size) + size / 2};
    };
    const std::int32_t home = regions.componentNear(middleOf(fromX, fromZ));
    const Cell goal = middleOf(x, z);
    const auto leadsTo = [&](std::int32_t dx, std::int32_t dz) {
        return dx * dx + dz * dz <= cells * cells && regions.componentAt({goal.x + dx, goal.z + dz}) == home;
    };
    // Square by square from the middle: on one shore the first cells decide. Some weapons reach farther than
    // the map, and off it there is nothing to find.
    const std::int32_t west = -goal.x, east = terrain.mapWidth - 1 - goal.x, north = -goal.z,
                       south = terrain.mapHeight - 1 - goal.z;
    const std::int32_t last = std::min(cells, std::max({-west, east, -north, south}));
    for (std::int32_t out = 0; home >= 0 && out <= last; ++out)
        for (std::int32_t dz = std::max(-out, north); dz <= std::min(out, south); ++dz) {
            if (std::abs(dz) != out) {
                if (leadsTo(-out, dz) || leadsTo(out, dz)) return true;
                continue;
            }
            for (std::int32_t dx = std::max(-out, west); dx <= std::min(out, east); ++dx)
                if (leadsTo(dx, dz)) return true;
        }
    return false;
}

void prebuildComponents(const Terrain& terrain, const std::vector<const UnitType*>& types) {
    for (const UnitType* type : types) {
        if (!type || type->canFly || type->maxVelocity <= Fixed()) continue;
        const NavGrid& grid = navFor(terrain, type);
        if (!grid.empty()) grid.components(bodySize(type));
    }
}

}  // namespace vh::sim
