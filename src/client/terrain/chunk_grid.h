#pragma once

#include "client/terrain/compositor.h"

#include <algorithm>
#include <compare>
#include <cstdint>

namespace vh::terrain {

// A chunk is a square of terrain in one texture. At mip m one texel stands for 2^m by 2^m map pixels.
constexpr int chunkSide = 1024;
constexpr int chunkBlocks = chunkSide / blockSide;
constexpr int coarsestMip = 5;

struct ChunkKey {
    int mip = 0;
    int column = 0;
    int row = 0;

    auto operator<=>(const ChunkKey&) const = default;
};

// A border of one texel repeats the neighbouring terrain, so that filtering shows no seam between chunks.
constexpr int chunkTextureSide(int mip) { return (chunkSide >> mip) + 2; }
constexpr std::uint64_t chunkTextureBytes(int mip) {
    return sizeof(Texel) * chunkTextureSide(mip) * chunkTextureSide(mip);
}

// A rectangle of chunks or of blocks. The last column and row belong to it.
struct GridRange {
    int left = 0, top = 0, right = -1, bottom = -1;

    int columns() const { return right - left + 1; }
    int rows() const { return bottom - top + 1; }
    bool holds(ChunkKey key) const {
        return key.column >= left && key.column <= right && key.row >= top && key.row <= bottom;
    }
    GridRange grown(int margin, const GridRange& limit) const {
        return {std::max(left - margin, limit.left), std::max(top - margin, limit.top),
                std::min(right + margin, limit.right), std::min(bottom + margin, limit.bottom)};
    }
};

// What part of the map a viewport shows.
struct MapWindow {
    float x = 0, z = 0;  // the map pixel in the top left corner
    float zoom = 1;      // screen pixels for a map pixel
    int width = 0, height = 0;

    bool operator==(const MapWindow&) const = default;

    float mapWidth() const { return float(width) / zoom; }
    float mapHeight() const { return float(height) / zoom; }
    // Edges are rounded to whole screen pixels, so that neighbours meet without a gap or an overlap.
    float screenX(int mapX) const;
    float screenY(int mapZ) const;
    // The squares of `side` map pixels that the window touches, clamped into `all`.
    GridRange touched(int side, const GridRange& all) const;
};

// How the chunk cache follows a moving view.
struct ChunkTuning {
    int nearMargin = 1;  // chunks round the view that make the near ring
    int farMargin = 2;
    std::uint64_t mipKeepMs = 1000;  // work for the previous mip stays useful this long, or this many frames
    std::uint32_t mipKeepFrames = 30;
    std::size_t maxPending = 64;
    std::size_t maxPendingPrefetch = 4;
    std::size_t visibleReserve = 8;  // pending requests that a prefetch may not take
    float panDeadZone = 0.5F;        // map pixels in a frame
    float fastPanRate = 0.5F;        // view sizes in a second
    std::uint64_t fastPanPauseMs = 250;
    std::uint64_t jumpWindowMs = 1000;  // two jumps within this time pause the requests
    std::uint64_t jumpPauseMs = 1000;
    int fastPanPauseUpToMip = 0;
    int jumpPauseUpToMip = coarsestMip;
    bool prefetchWhilePanning = false;
};

}  // namespace vh::terrain
