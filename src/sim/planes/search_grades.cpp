#include "sim/planes/search_grades.h"

#include "platform/alloc_count.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/world/world.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <vector>

namespace vh::sim {

namespace {

constexpr std::uint8_t rough = 4, plain = 6, onRoad = 7;

std::uint64_t mixed(std::size_t cell, std::uint8_t grade) {
    if (grade == 0) return 0;  // a plane of zeros has the checksum 0
    std::uint64_t v = cell * 16 + grade;
    v = (v ^ (v >> 30)) * 0xBF58476D1CE4E5B9;
    v = (v ^ (v >> 27)) * 0x94D049BB133111EB;
    return v ^ (v >> 31);
}

std::uint8_t bodyGrade(const SearchGradePlane& plane, const Unit& body) {
    if (body.type->maxVelocity <= Fixed()) return 0;
    const bool counts = body.id != plane.excludedUnit && body.motion.bodyMovedTick < plane.countedBefore;
    return counts ? 0 : onRoad;
}

// The ground of a cell and what stands on it.
std::uint8_t cellGrade(const Terrain& terrain, const NavGrid& grid, std::size_t cell) {
    if (!grid.passable(cell)) return 0;
    const int bad = grid.badTerrain(cell);
    const bool road = grid.roadCells && (*grid.roadCells)[cell] != 0;
    // A road leads over steep ground, but not through deep water.
    const int ground = bad & 2 ? rough : road ? onRoad : bad ? rough : plain;
    return static_cast<std::uint8_t>(std::min(ground, obstacleGrade(terrain, cell)));
}

// Each element becomes the least of `window` elements `stride` apart, beginning with itself. Where they run
// over the end of a row the result means nothing.
void slidingMin(std::vector<std::uint8_t>& items, std::size_t window, std::size_t stride) {
    for (std::size_t have = 1; have < window;) {
        const std::size_t step = std::min(have, window - have);
        const std::uint8_t* const ahead = items.data() + step * stride;
        std::uint8_t* const here = items.data();
        const std::size_t count = items.size() - std::min(items.size(), step * stride);
        // Eight at a time. Grades leave the top bit of a byte free, so no byte borrows from the next.
        constexpr std::uint64_t tops = 0x8080808080808080;
        std::size_t i = 0;
        for (; i + 8 <= count; i += 8) {
            std::uint64_t a, b;
            std::memcpy(&a, here + i, 8);
            std::memcpy(&b, ahead + i, 8);
            const std::uint64_t notLess = ((a | tops) - b) & tops;  // where `b` is the least
            a ^= (a ^ b) & (notLess - (notLess >> 7));
            std::memcpy(here + i, &a, 8);
        }
        for (; i < count; ++i) here[i] = std::min(here[i], ahead[i]);
        have += step;
    }
}

// Cells to the eastern and southern border of the map that a footprint leaves free. A fresh plane lets bodies
// stand up to the border; a refresh keeps them a cell away, as the units themselves do.
enum class Border : std::int32_t { Fresh = 0, Refreshed = 1 };

// Grades these places anew and returns the change of the checksum. Writes only their grades, so that threads
// can share the rows of a plane.
std::uint64_t regrade(const World& world, const NavGrid& grid, const SearchGradePlane& plane,
                      std::uint8_t* grades, const CellRect& places, Border border) {
    const std::int32_t footX = plane.type->footprintX, footZ = plane.type->footprintZ;

    // All cells under the footprints and one more around them.
    const CellRect read =
        clipped({places.x - 1, places.z - 1, places.width + footX + 1, places.height + footZ + 1}, grid.width,
                grid.height);
    const auto columns = static_cast<std::size_t>(read.width);
    // Only scratch is allocated here. It goes when its thread does, so a match must not count it.
    const platform::AllocCount::Scope apart(nullptr);
    thread_local std::vector<std::uint8_t> least, around;
    least.resize(columns * static_cast<std::size_t>(read.height));

    const SearchBodyRect bodies(world, read);
    std::uint8_t* out = least.data();
    for (std::int32_t z = read.z; z < read.z + read.height; ++z) {
        for (std::int32_t x = read.x; x < read.x + read.width; ++x, ++out) {
            *out = cellGrade(world.terrain, grid, grid.indexOf({x, z}));
            if (*out == 0) continue;
            if (const Unit* const body = bodies.at({x, z})) *out = std::min(*out, bodyGrade(plane, *body));
        }
    }
    slidingMin(least, static_cast<std::size_t>(footX), 1);
    slidingMin(least, static_cast<std::size_t>(footZ), columns);
    around = least;
    slidingMin(around, 3, 1);
    slidingMin(around, 3, columns);

    std::uint64_t change = 0;
    // Read once: a byte written to the plane might be part of these pointers, as far as the compiler knows.
    const std::uint8_t *const leastHere = least.data(), *const leastAround = around.data();
    const std::int32_t gap = static_cast<std::int32_t>(border);
    const std::int32_t lastX = grid.width - footX - gap, lastZ = grid.height - footZ - gap;
    for (std::int32_t z = places.z; z < places.z + places.height; ++z) {
        const std::size_t row = static_cast<std::size_t>(z - read.z) * columns;
        const std::size_t start = grid.indexOf({0, z});
        for (std::int32_t x = places.x; x < places.x + places.width; ++x) {
            const std::size_t at = row + static_cast<std::size_t>(x - read.x);
            std::uint8_t grade = x > lastX || z > lastZ ? 0 : leastHere[at];
            const bool atBorder = x == 0 || z == 0 || x == lastX || z == lastZ;
            if (grade > rough && (atBorder || leastAround[at - columns - 1] < plain)) grade = rough;
            const std::size_t cell = start + static_cast<std::size_t>(x);
            if (grade == grades[cell]) continue;
            change ^= mixed(cell, grades[cell]) ^ mixed(cell, grade);
            grades[cell] = grade;
        }
    }
    return change;
}

}  // namespace

int obstacleGrade(const Terrain& terrain, std::size_t cell) {
    // A world without features knows what the map closes, and buildings, from the overlay alone.
    if (terrain.mapFeatureCells.empty()) return terrain.blockOverlay[cell] ? 0 : 7;
    std::uint16_t code = terrain.mapFeatureCells[cell].code;
    if (code == cell_code::empty) return 7;
    if (code == cell_code::continued) {
        const RetailMapFeatureCell& here = terrain.mapFeatureCells[cell];
        const auto back = static_cast<std::size_t>(here.anchorDz * terrain.mapWidth + here.anchorDx);
        code = terrain.mapFeatureCells[cell - back].code;
        if (code >= cell_code::firstSpecial) return 7;
    }
    if (code >= terrain.mapFeatureTypes.size()) return 0;
    const RetailMapFeatureType& type = terrain.mapFeatureTypes[code];
    return !type.blocking ? 7 : type.clearable ? 1 : 0;
}

void buildSearchPlane(World& world, SearchGradePlane& plane) {
    const std::int32_t width = world.terrain.mapWidth, height = world.terrain.mapHeight;
    plane.countedBefore = 0;
    plane.excludedUnit = 0;
    plane.grades.assign(world.terrain.heights.size(), 0);
    std::uint8_t* const grades = plane.grades.edit();

    const NavGrid& grid = navFor(world.terrain, plane.type);  // before the workers: it may have to be made
    constexpr std::uint64_t rowsAtOnce = 64;
    const auto rows = static_cast<std::uint64_t>(height);
    std::atomic<std::uint64_t> checksum = 0;
    world.simPool().forChunks((rows + rowsAtOnce - 1) / rowsAtOnce, rowsAtOnce, rows,
                              [&](std::uint64_t first, std::uint64_t end, std::uint32_t) {
                                  const CellRect places{0, static_cast<std::int32_t>(first), width,
                                                        static_cast<std::int32_t>(end - first)};
                                  checksum ^= regrade(world, grid, plane, grades, places, Border::Fresh);
                              });
    plane.checksum = checksum;
}

void refreshSearchRect(const World& world, SearchGradePlane& plane, const CellRect& cells) {
    const std::int32_t footX = plane.type->footprintX, footZ = plane.type->footprintZ;
    const CellRect places =
        clipped({cells.x - footX, cells.z - footZ, cells.width + footX + 1, cells.height + footZ + 1},
                world.terrain.mapWidth, world.terrain.mapHeight);
    if (places.width == 0 || places.height == 0) return;
    plane.checksum ^= regrade(world, navFor(world.terrain, plane.type), plane, plane.grades.edit(), places,
                              Border::Refreshed);
}

void countStandingBody(const World& world, SearchGradePlane& plane, const Unit& body) {
    using namespace stamp_flag;
    const CellRect cells = footprintOf(body);
    const std::int32_t footX = plane.type->footprintX, footZ = plane.type->footprintZ;
    // Where a footprint would lie on the body, and where it would only touch it.
    const CellRect closed{cells.x - footX + 1, cells.z - footZ + 1, cells.width + footX - 1,
                          cells.height + footZ - 1};
    const CellRect places{closed.x - 1, closed.z - 1, closed.width + 2, closed.height + 2};
    // A refresh also shuts the border of a fresh plane, and knows who else stands on the same cells.
    const bool atBorder = places.x < 0 || places.z < 0 ||
                          places.x + places.width >= world.terrain.mapWidth - footX ||
                          places.z + places.height >= world.terrain.mapHeight - footZ;
    const bool holdsAll = (body.motion.stampFlags & (placeBits | lost)) == onPlane;
    if (atBorder || !holdsAll || body.id == plane.excludedUnit) return refreshSearchRect(world, plane, cells);

    std::uint8_t* const grades = plane.grades.edit();
    const auto lower = [&](const CellRect& area, std::uint8_t most) {
        eachCell(area, world.terrain.mapWidth, world.terrain.mapHeight, [&](std::size_t cell) {
            if (grades[cell] <= most) return;
            plane.checksum ^= mixed(cell, grades[cell]) ^ mixed(cell, most);
            grades[cell] = most;
        });
    };
    lower(closed, 0);
    lower(places, rough);
}

void refreshSearchPlanes(World& world, const CellRect& cells, std::uint32_t counting) {
    for (SearchGradePlane& plane : world.terrain.searchPlanes)
        if (plane.countedBefore >= counting) refreshSearchRect(world, plane, cells);
}

}  // namespace vh::sim
