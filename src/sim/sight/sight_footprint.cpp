/*
 * Places a footprint on the sight plane and picks the cells it may cover: a fixed mask, or rays
 * when true sight is on. The choice rests only on the footprint's shape and the tables, so a
 * footprint taken away later finds the same mask or rays as when it was placed.
 */
#include "sim/sight/sight_footprint.h"

#include "sim/world/sight_tables.h"
#include "sim/world/terrain_state.h"

#include <algorithm>

namespace vh::sim {

// A sight cell spans two map cells each way. The heights are borrowed, so the terrain must outlive
// the plane.
SightPlane::SightPlane(const Terrain& terrain)
    : width(terrain.mapWidth / 2), height(terrain.mapHeight / 2), heights(terrain.sightHeights.data()) {}

void moveTo(RetailSightFootprint& footprint, const SightPlace& place, const SightPlane& plane) {
    footprint.cellX = static_cast<std::int16_t>(place.column);
    footprint.cellY = static_cast<std::int16_t>(place.row);
    footprint.eyeHeight = static_cast<std::int16_t>(place.eye);
    footprint.applied = plane.holds(place.column, place.row);
    // So that the few units of height do not keep it outside when it comes back.
    if (!footprint.applied && footprint.trueSight) footprint.eyeHeight = 0;
}

const RetailVisMask& retailSightMask(const RetailSightTables& tables, const RetailSightFootprint& footprint) {
    if (footprint.sightRange > 479 && footprint.sightScale > 1)
        return retailBigDisc(footprint.sightRange >> 5);
    // Range 300 gives 300 / 32 - 5 = 4; range 100 would give -2 and takes mask 0.
    return tables.masks[static_cast<std::size_t>(std::clamp(footprint.sightRange / 32 - 5, 0, 9))];
}

const RaySet* sightRays(const RetailSightTables& tables, const RetailSightFootprint& footprint) {
    if (tables.rayTables.empty()) return nullptr;
    const std::int32_t scale = std::max<std::int32_t>(footprint.sightScale, 1);
    const std::int32_t most = static_cast<std::int32_t>(tables.rayTables.size()) - 1;
    // Range 640 at scale 2 gives radius 10, and the rim rays are then asked for 20.
    const std::int32_t radius = std::min(footprint.sightRange / scale / 32, most);
    if (radius <= 0) return nullptr;
    return scale > 1 ? &retailRimRays(2 * radius) : &tables.rayTables[static_cast<std::size_t>(radius - 1)];
}

std::int32_t retailSightRadius(const RetailSightTables& tables, const RetailSightFootprint& footprint) {
    if (footprint.trueSight) {
        const RaySet* rays = sightRays(tables, footprint);
        // Without rays the viewer's own cell is still seen, hence 0.
        return rays ? rays->reach : 0;
    }
    const RetailVisMask& mask = retailSightMask(tables, footprint);
    return std::max({mask.width - mask.originX - 1, int{mask.originX}, int{mask.originY},
                     mask.height - mask.originY - 1});
}

}  // namespace vh::sim
