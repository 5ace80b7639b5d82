#include "sim/sight/sight_footprint.h"

#include "sim/types/unit_type.h"
#include "sim/world/sight_tables.h"
#include "sim/world/terrain_state.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim {

SightPlane::SightPlane(const Terrain& terrain)
    : width(terrain.mapWidth / 2), height(terrain.mapHeight / 2), heights(terrain.sightHeights.data()) {}

RetailSightFootprint freshFootprint(const Unit& unit, bool trueSight, bool doubleSight) {
    const std::int32_t scale = doubleSight ? 2 : 1;
    RetailSightFootprint fresh;
    fresh.sightRange = static_cast<std::int16_t>(
        std::clamp<std::int64_t>(std::int64_t{unit.type->sightDistance} * scale, -32768, 32767));
    fresh.modelTop = static_cast<std::uint8_t>(unit.type->modelTop >> 16);
    fresh.trueSight = trueSight;
    fresh.sightScale = static_cast<std::uint8_t>(scale);
    return fresh;
}

bool sameShape(const RetailSightFootprint& a, const RetailSightFootprint& b) {
    return a.sightRange == b.sightRange && a.modelTop == b.modelTop && a.trueSight == b.trueSight &&
           a.sightScale == b.sightScale;
}

// The map is seen obliquely, so height lifts a viewer towards the north.
SightPlace sightPlace(const RetailSightFootprint& shape, const Unit& unit, std::uint8_t seaLevel) {
    const std::int32_t altitude = heightOf(unit).raw();
    SightPlace place;
    place.column = unit.x.raw() >> 21;
    place.eye = std::max(seaLevel + 1, altitude >> 16) + shape.modelTop;
    if (shape.trueSight) {
        place.eye = std::min(place.eye, 255);
        place.row = ((unit.z.raw() >> 16) - place.eye / 2) >> 5;
    } else {
        place.row = (unit.z.raw() >> 21) - (altitude >> 22);
    }
    return place;
}

bool staysAt(const RetailSightFootprint& footprint, const SightPlace& place) {
    return place.column == footprint.cellX && place.row == footprint.cellY &&
           (!footprint.trueSight || std::abs(footprint.eyeHeight - place.eye) <= 5);
}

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
    return tables.masks[static_cast<std::size_t>(std::clamp(footprint.sightRange / 32 - 5, 0, 9))];
}

const RaySet* sightRays(const RetailSightTables& tables, const RetailSightFootprint& footprint) {
    if (tables.rayTables.empty()) return nullptr;
    const std::int32_t scale = std::max<std::int32_t>(footprint.sightScale, 1);
    const std::int32_t most = static_cast<std::int32_t>(tables.rayTables.size()) - 1;
    const std::int32_t radius = std::min(footprint.sightRange / scale / 32, most);
    if (radius <= 0) return nullptr;
    return scale > 1 ? &retailRimRays(2 * radius) : &tables.rayTables[static_cast<std::size_t>(radius - 1)];
}

std::int32_t retailSightRadius(const RetailSightTables& tables, const RetailSightFootprint& footprint) {
    if (footprint.trueSight) {
        const RaySet* rays = sightRays(tables, footprint);
        return rays ? rays->reach : 0;
    }
    const RetailVisMask& mask = retailSightMask(tables, footprint);
    return std::max({mask.width - mask.originX - 1, int{mask.originX}, int{mask.originY},
                     mask.height - mask.originY - 1});
}

}  // namespace vh::sim
