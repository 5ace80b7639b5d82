#pragma once

#include "client/terrain/chunk_grid.h"

#include <atomic>
#include <memory>
#include <vector>

namespace vh::terrain {

// How the main thread steers a job that it has handed away. A stale value only costs a late or wasted
// compose.
struct Ticket {
    std::atomic<bool> cancelled = false;
    std::atomic<std::uint32_t> priority = 0;  // smaller is more urgent
};

// One chunk on its way from the request to the texture. It holds a copy of all that it needs of the map.
struct ChunkJob {
    ChunkJob(const tnt::Map& map, ChunkKey chunk);

    ChunkKey key;
    std::uint64_t sequence = 0;  // the order of requests
    std::shared_ptr<Ticket> ticket = std::make_shared<Ticket>();
    int mapWidth, mapHeight;  // in texels of this mip
    int width, height;        // texels without the border; fewer at the right and bottom edges of the map
    GridRange blocks;         // with the ring of blocks that the border shows
    std::vector<std::uint16_t> tiles;
    std::unique_ptr<Texel[]> texels;  // with the border; null until it is composed
    bool hasHoles = false;            // a chunk without any is drawn without blending, which is much cheaper

    bool cancelled() const { return ticket->cancelled.load(std::memory_order_relaxed); }
    int pitch() const { return (width + 2) * int(sizeof(Texel)); }
    std::uint64_t bytes() const { return std::uint64_t(pitch()) * (height + 2); }
};

// Puts chunks together from tiles, and keeps the reduced tiles of the coarser mips. It belongs to one thread.
class ChunkComposer {
  public:
    explicit ChunkComposer(Compositor& from) : compositor(from) {}

    // A tile without graphics leaves a transparent hole. A job that is cancelled meanwhile stays without
    // texels.
    void compose(ChunkJob& job);
    void dropMips();
    // Any thread may ask.
    std::uint64_t mipBytes() const { return bytes; }

  private:
    static constexpr std::uint64_t mipBudget = 64 * mib;
    static constexpr std::uint64_t mipLowMark = 56 * mib;

    SharedTile mip(std::uint32_t tile, int level);
    void trimMips();

    Compositor& compositor;
    LastUseMap<SharedTile> mips;
    std::atomic<std::uint64_t> bytes = 0;
};

}  // namespace vh::terrain
