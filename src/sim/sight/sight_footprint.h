#pragma once

#include "sim/world/sight_state.h"

#include <cstdint>

// The sight cells that one unit covers from where it stands. Views and exploration place their footprints by
// the same rules and differ in what they do with the cells.
namespace vh::sim {

struct Terrain;
struct Unit;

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
RetailSightFootprint freshFootprint(const Unit& unit, bool trueSight, bool doubleSight);
bool sameShape(const RetailSightFootprint& a, const RetailSightFootprint& b);

struct SightPlace {
    std::int32_t column = 0, row = 0, eye = 0;
};
SightPlace sightPlace(const RetailSightFootprint& shape, const Unit& unit, std::uint8_t seaLevel);
// Rays are not cast again for a few units of height.
bool staysAt(const RetailSightFootprint& footprint, const SightPlace& place);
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
