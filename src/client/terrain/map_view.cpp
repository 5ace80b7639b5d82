/*
 * Draws the terrain in layers: the backdrop, then chunks, then single sections where the chunks
 * did not suffice. `draw` first opens the frame for the upload budget, the sections and the
 * chunks, because the later steps spend from that budget and stamp what they use. Worker threads
 * read the map and the compositor, so `replace` stops them before it swaps the map and then queues
 * the new tiles.
 */
#include "client/terrain/map_view.h"

#include "data/archives/vfs.h"
#include "platform/wall_clock.h"

#include <cmath>

namespace vh::terrain {

// Members are built in the order of the class: `tiles` and `budget` come before the sections and
// chunks that refer to them, and the sections start a thread that uses `tiles` at once.
MapView::MapView(Gpu& owner, const WallClock& wallClock, const hpi::Vfs& data, tnt::Map map)
    : gpu(owner),
      clock(wallClock),
      tiles(data),
      sections(gpu, clock, tiles, budget),
      chunks(gpu, clock, tiles, budget) {
    tiles.setBudget(128 * mib, 112 * mib, 10'000);
    replace(std::move(map));
}

void MapView::draw(const MapWindow& window, SDL_Texture* backdrop) {
    const bool finishing = std::exchange(finishRequested, false);
    tiles.setClockMs(clock.ms());
    tiles.trim();
    budget.beginFrame(finishing);
    sections.beginFrame(filter);
    chunks.prepare(terrain, window, filter);

    if (backdrop && !chunks.hideAll()) drawBackdrop(window, backdrop);
    chunksSufficed =
        chunks.draw(window, finishing ? TerrainChunks::StandIns::LeaveOut : TerrainChunks::StandIns::Draw);
    if (chunksSufficed) batch.clear();
    else drawBlocks(window, finishing ? Sections::Missing::ComposeNow : Sections::Missing::AskDecoder);

    chunks.uploadDeferred();
    if (!finishing) sections.trim();
}

void MapView::quiesce() {
    chunks.resetSource();
    sections.decoder.quiesce();
}

void MapView::replace(tnt::Map map) {
    // Comes first, as the decoder could otherwise still be composing from the map that is moved
    // over below. Sections and batch go too, since the same tile number may mean another picture
    // in the new map.
    quiesce();
    sections.clear();
    batch.clear();
    tiles.forgetSource();
    terrain = std::move(map);
    tiles.setMapTiles(terrain);
    prefetchSections(allBlocks());
}

std::uint64_t MapView::shedGpu(std::uint64_t bytes) {
    const std::uint64_t freed = sections.shed(bytes);
    return freed + chunks.shed(bytes);
}

// Only the part in view is copied, with a texel to spare for the filter.
void MapView::drawBackdrop(const MapWindow& window, SDL_Texture* backdrop) {
    int width = 0, height = 0;
    SDL_QueryTexture(backdrop, nullptr, nullptr, &width, &height);
    if (width <= 0 || height <= 0 || terrain.tileMap.empty() || !(window.zoom > 0)) return;
    // World units for each texel of the backdrop. A map 4096 units wide on 512 texels gives 8; a
    // window at x = 100 then starts at texel 12 - 1 = 11.
    const float across = float(terrain.tilesWide * blockSide) / float(width);
    const float down = float(terrain.tilesHigh * blockSide) / float(height);
    const auto within = [](float texel, int size) { return int(std::clamp(texel, 0.0F, float(size))); };
    const int left = within(std::floor(window.x / across) - 1, width);
    const int top = within(std::floor(window.z / down) - 1, height);
    const SDL_Rect part{left, top,
                        within(std::ceil((window.x + window.mapWidth()) / across) + 1, width) - left,
                        within(std::ceil((window.z + window.mapHeight()) / down) + 1, height) - top};
    // Placed from the rounded texels and not from the window, so the picture stays fixed to the
    // map while scrolling. In the example it starts at (88 - 100) * zoom, left of the viewport.
    const SDL_FRect place{(float(left) * across - window.x) * window.zoom,
                          (float(top) * down - window.z) * window.zoom, float(part.w) * across * window.zoom,
                          float(part.h) * down * window.zoom};
    if (!SDL_RectEmpty(&part)) SDL_RenderCopyF(gpu.renderer(), backdrop, &part, &place);
}

void MapView::drawBlocks(const MapWindow& window, Sections::Missing missing) {
    batch.update(terrain, window, filter, chunks.covered());
    // Before the drawing loop, so that sections uploaded now show in this frame. A tile still
    // without a texture is skipped and leaves visible what lies beneath.
    sections.require(batch.tiles(), missing, chunks);
    for (const auto layer : {batch.blocks(), batch.edges()})
        for (const TileBatch::Run& run : layer)
            if (SDL_Texture* const texture = sections.texture(run.tile))
                drawTriangles(gpu, run.vertices, texture);
}

void MapView::tilesEdited(const GridRange& blocks) {
    if (!tiles.setMapTiles(terrain)) {
        quiesce();
        tiles.clear();
        sections.clear();
    }
    batch.clear();
    const GridRange edited = blocks.grown(0, allBlocks());
    if (edited.columns() <= 0 || edited.rows() <= 0) return;
    chunks.invalidate(edited);
    prefetchSections(edited);
}

void MapView::prefetchSections(const GridRange& blocks) {
    // One flag for each possible 16-bit tile number, so a tile that occurs many times is queued
    // once.
    std::vector<bool> used(1 << 16);
    std::vector<std::uint16_t> distinct;
    for (int row = blocks.top; row <= blocks.bottom; ++row)
        for (int column = blocks.left; column <= blocks.right; ++column) {
            const std::uint16_t tile = terrain.tileMap[row * terrain.tilesWide + column];
            if (!used[tile]) distinct.push_back(tile);
            used[tile] = true;
        }
    sections.decoder.prefetch(distinct);
}

}  // namespace vh::terrain
