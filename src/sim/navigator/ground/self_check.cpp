#include "sim/navigator/ground/self_check.h"

#include "sim/navigator/grid/sectors.h"
#include "sim/navigator/ground/plane_build.h"
#include "sim/navigator/ground/planes.h"
#include "sim/navigator/ground/statics.h"

#include <algorithm>
#include <map>

namespace vh::sim::nav {

namespace {

Plane& currentPlane(World& world, const Unit& unit) {
    syncStatic(world);
    return plane(world, planeFor(world, *unit.type));
}

// The two may number their components differently.
bool sameComponents(const Plane& kept, const Plane& fresh) {
    std::map<std::int32_t, std::int32_t> freshOfKept{{noLabel, noLabel}};
    for (std::size_t cell = 0; cell < fresh.labels.size(); ++cell)
        if (freshOfKept.try_emplace(kept.labels[cell], fresh.labels[cell]).first->second !=
            fresh.labels[cell])
            return false;
    for (const auto& [keptLabel, freshLabel] : freshOfKept)
        if (kept.component(keptLabel) != fresh.component(freshLabel)) return false;
    const auto live =
        std::ranges::count_if(kept.components, [](const Component& c) { return c != Component(); });
    return live == fresh.labelCount && kept.labelCount == fresh.labelCount &&
           freshOfKept.size() == at(fresh.labelCount) + 1;
}

// Holds whatever claims to be up to date against what is built now.
bool sameSectors(const Plane& kept, Plane& fresh) {
    std::uint64_t work = 0;
    for (std::int32_t index = 0; at(index) < kept.hierarchy.sectors.size(); ++index) {
        const hier::Sector& sector = kept.hierarchy[index];
        if (sector.dirty) continue;
        const hier::Sector& truth = hier::built(fresh, index, work);
        if (!std::ranges::equal(sector.labels, truth.labels) || sector.regions != truth.regions) return false;
        for (const std::uint8_t axis : {hier::eastSide, hier::southSide}) {
            const hier::Side& side = sector.sides[axis];
            if (!side.stale && !std::ranges::equal(side.portals, hier::side(fresh, index, axis, work)))
                return false;
        }
    }
    return true;
}

}  // namespace

bool staticLegal(World& world, const Unit& unit, Cell cell) { return currentPlane(world, unit).fitsAt(cell); }

bool planeMatchesRebuild(World& world, const Unit& unit) {
    const Plane& kept = currentPlane(world, unit);
    Plane fresh;
    static_cast<PlaneKey&>(fresh) = kept;
    buildPlane(world, fresh);
    return std::ranges::equal(kept.open, fresh.open) && std::ranges::equal(kept.fits, fresh.fits) &&
           kept.fitRows == fresh.fitRows && kept.fitColumns == fresh.fitColumns &&
           sameComponents(kept, fresh) && sameSectors(kept, fresh);
}

}  // namespace vh::sim::nav
