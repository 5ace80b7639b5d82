#include "sim/navigator/ground/proximity.h"

#include "sim/navigator/ground/soft.h"
#include "sim/planes/features.h"

#include <algorithm>
#include <array>
#include <limits>
#include <tuple>
#include <utility>
#include <vector>

namespace vh::sim::nav {

namespace {

// Calls visit(cell) for the cells of a box that lie this many steps from the centre.
template <class Visit>
void eachOnRing(Cell centre, std::int32_t ring, const Box& box, Visit&& visit) {
    const Box square = Box{centre.x, centre.z, centre.x, centre.z}.grown(ring);
    const std::int32_t west = std::max(square.minX, box.minX), east = std::min(square.maxX, box.maxX);
    for (std::int32_t z = std::max(square.minZ, box.minZ); z <= std::min(square.maxZ, box.maxZ); ++z) {
        if (z == square.minZ || z == square.maxZ) {
            for (std::int32_t x = west; x <= east; ++x) visit(Cell{x, z});
        } else {
            for (const std::int32_t x : {square.minX, square.maxX})
                if (x >= box.minX && x <= box.maxX) visit(Cell{x, z});
        }
    }
}

std::int32_t firstRingIn(const Box& box, Cell from) {
    return std::max({0, box.minX - from.x, from.x - box.maxX, box.minZ - from.z, from.z - box.maxZ});
}

std::int32_t lastRingIn(const Box& box, Cell from) {
    return std::max({from.x - box.minX, box.maxX - from.x, from.z - box.minZ, box.maxZ - from.z});
}

// The nearest of the cells that were offered; of equally near ones, that with the lowest index.
struct Nearest {
    std::int64_t distanceSq = std::numeric_limits<std::int64_t>::max();
    CellIndex cell = noCell;

    void offer(const Plane& plane, Cell from, Cell candidate) {
        const std::int64_t dx = candidate.x - from.x, dz = candidate.z - from.z;
        const std::pair offered{dx * dx + dz * dz, plane.indexOf(candidate)};
        if (offered < std::pair{distanceSq, cell}) std::tie(distanceSq, cell) = offered;
    }
};

// Returns the entry for a cell in a cache that holds only what is true of this state of the ground. It may
// hold another cell's answer.
template <class Value>
auto& entryOf(CellCache<Value>& cache, Cell cell, const std::array<std::uint64_t, 2>& state) {
    if (cache.stamp == 0 || cache.trueOf != state) [[unlikely]] {
        cache.trueOf = state;
        if (++cache.stamp <= 1) {
            cache.entries.assign(at(cache.side * cache.side), {});
            cache.stamp = 1;
        }
    }
    return cache.entries[at(cell.z % cache.side * cache.side + cell.x % cache.side)];
}

bool isClosed(const Plane& plane, Cell cell) {
    return plane.contains(cell) && plane.open[at(plane.indexOf(cell))] == 0;
}

// A thicket is a small patch of trees, plants and rocks. Closed cells belong to one patch when the footprint
// cannot pass between them. `patch` comes with one cell and is left with as many as it took to decide.
bool growThicket(const Terrain& terrain, const Plane& plane, std::vector<Cell>& patch) {
    constexpr std::int32_t widest = 7;
    Box box;
    box.include(patch.front());
    for (std::size_t i = 0; i < patch.size(); ++i) {
        const Cell from = patch[i];
        const RetailMapFeatureType* const feature = features::typeAt(terrain, from);
        if (!feature || !feature->blocking || !feature->natural) return false;
        for (Cell cell{0, from.z - plane.footprintZ}; cell.z <= from.z + plane.footprintZ; ++cell.z)
            for (cell.x = from.x - plane.footprintX; cell.x <= from.x + plane.footprintX; ++cell.x) {
                if (!isClosed(plane, cell) || std::ranges::find(patch, cell) != patch.end()) continue;
                box.include(cell);
                if (box.width() > widest || box.height() > widest) return false;
                patch.push_back(cell);
            }
    }
    return true;
}

bool isInThicket(const World& world, const Plane& plane, Cell closed) {
    // Features are read as they are now, not as the plane saw them. So any change of one empties the cache,
    // or a copy of the World, which starts without it, would answer differently for the rest of that tick.
    const std::array state{plane.builtVersion + world.navigator->ground.staticSyncs,
                           world.terrain.blockingRevision};
    CellCache<bool>& cache = plane.thicketCache;
    if (const auto& known = entryOf(cache, closed, state);
        known.stamp == cache.stamp && known.cell == plane.indexOf(closed))
        return known.value;

    std::vector<Cell> patch{closed};
    const bool thicket = growThicket(world.terrain, plane, patch);
    for (const Cell cell : patch) entryOf(cache, cell, state) = {plane.indexOf(cell), cache.stamp, thicket};
    return thicket;
}

}  // namespace

CellIndex nearestLegal(const Plane& plane, Cell from, std::int32_t label, std::uint64_t& work) {
    constexpr std::int32_t anyLabelRings = 24;
    if (plane.fitsAt(from)) return plane.indexOf(from);

    const Box home = plane.component(label).box;
    const std::int32_t last = home.empty() ? anyLabelRings : std::max(anyLabelRings, lastRingIn(home, from));
    Nearest nearest;
    for (std::int32_t ring = std::max(1, firstRingIn(plane.bounds(), from)); ring <= last; ++ring) {
        const bool takesAny = ring <= anyLabelRings;
        eachOnRing(from, ring, takesAny ? plane.bounds() : home, [&](Cell cell) {
            if (takesAny ? plane.fitsAt(cell) : plane.labelAt(cell) == label)
                nearest.offer(plane, from, cell);
        });
        work += 8 * at(ring);
        if (nearest.cell != noCell) break;
    }
    return nearest.cell;
}

CellIndex nearestReachable(const Plane& plane, Cell from, std::int32_t label, std::uint64_t& work) {
    const Box home = plane.component(label).box;
    if (home.empty()) return noCell;
    Nearest nearest;
    // The corner of one ring is farther away than the side of the next few.
    for (std::int32_t ring = firstRingIn(home, from);
         ring <= lastRingIn(home, from) && std::int64_t{ring} * ring <= nearest.distanceSq; ++ring)
        eachOnRing(from, ring, home, [&](Cell cell) {
            ++work;
            if (plane.labelAt(cell) == label) nearest.offer(plane, from, cell);
        });
    return nearest.cell;
}

bool wallOrigin(const World& world, const Plane& plane, Cell cell) {
    if (plane.fitsAt(cell)) return false;
    if (!plane.contains(cell) || !plane.contains({cell.x + plane.footprintX, cell.z + plane.footprintZ}))
        return true;
    for (std::int32_t z = cell.z; z < cell.z + plane.footprintZ; ++z)
        for (std::int32_t x = cell.x; x < cell.x + plane.footprintX; ++x)
            if (isClosed(plane, {x, z}) && !isInThicket(world, plane, {x, z})) return true;
    return false;
}

NearObstacle nearObstacle(const Plane& plane, const SoftView& soft, Cell cell) {
    const Box everywhere = Box{cell.x, cell.z, cell.x, cell.z}.grown(NearObstacle::farthest);
    NearObstacle found;
    for (std::int32_t ring = 1; ring < found.ring; ++ring)
        eachOnRing(cell, ring, everywhere, [&](Cell other) {
            if (plane.fitsAt(other) && !soft.blocks(other)) return;
            found = {ring, found.awayX + cell.x - other.x, found.awayZ + cell.z - other.z};
        });
    return found;
}

}  // namespace vh::sim::nav
