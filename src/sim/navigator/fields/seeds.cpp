/*
 * Derives from a group's seeds where its units can stand at the goal, whether a cell can get
 * there, and which box and avoid zones a new field gets. The list of entries and the reach test
 * share one walk over the seeds, so they agree on what counts as an entry. The window of a field
 * is built from seeds and members, widened for detours and crowds, and clipped to the components
 * of the seeds. Group and plane are only read.
 */
#include "sim/navigator/fields/seeds.h"

#include "sim/core/trig.h"
#include "sim/navigator/grid/steps.h"

#include <algorithm>

namespace vh::sim::nav {
namespace {

// Calls visit(cell) for the cells that seedEntries lists, some of them more than once.
template <class Visit>
void eachEntry(const Group& group, const Plane& plane, Visit&& visit) {
    for (const CellIndex seed : group.seeds) {
        if (plane.fitsAt(seed)) {
            visit(seed);
            continue;
        }
        // Nobody can stand on this seed, so the neighbours to which a step from it is open take
        // its place.
        const Cell from = plane.cellOf(seed);
        for (const Cell by : neighbourSteps)
            if (step(plane, from, by)) visit(seed + plane.indexOf(by));
    }
}

}  // namespace

Box seedBox(const Group& group, const Plane& plane) {
    Box box;
    for (const CellIndex seed : group.seeds) box.include(plane.cellOf(seed));
    return box;
}

std::vector<CellIndex> seedEntries(const Group& group, const Plane& plane) {
    std::vector<CellIndex> entries;
    eachEntry(group, plane, [&](CellIndex cell) { entries.push_back(cell); });
    // Sorting has to come first, because unique removes only adjacent duplicates: 7, 3, 7 becomes
    // 3, 7.
    std::ranges::sort(entries);
    entries.erase(std::unique(entries.begin(), entries.end()), entries.end());
    return entries;
}

SeedReach seedReach(const Group& group, const Plane& plane, CellIndex cell) {
    const std::int32_t label = plane.labelAt(cell);
    if (label == noLabel) return SeedReach::Unknown;
    // Members that wait for a field ask in every step, and the box or the first seed nearly always tells.
    const Box& box = group.seedRect;
    // These shortcuts can only confirm. Another label here proves nothing, since a different entry
    // may still lie in the cell's component.
    if (box.cellCount() == 1 && plane.labelAt(Cell{box.minX, box.minZ}) == label) return SeedReach::Reachable;
    if (!group.seeds.empty() && plane.labelAt(group.seeds.front()) == label) return SeedReach::Reachable;
    SeedReach reach = SeedReach::Unknown;
    eachEntry(group, plane, [&](CellIndex entry) {
        // The walk cannot be stopped, so this test keeps a later entry from turning Reachable back
        // into CutOff. Without entries the answer stays Unknown.
        if (reach != SeedReach::Reachable)
            reach = plane.labelAt(entry) == label ? SeedReach::Reachable : SeedReach::CutOff;
    });
    return reach;
}

Box fullWindow(const Group& group, const Plane& plane) {
    Box box;
    for (const CellIndex seed : group.seeds) {
        const std::int32_t label = plane.labelAt(seed);
        // A seed without a label belongs to no component, and its neighbours may lie in several,
        // so the whole plane is taken.
        if (label == noLabel) return plane.bounds();
        box.include(plane.component(label).box);
    }
    return box.empty() ? plane.bounds() : box;
}

Box fieldWindow(const Group& group, const Plane& plane) {
    const Box full = fullWindow(group, plane);
    if (group.wideWindow || group.memberBox.empty()) return full;
    Box both = group.seedRect;
    both.include(group.memberBox);
    // A box of 101 by 41 cells has an extent of 100 and grows by 50 on each side; one of 21 by 21
    // grows by detourCells, 32. A crowd adds another 32.
    const std::int32_t extent = std::max(both.width(), both.height()) - 1;
    return both.grown(std::max(detourCells, extent / 2) + crowdRoom(group)).within(full);
}

std::int32_t crowdRoom(const Group& group) {
    const auto isCrowd = [](const auto& target) { return target.second >= crowdSize; };
    return std::ranges::any_of(group.targetCounts, isCrowd) ? detourCells : 0;
}

std::int32_t crowdRadius(const Plane& plane, std::int32_t units) {
    // A crowd takes a quarter more ground than its bodies.
    const auto abreast = static_cast<std::int32_t>(isqrt64(at((5 * units + 3) / 4)));
    return (abreast + 2) * std::max(plane.footprintX, plane.footprintZ);
}

std::vector<AvoidZone> fieldAvoid(const Group& group, const Plane& plane) {
    std::vector<AvoidZone> zones = group.avoidZones;
    const Ring& ring = group.ring;
    if (!ring.exists()) return zones;
    // The firing band is a footprint and a half deep, unless it was widened.
    const std::int64_t bandDepth = std::max(plane.footprintX, plane.footprintZ) * 24;
    const std::int64_t radius = (ring.innerOverride != 0 ? ring.innerOverride : ring.reach - bandDepth) - 1;
    if (radius > 0)
        zones.push_back({.ax = ring.centreX,
                         .az = ring.centreZ,
                         .bx = ring.centreX,
                         .bz = ring.centreZ,
                         .radius = radius});
    return zones;
}

}  // namespace vh::sim::nav
