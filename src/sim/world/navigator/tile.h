#pragma once

#include "sim/core/shared_array.h"
#include "sim/world/navigator/avoid_zone.h"
#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/portal.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <utility>
#include <vector>

// A tile holds the values of one region of one sector, computed from the portal through which a field enters
// it. It depends on nothing but its key, so fields that cross the same ground the same way share it.
namespace vh::sim::nav {

// How near standing units are to a footprint. The number is the factor on the cost of a step to its cell.
enum class Crowding : std::uint8_t { Free = 1, Beside = 3, Under = 4 };

struct TileKey {
    struct Mark {
        std::uint16_t slot = 0;
        Crowding crowding = Crowding::Free;
        bool operator==(const Mark&) const = default;
    };

    std::int32_t planeIndex = 0, planeSerial = 0;
    std::int32_t sectorVersion = 0, otherVersion = 0;
    hier::Portal portal;
    bool fromB = false;  // The field comes from the portal's B side, so the tile is on its A side.
    // The cell from which the field is taken to arrive as a straight wave. Without one the boundary holds
    // the field's own values.
    CellIndex anchor = noCell;
    std::vector<std::uint32_t>
        boundary;                  // The values of the portal's cells on the side the field comes from.
    std::vector<Mark> marks;       // The cells of the region that are not free, row by row.
    std::vector<AvoidZone> zones;  // Those of the field that touch the region.

    bool operator==(const TileKey&) const = default;
    std::int32_t sector() const { return fromB ? portal.sectorA : portal.sectorB; }
    std::uint16_t region() const { return fromB ? portal.regionA : portal.regionB; }
    // True when only the ground decides the values, so that they stay good for long.
    bool isStatic() const { return marks.empty() && zones.empty(); }
};

// It never changes once it is built, so copies of a World share it.
struct Tile {
    TileKey key;
    std::uint64_t hash = 0;
    SharedArray<std::uint32_t> potentials;  // A whole sector; unreached outside the region.
    std::uint32_t maxPotential = 0;
    std::uint64_t work = 0;  // What it took to build.
};

// The tiles that fields hold, and those that they held last. Tiles that only the ground decides have a limit
// of their own, so that the many short-lived ones with units in their key cannot push them out. Which tiles
// are here decides what work a field is charged, so it is part of the state of the match.
class TileCache {
  public:
    using Serial = std::uint64_t;
    static constexpr Serial noTile = 0;

    TileCache() = default;
    TileCache(std::uint64_t staticBytes, std::uint64_t dynamicBytes) {
        staticTiles.limit = staticBytes;
        dynamicTiles.limit = dynamicBytes;
    }

    Serial find(std::uint64_t hash, const TileKey& key) const;
    const Tile& operator[](Serial serial) const { return *entries.at(serial).tile; }

    // Takes in a tile that `find` did not find. It has no user yet.
    Serial admit(std::shared_ptr<const Tile> tile, Tick now);
    void touch(Serial serial, Tick now);
    // A tile is never evicted between a `use` and its `release`.
    void use(Serial serial, Tick now);
    void release(Serial serial);
    // When a limit is passed, drops the tiles that have been without a user longest.
    void evict();

    std::uint64_t count() const { return entries.size(); }
    std::uint64_t bytes() const { return staticTiles.bytes + dynamicTiles.bytes; }
    std::uint64_t digest() const { return digestSum; }

  private:
    struct Entry {
        std::shared_ptr<const Tile> tile;
        std::int32_t users = 0;
        Tick lastUse = 0;
    };
    struct Shelf {
        std::uint64_t limit = 0, bytes = 0;
        std::set<std::pair<Tick, Serial>> idle = {};
    };

    Shelf& shelfOf(const Entry& entry) { return entry.tile->key.isStatic() ? staticTiles : dynamicTiles; }
    void evictFrom(Shelf& shelf);

    std::map<Serial, Entry> entries;
    std::set<std::pair<std::uint64_t, Serial>> byHash;
    Shelf staticTiles{.limit = 48 << 20}, dynamicTiles{.limit = 16 << 20};
    Serial lastSerial = noTile;
    std::uint64_t digestSum = 0;
};

}  // namespace vh::sim::nav
