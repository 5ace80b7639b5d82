/*
 * Turns tiles of palette indexes into colour images and keeps them in a cache that knows the order
 * of last use. sectionImage looks in the cache, notes the tile as in flight, composes it with the
 * mutex unlocked, and lands the result, which may push out older images. The source is an
 * immutable snapshot behind a shared pointer, so a composition under way keeps its tiles and
 * palette when setMapTiles replaces the map. One mutex guards all the state that changes, and the
 * methods ending in Locked expect it to be held.
 */
#include "client/terrain/compositor.h"

#include "data/art/palette.h"
#include "data/maps/minimap.h"
#include "data/maps/tnt.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <stdexcept>
#include <string>

namespace vh::terrain {
namespace {

std::array<Texel, 256> readPalette(const hpi::Vfs& data) {
    return std::bit_cast<std::array<Texel, 256>>(loadGamePalette(data).colors);
}

}  // namespace

bool Compositor::setMapTiles(const tnt::Map& map) {
    std::shared_ptr<const Source> old;
    {
        const std::lock_guard lock(mutex);
        if (sourceIdentity == &map.tileGfx) old = source;
    }
    const bool kept = old && map.tileGfx.size() >= old->tiles.size() &&
                      std::equal(old->tiles.begin(), old->tiles.end(), map.tileGfx.begin());
    // Only whole tiles count: with 10 declared and bytes for seven and a half, this gives 7. A
    // negative tileCount becomes 0.
    const auto count = static_cast<std::uint32_t>(
        std::min<std::size_t>(std::max(map.tileCount, 0), map.tileGfx.size() / tnt::tilePixels));
    if (kept && count == old->tileCount) return true;

    // Built before anything is changed, so an exception from reading the palette leaves the old
    // source and the cache as they were.
    auto fresh =
        std::make_shared<const Source>(Source{map.tileGfx, count, kept ? old->palette : readPalette(vfs)});
    if (!kept) clear();
    const std::lock_guard lock(mutex);
    source = std::move(fresh);
    sourceIdentity = &map.tileGfx;
    return kept;
}

void Compositor::setBudget(std::uint64_t total, std::uint64_t low, std::uint64_t minAgeMs) {
    // Declared before the lock, because locals are destroyed in reverse order and the images must
    // outlive the locked part.
    Evicted evicted;
    const std::lock_guard lock(mutex);
    budget = total;
    lowMark = std::min(low, total);
    minAge = minAgeMs;
    trimLocked(evicted);
}

void Compositor::setClockMs(std::uint64_t nowMs) {
    const std::lock_guard lock(mutex);
    // After a step back, an entry used at 80 with the clock at 50 would get an age that wraps
    // around to a huge number, and be evicted as ancient.
    if (clockMs && nowMs < *clockMs)
        for (auto& [tile, entry] : cache) entry.lastUseMs = nowMs;
    clockMs = nowMs;
}

void Compositor::trim() {
    Evicted evicted;
    const std::lock_guard lock(mutex);
    trimLocked(evicted);
}

void Compositor::clear() {
    LastUseMap<Entry> dropped;
    const std::lock_guard lock(mutex);
    std::swap(dropped, cache);
    bytes = 0;
}

void Compositor::forgetSource() {
    const std::lock_guard lock(mutex);
    sourceIdentity = nullptr;
}

bool Compositor::hasGraphics(std::uint32_t tile) const {
    const std::lock_guard lock(mutex);
    return source && tile < source->tileCount;
}

bool Compositor::admitsPrefetch(std::uint64_t more) const {
    const std::lock_guard lock(mutex);
    return bytes + more <= lowMark;
}

std::uint64_t Compositor::cachedBytes() const {
    const std::lock_guard lock(mutex);
    return bytes;
}

SharedTile Compositor::cachedSection(std::uint32_t tile) {
    const std::lock_guard lock(mutex);
    return useLocked(tile);
}

SharedTile Compositor::sectionImage(std::uint32_t tile) {
    std::unique_lock lock(mutex);
    // The thread that had the tile in flight may have failed, so the cache can still be empty
    // after the wait. This thread then composes the tile itself.
    landed.wait(lock, [&] { return std::ranges::find(inFlight, tile) == inFlight.end(); });
    if (SharedTile cached = useLocked(tile)) return cached;
    if (!source || tile >= source->tileCount)
        throw std::runtime_error("terrain tile not found: " + std::to_string(tile));
    const std::shared_ptr<const Source> from = source;
    inFlight.push_back(tile);
    lock.unlock();

    SharedTile image;
    try {
        image = compose(*from, tile);
    } catch (...) {
        // Without this the tile would stay in flight, and threads waiting for it would never wake.
        land(tile, nullptr);
        throw;
    }
    land(tile, image);
    return image;
}

SharedTile Compositor::compose(const Source& from, std::uint32_t tile) {
    TileImage image{blockSide, std::vector<Texel>(tnt::tilePixels)};
    const std::uint8_t* indexes = &from.tiles[std::size_t{tile} * tnt::tilePixels];
    for (Texel& texel : image.texels) texel = from.palette[*indexes++];
    return std::make_shared<const TileImage>(std::move(image));
}

SharedTile Compositor::useLocked(std::uint32_t tile) {
    Entry* const entry = cache.use(tile);
    if (!entry) return nullptr;
    entry->lastUseMs = clockMs.value_or(0);
    return entry->image;
}

// Young sections and those that somebody still holds stay, so the cache may remain above its budget.
void Compositor::trimLocked(Evicted& evicted) {
    if (bytes <= budget) return;
    // With a budget of 100, a low mark of 80 and images of 10, nothing happens up to 100, but at
    // 110 three images go.
    for (auto oldest = cache.begin(); oldest != cache.end() && bytes > lowMark;) {
        Entry& entry = oldest->second;
        // The entries that follow were used no earlier, so the first young one ends the search.
        // Without a clock, age does not protect.
        if (clockMs && *clockMs - entry.lastUseMs < minAge) return;
        if (entry.image.use_count() > 1) {
            ++oldest;
            continue;
        }
        bytes -= entry.image->bytes();
        evicted.push_back(std::move(entry.image));
        oldest = cache.erase(oldest);
    }
}

// Ends the flight of a tile, with its image or without.
void Compositor::land(std::uint32_t tile, const SharedTile& image) {
    Evicted evicted;
    const std::lock_guard lock(mutex);
    std::erase(inFlight, tile);
    landed.notify_all();
    if (!image) return;
    cache.add(tile, {image, clockMs.value_or(0)});
    bytes += image->bytes();
    // The caller still holds the new image, so its use count is above one and this trim cannot
    // evict it.
    trimLocked(evicted);
}

}  // namespace vh::terrain
