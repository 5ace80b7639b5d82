#pragma once

#include "sim/world/sight_state.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

// The sight cells that one unit covers from where it stands. Views and exploration place their footprints by
// the same rules and differ in what they do with the cells.
namespace vh::sim {

struct Terrain;

struct SightPlane {
    std::int32_t width = 0, height = 0;  // sight cells
    const std::uint16_t* heights = nullptr;

    explicit SightPlane(const Terrain& terrain);
    std::size_t size() const { return static_cast<std::size_t>(width) * static_cast<std::size_t>(height); }
    bool holds(std::int32_t column, std::int32_t row) const {
        return static_cast<std::uint32_t>(column) < static_cast<std::uint32_t>(width) &&
               static_cast<std::uint32_t>(row) < static_cast<std::uint32_t>(height);
    }
};

// What decides the shape of a footprint. When it changes, the footprint begins anew.
inline RetailSightFootprint freshFootprint(const Unit& unit, bool trueSight, bool doubleSight) {
    const std::int32_t scale = doubleSight ? 2 : 1;
    RetailSightFootprint fresh;
    fresh.sightRange = static_cast<std::int16_t>(
        std::clamp<std::int64_t>(std::int64_t{unit.type->sightDistance} * scale, -32768, 32767));
    fresh.modelTop = static_cast<std::uint8_t>(unit.type->modelTop >> 16);
    fresh.trueSight = trueSight;
    fresh.sightScale = static_cast<std::uint8_t>(scale);
    return fresh;
}

inline bool sameShape(const RetailSightFootprint& a, const RetailSightFootprint& b) {
    return a.sightRange == b.sightRange && a.modelTop == b.modelTop && a.trueSight == b.trueSight &&
           a.sightScale == b.sightScale;
}

struct SightPlace {
    std::int32_t column = 0, row = 0, eye = 0;
};

// The map is seen obliquely, so height lifts a viewer towards the north.
inline SightPlace sightPlace(const RetailSightFootprint& shape, const Unit& unit, std::uint8_t seaLevel) {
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

// True when the footprint still fits the viewer's place. It must be the same sight cell; with true sight the
// eye may also be at most 5 units higher or lower, which is not worth casting the rays again.
inline bool staysAt(const RetailSightFootprint& footprint, const SightPlace& place) {
    return place.column == footprint.cellX && place.row == footprint.cellY &&
           (!footprint.trueSight || std::abs(footprint.eyeHeight - place.eye) <= 5);
}

void moveTo(RetailSightFootprint& footprint, const SightPlace& place, const SightPlane& plane);

const RetailVisMask& retailSightMask(const RetailSightTables& tables, const RetailSightFootprint& footprint);
const RaySet* sightRays(const RetailSightTables& tables,
                        const RetailSightFootprint& footprint);  // null: none
std::int32_t retailSightRadius(const RetailSightTables& tables, const RetailSightFootprint& footprint);

// Calls visit(column, row) for every cell that the footprint covers, a cell on several rays once for each.
// Taking a footprint away repeats exactly the visits of its placing.
template <class Visit>
void visitSight(const RetailSightTables& tables, const RetailSightFootprint& from, const SightPlane& plane,
                Visit&& visit) {
    if (!from.trueSight) {
        const RetailVisMask& mask = retailSightMask(tables, from);
        const std::int32_t left = from.cellX - mask.originX, top = from.cellY - mask.originY;
        for (std::int32_t row = std::max(0, top); row < std::min(plane.height, top + mask.height); ++row) {
            const std::uint8_t* bits = mask.bits.data() + (row - top) * mask.width - left;
            for (std::int32_t column = std::max(0, left); column < std::min(plane.width, left + mask.width);
                 ++column)
                if (bits[column]) visit(column, row);
        }
        return;
    }
    if (!plane.holds(from.cellX, from.cellY)) return;
    visit(from.cellX, from.cellY);
    const RaySet* rays = sightRays(tables, from);
    if (!rays) return;
    const RaySet::Step* step = rays->steps.data();
    for (const std::uint32_t end : rays->ends) {
        // The steepest view so far, rising `rise` over `run` cells; at first everything is in view.
        std::int32_t rise = -1, run = 0;
        const RaySet::Step* const last = rays->steps.data() + end;
        for (std::int32_t distance = 1; step != last; ++step, ++distance) {
            const std::int32_t column = from.cellX + step->dx, row = from.cellY + step->dz;
            if (!plane.holds(column, row)) continue;
            const std::uint16_t height = plane.heights[row * plane.width + column];
            const std::int32_t seen = (height & 0xFF) - from.eyeHeight;
            if (distance * rise >= seen * run) continue;
            visit(column, row);
            const std::int32_t hides = (height >> 8) - from.eyeHeight;
            if (distance * rise < hides * run) rise = hides, run = distance;
        }
    }
}

}  // namespace vh::sim
