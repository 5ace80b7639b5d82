#include "sim/commands/group_spots.h"

#include "sim/core/trig.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <map>
#include <optional>
#include <queue>
#include <utility>

namespace vh::sim {

namespace {

constexpr std::int64_t cell = 16;
// How far apart the members of one formation may stand: squared map units from their middle, by member.
constexpr std::int64_t closeTogether = 3000;

struct Rect {  // map units, the ends exclusive
    std::int64_t x0, z0, x1, z1;

    bool overlaps(const Rect& other) const {
        return x0 < other.x1 && other.x0 < x1 && z0 < other.z1 && other.z0 < z1;
    }
};

struct Footprint {
    std::int32_t x, z;
    auto operator<=>(const Footprint&) const = default;
    std::int64_t cells() const { return std::int64_t{x} * z; }
};
Footprint footprintOf(const GroupSpotMember& member) {
    return {std::max(1, member.footprintX), std::max(1, member.footprintZ)};
}

struct Map {
    std::int64_t width, height;
    bool holds(const Rect& rect) const {
        return (width <= 0 || (rect.x0 >= 0 && rect.x1 <= width)) &&
               (height <= 0 || (rect.z0 >= 0 && rect.z1 <= height));
    }
};

Fixed saturated(std::int64_t raw) { return Fixed::fromRaw(saturate32(raw)); }

// The blocks of a formation, by the square of ground that they begin on. Squares are as wide as the largest
// block, so whatever overlaps a block begins on a square that touches its own.
class Formation {
  public:
    std::vector<Rect> blocks;

    Formation(std::int64_t targetX, std::int64_t targetZ, std::int64_t reach, std::int64_t squareSide)
        : square(squareSide),
          side(2 * reach / square + 4),
          originX(targetX - reach - 2 * square),
          originZ(targetZ - reach - 2 * square),
          newest(static_cast<std::size_t>(side * side), none) {}

    bool add(const Rect& block) {
        const std::int64_t column = (block.x0 - originX) / square, row = (block.z0 - originZ) / square;
        for (std::int64_t z = row - 1; z <= row + 1; ++z)
            for (std::int64_t x = column - 1; x <= column + 1; ++x)
                for (std::int32_t i = newest[at(x, z)]; i != none; i = older[static_cast<std::size_t>(i)])
                    if (blocks[static_cast<std::size_t>(i)].overlaps(block)) return false;
        older.push_back(std::exchange(newest[at(column, row)], static_cast<std::int32_t>(blocks.size())));
        blocks.push_back(block);
        return true;
    }

  private:
    static constexpr std::int32_t none = -1;

    std::size_t at(std::int64_t x, std::int64_t z) const { return static_cast<std::size_t>(z * side + x); }

    std::int64_t square, side, originX, originZ;
    std::vector<std::int32_t> newest;  // block on each square
    std::vector<std::int32_t> older;   // the one before it on the same square, for each block
};

// The ground round the target in cells, the middle one centred on it.
class SpotGrid {
  public:
    SpotGrid(std::int64_t targetX, std::int64_t targetZ, std::int64_t halfSide, const Map& bounds)
        : half(halfSide),
          side(2 * halfSide + 1),
          originX(targetX - cell * halfSide - cell / 2),
          originZ(targetZ - cell * halfSide - cell / 2),
          map(bounds),
          taken(static_cast<std::size_t>(side * side)) {}

    void take(const Rect& rect) {
        const std::int64_t lastX = std::min(side - 1, (rect.x1 - originX - 1) >> 4);
        const std::int64_t lastZ = std::min(side - 1, (rect.z1 - originZ - 1) >> 4);
        for (std::int64_t z = std::max<std::int64_t>(0, (rect.z0 - originZ) >> 4); z <= lastZ; ++z)
            for (std::int64_t x = std::max<std::int64_t>(0, (rect.x0 - originX) >> 4); x <= lastX; ++x)
                taken[static_cast<std::size_t>(z * side + x)] = true;
    }

    // The free block nearest to the target; of several the northernmost, then the westernmost. Ground that
    // was taken stays taken, so each block is looked at once for each size, however many ask.
    std::optional<Rect> takeNearest(Footprint size) {
        Search& search = searches[size];
        for (;;) {
            const std::int64_t unseen = cell * search.ring - cell / 2;  // no ring from here on lies nearer
            if (search.ring <= half &&
                (search.open.empty() || search.open.top().distanceSq >= unseen * unseen)) {
                openRing(search, size);
                continue;
            }
            if (search.open.empty()) return std::nullopt;
            const Choice nearest = search.open.top();
            search.open.pop();
            if (!isFree(nearest.x, nearest.z, size)) continue;
            const Rect block = blockAt(nearest.x, nearest.z, size);
            take(block);
            return block;
        }
    }

  private:
    struct Choice {
        std::int64_t distanceSq, z, x;  // of its centre in map units, then cells from the middle
        auto operator<=>(const Choice&) const = default;
    };
    struct Search {
        std::priority_queue<Choice, std::vector<Choice>, std::greater<>> open;
        std::int64_t ring = 0;  // the next square of blocks round the middle
    };

    void openRing(Search& search, Footprint size) {
        const std::int64_t ring = search.ring++;
        for (std::int64_t z = -ring; z <= ring; ++z)
            for (std::int64_t x = -ring; x <= ring; x += std::abs(z) == ring ? 1 : 2 * ring) {
                if (!fits(x, z, size)) continue;
                const std::int64_t apartX = cell * x - (size.x % 2 ? 0 : cell / 2);
                const std::int64_t apartZ = cell * z - (size.z % 2 ? 0 : cell / 2);
                search.open.push({apartX * apartX + apartZ * apartZ, z, x});
            }
    }

    Rect blockAt(std::int64_t x, std::int64_t z, Footprint size) const {
        const std::int64_t west = originX + cell * (half - size.x / 2 + x);
        const std::int64_t north = originZ + cell * (half - size.z / 2 + z);
        return {west, north, west + cell * size.x, north + cell * size.z};
    }

    bool fits(std::int64_t x, std::int64_t z, Footprint size) const {
        const std::int64_t firstX = half - size.x / 2 + x, firstZ = half - size.z / 2 + z;
        return firstX >= 0 && firstZ >= 0 && firstX + size.x <= side && firstZ + size.z <= side &&
               map.holds(blockAt(x, z, size));
    }

    bool isFree(std::int64_t x, std::int64_t z, Footprint size) const {
        const std::int64_t firstX = half - size.x / 2 + x, firstZ = half - size.z / 2 + z;
        for (std::int64_t row = firstZ; row < firstZ + size.z; ++row)
            for (std::int64_t column = firstX; column < firstX + size.x; ++column)
                if (taken[static_cast<std::size_t>(row * side + column)]) return false;
        return true;
    }

    std::int64_t half, side, originX, originZ;
    Map map;
    std::vector<bool> taken;
    std::map<Footprint, Search> searches;
};

}  // namespace

std::vector<GroupSpot> groupSpots(const std::vector<GroupSpotMember>& members, Fixed targetX, Fixed targetZ,
                                  std::int32_t mapWidth, std::int32_t mapHeight) {
    std::vector<GroupSpot> spots(members.size(), {targetX, targetZ});
    if (members.empty()) return spots;
    const auto count = static_cast<std::int64_t>(members.size());
    const std::int64_t middleX = targetX.floorInt(), middleZ = targetZ.floorInt();
    const Map map{mapWidth, mapHeight};

    std::int64_t centreX = 0, centreZ = 0, spreadCells = 0, groupedCells = 0;
    std::int32_t largest = 1;
    for (const GroupSpotMember& member : members) {
        centreX += member.x.floorInt();
        centreZ += member.z.floorInt();
        if (!member.spread && !member.rirozoGround) continue;
        (member.spread ? spreadCells : groupedCells) += footprintOf(member).cells();
        largest = std::max({largest, member.footprintX, member.footprintZ});
    }
    centreX /= count;
    centreZ /= count;

    // Room for those whom the navigator places: three times the ground that they cover.
    std::optional<Rect> reserved;
    if (groupedCells > 0) {
        const auto cells = static_cast<std::uint64_t>(3 * groupedCells);
        const auto whole = static_cast<std::int64_t>(isqrt64(cells - 1)) + 1;
        const std::int64_t reach = whole * cell / 2;
        reserved = {middleX - reach, middleZ - reach, middleX + reach, middleZ + reach};
    }

    const auto root = [](std::int64_t n) {
        return static_cast<std::int64_t>(isqrt64(static_cast<std::uint64_t>(n)));
    };
    const std::int64_t formationReach = root(closeTogether * count);
    Formation formation(middleX, middleZ, formationReach, cell * largest);
    std::vector<std::size_t> stragglers;
    for (std::size_t i = 0; i < members.size(); ++i) {
        const GroupSpotMember& member = members[i];
        if (!member.spread) continue;
        const std::int64_t dx = member.x.raw() - centreX * 65536, dz = member.z.raw() - centreZ * 65536;
        const Fixed x = saturated(targetX.raw() + dx), z = saturated(targetZ.raw() + dz);
        const Footprint size = footprintOf(member);
        const Rect rect{x.floorInt() - cell / 2 * size.x, z.floorInt() - cell / 2 * size.z,
                        x.floorInt() + cell / 2 * size.x, z.floorInt() + cell / 2 * size.z};
        const bool together = ((dx * dx) >> 32) + ((dz * dz) >> 32) <= closeTogether * count;
        const bool keepsPlace =
            together && map.holds(rect) && !(reserved && reserved->overlaps(rect)) && formation.add(rect);
        if (keepsPlace) spots[i] = {x, z};
        else stragglers.push_back(i);
    }
    if (stragglers.empty()) return spots;

    // The nearest choose first, so that fewer ways cross.
    std::ranges::stable_sort(stragglers, {}, [&](std::size_t i) {
        const std::int64_t dx = members[i].x.floorInt() - middleX, dz = members[i].z.floorInt() - middleZ;
        return dx * dx + dz * dz;
    });
    constexpr std::int64_t mostCells = 1024;
    const std::int64_t room =
        root(4 * (spreadCells + 3 * groupedCells)) + (formationReach >> 4) + 2 * std::int64_t{largest};
    SpotGrid grid(middleX, middleZ, std::min(room + 4, mostCells), map);
    if (reserved) grid.take(*reserved);
    for (const Rect& block : formation.blocks) grid.take(block);
    for (const std::size_t i : stragglers)
        if (const auto block = grid.takeNearest(footprintOf(members[i])))
            spots[i] = {saturated((block->x0 + block->x1) / 2 * 65536),
                        saturated((block->z0 + block->z1) / 2 * 65536)};
    return spots;
}

}  // namespace vh::sim
