/*
 * Builds the discs of cells and the bundles of rays that describe circular sight, using integers
 * only. The big discs, the rays and the shared default tables are made on first use and kept in
 * function statics, so later calls merely look them up. Both shapes use the same test for the
 * circle, so rays end on cells that the disc of that radius covers.
 */
#include "sim/world/sight_tables.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim {
namespace {

// A little rounder than the plain circle.
constexpr bool inDisc(int dx, int dz, int radius) { return dx * dx + dz * dz <= radius * (radius + 1); }

// Stores one entry per cell, row by row from the smallest dz, with the viewer in the middle.
// Radius 5 gives 11 x 11 entries and a limit of 30, so (5, 2) with 29 is inside and (4, 4) with 32
// is not.
RetailVisMask disc(int radius) {
    const int size = 2 * radius + 1;
    RetailVisMask mask;
    mask.width = mask.height = static_cast<std::int16_t>(size);
    mask.originX = mask.originY = static_cast<std::int16_t>(radius);
    for (int dz = -radius; dz <= radius; ++dz)
        for (int dx = -radius; dx <= radius; ++dx) mask.bits.push_back(inDisc(dx, dz, radius));
    return mask;
}

// Rays to every cell of the rim, then to the cells that these leave out, the farthest first.
RaySet rimRays(int radius) {
    const int size = 2 * radius + 1;
    std::vector<bool> crossed(static_cast<std::size_t>(size * size));
    const auto at = [&](int dx, int dz) {
        return static_cast<std::size_t>((dz + radius) * size + dx + radius);
    };

    RaySet set;
    const auto castTo = [&](int x, int z) {
        // The longer axis sets the number of steps, so it advances by exactly one cell each time
        // and the ray has no gaps.
        const int length = std::max(std::abs(x), std::abs(z));
        const auto along = [&](int end, int step) {  // halves away from the middle
            // Half the divisor is added with the sign of the value, as division truncates towards
            // zero. For a length of 2, end 1 at step 1 gives (2 + 2) / 4 = 1, and end -1 gives -1.
            const int twice = 2 * end * step;
            return (twice + (twice < 0 ? -length : length)) / (2 * length);
        };
        std::vector<RaySet::Step> ray;
        for (int step = 1; step <= length; ++step) {
            const int dx = along(x, step), dz = along(z, step);
            ray.push_back({static_cast<std::int8_t>(dx), static_cast<std::int8_t>(dz)});
            crossed[at(dx, dz)] = true;
        }
        set.add(ray);
    };

    for (int z = -radius; z <= radius; ++z)
        for (int x = -radius; x <= radius; ++x) {
            // A cell belongs to the rim if at least one of its four direct neighbours lies outside
            // the disc.
            const bool inner = inDisc(x + 1, z, radius) && inDisc(x - 1, z, radius) &&
                               inDisc(x, z + 1, radius) && inDisc(x, z - 1, radius);
            if (inDisc(x, z, radius) && !inner) castTo(x, z);
        }

    struct Cell {
        int x, z;
    };
    std::vector<Cell> missed;
    for (int z = -radius; z <= radius; ++z)
        for (int x = -radius; x <= radius; ++x)
            if ((x != 0 || z != 0) && inDisc(x, z, radius) && !crossed[at(x, z)]) missed.push_back({x, z});
    // Ties keep their row order, so the rays come out in the same order everywhere.
    std::ranges::stable_sort(missed, std::greater(), [](const Cell& c) { return c.x * c.x + c.z * c.z; });
    // Checked again, because a ray cast earlier in this loop may have crossed the cell meanwhile.
    for (const Cell& cell : missed)
        if (!crossed[at(cell.x, cell.z)]) castTo(cell.x, cell.z);
    return set;
}

}  // namespace

// Each end is a running total: rays of 3 and 2 steps give ends 3 and 5, so a ray begins where the
// one before it ends.
void RaySet::add(std::span<const Step> ray) {
    for (const Step& step : ray) {
        steps.push_back(step);
        reach = std::max({reach, std::abs(int{step.dx}), std::abs(int{step.dz})});
    }
    ends.push_back(static_cast<std::uint32_t>(steps.size()));
}

std::array<RetailVisMask, 10> retailDefaultVisMasks() {
    std::array<RetailVisMask, 10> masks;
    for (int i = 0; i < 10; ++i) masks[static_cast<std::size_t>(i)] = disc(i + 5);
    return masks;
}

std::shared_ptr<const RetailSightTables> retailDefaultSightTables() {
    static const auto tables =
        std::make_shared<const RetailSightTables>(RetailSightTables{retailDefaultVisMasks(), {}});
    return tables;
}

const RetailVisMask& retailBigDisc(int radius) {
    static const auto discs = [] {
        std::array<RetailVisMask, 14> all;
        for (int i = 0; i < 14; ++i) all[static_cast<std::size_t>(i)] = disc(i + 15);
        return all;
    }();
    // Radius 12 is raised to 15 and takes entry 0, and 40 is lowered to 28 and takes entry 13.
    return discs[static_cast<std::size_t>(std::clamp(radius, 15, 28) - 15)];
}

const RaySet& retailRimRays(int radius) {
    static const auto sets = [] {
        std::array<RaySet, 32> all;
        for (int i = 0; i < 32; ++i) all[static_cast<std::size_t>(i)] = rimRays(i + 1);
        return all;
    }();
    return sets[static_cast<std::size_t>(std::clamp(radius, 1, 32) - 1)];
}

}  // namespace vh::sim
