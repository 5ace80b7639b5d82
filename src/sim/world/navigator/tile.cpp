/*
 * Keeps tiles under rising serials, each charged to one of two shelves by its key. A tile stands
 * in its shelf's idle set only while it has no user, and `evict` takes tiles from there alone.
 * `find` comes before `admit`, and each `use` needs its `release`.
 */
#include "sim/world/navigator/tile.h"

#include "sim/core/require.h"

namespace vh::sim::nav {
namespace {

// Counted and not measured, since peers must evict alike whatever their compilers make of the records.
std::uint64_t chargedBytes(const Tile& tile) {
    constexpr std::uint64_t wordsPerZone = 26, wordsPerTile = 40;
    return 4 * (tile.potentials.size() + tile.key.boundary.size() + tile.key.marks.size() +
                wordsPerZone * tile.key.zones.size() + wordsPerTile);
}

}  // namespace

TileCache::Serial TileCache::find(std::uint64_t hash, const TileKey& key) const {
    // Serials start at 1, so `noTile` sorts before all tiles of this hash. Different keys may
    // share a hash, hence the full comparison.
    for (auto it = byHash.lower_bound({hash, noTile}); it != byHash.end() && it->first == hash; ++it)
        if ((*this)[it->second].key == key) return it->second;
    return noTile;
}

TileCache::Serial TileCache::admit(std::shared_ptr<const Tile> tile, Tick now) {
    const Serial serial = ++lastSerial;
    const Entry& entry = entries[serial] = {std::move(tile), 0, now};
    Shelf& shelf = shelfOf(entry);
    shelf.bytes += chargedBytes(*entry.tile);
    shelf.idle.emplace(now, serial);
    byHash.emplace(entry.tile->hash, serial);
    // A sum can be undone tile by tile, whatever the order of eviction.
    digestSum += hashMix(entry.tile->hash, serial);
    return serial;
}

void TileCache::touch(Serial serial, Tick now) {
    use(serial, now);
    release(serial);
}

void TileCache::use(Serial serial, Tick now) {
    Entry& entry = entries.at(serial);
    // The idle set is sorted by `lastUse`, so the old pair must go before that changes.
    if (entry.users++ == 0) shelfOf(entry).idle.erase({entry.lastUse, serial});
    entry.lastUse = now;
}

void TileCache::release(Serial serial) {
    Entry& entry = entries.at(serial);
    require(entry.users > 0, "a tile is released more often than it is used");
    if (--entry.users == 0) shelfOf(entry).idle.emplace(entry.lastUse, serial);
}

void TileCache::evict() {
    evictFrom(staticTiles);
    evictFrom(dynamicTiles);
}

void TileCache::evictFrom(Shelf& shelf) {
    // With a limit of 1000 bytes, 1001 start the loop; it stops at 900 or when no idle tile is
    // left.
    if (shelf.bytes <= shelf.limit) return;
    // A tenth more than needed, so that the next admissions find room.
    while (shelf.bytes > shelf.limit / 10 * 9 && !shelf.idle.empty()) {
        const Serial serial = shelf.idle.extract(shelf.idle.begin()).value().second;
        const Tile& tile = (*this)[serial];
        shelf.bytes -= chargedBytes(tile);
        digestSum -= hashMix(tile.hash, serial);
        byHash.erase({tile.hash, serial});
        // Last, since `tile` refers into this entry.
        entries.erase(serial);
    }
}

}  // namespace vh::sim::nav
