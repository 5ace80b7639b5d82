#pragma once

#include "base/bytes.h"
#include "client/terrain/last_use_map.h"

#include <array>
#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

namespace vh::hpi {
class Vfs;
}
namespace vh::tnt {
struct Map;
}

namespace vh::terrain {

// A map is a grid of blocks of this many map pixels a side. Each block shows one of the map's tiles.
constexpr int blockSide = 32;
constexpr std::uint64_t mib = 1 << 20;

// The bytes red, green, blue and alpha, in this order in memory.
using Texel = std::uint32_t;

// The picture of one tile. At full size it is called a section; a reduced one is called a mip.
struct TileImage {
    int side = 0;
    std::vector<Texel> texels;

    std::uint64_t bytes() const { return texels.size() * sizeof(Texel); }
};
using SharedTile = std::shared_ptr<const TileImage>;

// Turns the palette indexes of a map's tiles into colours and keeps the results within a budget of memory.
// Any thread may call it. Different tiles are composed in parallel, and no tile is composed twice at a time.
class Compositor {
  public:
    explicit Compositor(const hpi::Vfs& data) : vfs(data) {}

    // Returns true when the cached sections are still good, because tiles were at most appended.
    bool setMapTiles(const tnt::Map& map);
    // Above `total` bytes, sections unused for `minAgeMs` are evicted until `low` is reached.
    void setBudget(std::uint64_t total, std::uint64_t low, std::uint64_t minAgeMs);
    void setClockMs(std::uint64_t nowMs);
    void trim();
    void clear();
    // Makes the next map a new one, with the palette read anew, even if it lies where the last one lay.
    void forgetSource();

    bool hasGraphics(std::uint32_t tile) const;
    // True when `bytes` more would not bring an eviction near.
    bool admitsPrefetch(std::uint64_t bytes) const;
    // Never composes: the result is empty when the section is not in the cache.
    SharedTile cachedSection(std::uint32_t tile);
    // Composes on demand. Throws for a tile without graphics.
    SharedTile sectionImage(std::uint32_t tile);

    std::uint64_t cachedBytes() const;

  private:
    struct Source {
        Bytes tiles;
        std::uint32_t tileCount = 0;
        std::array<Texel, 256> palette{};
    };
    struct Entry {
        SharedTile image;
        std::uint64_t lastUseMs = 0;
    };
    // Evicted images are handed out, so that their memory is freed after the mutex is unlocked.
    using Evicted = std::vector<SharedTile>;

    static SharedTile compose(const Source& from, std::uint32_t tile);
    SharedTile useLocked(std::uint32_t tile);
    void trimLocked(Evicted& evicted);
    void land(std::uint32_t tile, const SharedTile& image);

    const hpi::Vfs& vfs;
    mutable std::mutex mutex;
    std::condition_variable landed;
    std::shared_ptr<const Source> source;
    const void* sourceIdentity = nullptr;  // only compared: it tells the same map object from another
    LastUseMap<Entry> cache;
    std::vector<std::uint32_t> inFlight;
    std::uint64_t bytes = 0;
    std::uint64_t budget = UINT64_MAX;
    std::uint64_t lowMark = UINT64_MAX;
    std::uint64_t minAge = 0;
    std::optional<std::uint64_t> clockMs;
};

}  // namespace vh::terrain
