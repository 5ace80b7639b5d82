#pragma once

#include "data/art/palette.h"
#include "ui/gfx/gpu.h"

#include <optional>
#include <span>
#include <vector>

namespace vh::client {

struct Frame;

// The fog of a frame: a fog_cell for each square of 32 world units, row by row.
struct FogPlane {
    static constexpr int cellSide = 32;

    std::span<const std::uint8_t> cells;
    int width = 0, height = 0;
    std::uint32_t revision = 0;  // changes with the cells

    static FogPlane of(const Frame& frame);
    bool valid() const { return width > 0 && height > 0 && cells.size() == std::size_t(width) * height; }
};

// A texture that follows the fog, to be stretched over the map. It rewrites only the blocks of 32 by 32 cells
// in which something has changed.
class FogTexture {
  public:
    enum class Look : std::uint8_t {
        Soft,   // black with two by two texels for a cell, whose opacity blends with the neighbours'
        Plain,  // one texel for a cell
    };

    FogTexture(Gpu& owner, Look kind) : gpu(owner), look(kind) {}

    // Returns null when there is no fog or no texture can be made. The texture blends.
    SDL_Texture* sync(const FogPlane& plane);
    // For the plain look: the colour of each cell while it is explored but out of sight. Without them such
    // cells are half black.
    void setExploredColours(std::vector<gaf::Color> colours);

    // For when the renderer may have lost the texture's contents. The next `sync` writes all of it.
    void invalidate() { shown.clear(); }

    // What the last call of `sync` has written.
    std::uint64_t bytesWritten() const { return written; }

  private:
    int texelsPerCell() const { return look == Look::Soft ? 2 : 1; }
    bool update(const FogPlane& plane);
    void markChangedBlocks(const FogPlane& plane, int blocksWide);
    bool write(const FogPlane& plane, const SDL_Rect& cells);
    gaf::Color plainTexel(const FogPlane& plane, int cell) const;

    Gpu& gpu;
    Look look;
    Texture texture;
    std::vector<gaf::Color> explored;
    std::vector<std::uint8_t> shown;  // the cells that the texture holds; empty when it must be written whole
    std::optional<std::uint32_t> revision;
    std::vector<bool> changed;
    std::uint64_t written = 0;
};

}  // namespace vh::client
