#pragma once

#include "client/terrain/sections.h"
#include "client/terrain/terrain_chunks.h"
#include "client/terrain/tile_batch.h"
#include "data/maps/tnt.h"

#include <string>

namespace vh::terrain {

// The terrain of one map at any zoom. It never waits for its two threads, but draws the best that it has,
// from the bottom up: a small picture of the whole map, chunks, and single blocks where chunks are still
// missing. Main thread only. The data set must outlive it.
class MapView {
  public:
    MapView(Gpu& gpu, const WallClock& clock, const hpi::Vfs& data, tnt::Map map);

    const tnt::Map& map() const { return terrain; }
    // Any thread may use it, as long as the map is not replaced.
    Compositor& compositor() { return tiles; }

    // Draws into the renderer's viewport. `backdrop` is stretched over the whole map and may be null.
    void draw(const MapWindow& window, SDL_Texture* backdrop = nullptr);
    void setBilinear(bool on) { filter = on ? SDL_ScaleModeLinear : SDL_ScaleModeNearest; }
    // Makes the next draw complete and sharp, however long it takes.
    void finishChunks() { finishRequested = true; }
    // True when the last draw needed nothing but chunks of the right mip.
    bool settled() const { return chunksSufficed; }

    // Drops all work that is queued and waits for the rest. Afterwards no thread reads the map.
    void quiesce();
    void replace(tnt::Map map);
    // Lets `change` edit the tiles in these blocks, and add or alter graphics.
    void editTiles(const GridRange& blocks, const auto& change) {
        change(terrain);
        tilesEdited(blocks);
    }

    void invalidateRenderTargets() { chunks.clear(); }
    // Frees video memory until the cap admits `bytes` more. Returns how much it freed.
    std::uint64_t shedGpu(std::uint64_t bytes);

    std::uint64_t sectionBytes() const { return sections.bytes(); }
    std::uint64_t chunkRequests() const { return chunks.requests(); }
    ChunkTuning& tuning() { return chunks.tuning(); }

  private:
    void drawBackdrop(const MapWindow& window, SDL_Texture* backdrop);
    void drawBlocks(const MapWindow& window, Sections::Missing missing);
    void tilesEdited(const GridRange& blocks);
    void prefetchSections(const GridRange& blocks);
    GridRange allBlocks() const { return {0, 0, terrain.tilesWide - 1, terrain.tilesHigh - 1}; }

    Gpu& gpu;
    const WallClock& clock;
    tnt::Map terrain;
    Compositor tiles;
    UploadBudget budget;
    Sections sections;
    TerrainChunks chunks;
    TileBatch batch;
    SDL_ScaleMode filter = SDL_ScaleModeNearest;
    bool finishRequested = false;
    bool chunksSufficed = false;
};

}  // namespace vh::terrain
