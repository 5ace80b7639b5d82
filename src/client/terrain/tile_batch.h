#pragma once

#include "client/terrain/chunk_grid.h"
#include "ui/gfx/shapes.h"

#include <optional>
#include <span>
#include <vector>

namespace vh::terrain {

// The plain road of the terrain: a quad for each visible block that no chunk covers, grouped by tile. It
// names tiles and not textures, so it stays good while sections come and go.
class TileBatch {
  public:
    // The vertices that are drawn with the texture of one tile.
    struct Run {
        std::uint16_t tile;
        std::span<const SDL_Vertex> vertices;
    };

    // Does nothing when the batch was built for the same arguments. `covered` is sorted.
    void update(const tnt::Map& map, const MapWindow& window, SDL_ScaleMode filter,
                const std::vector<ChunkKey>& covered);
    void clear();

    // Every tile that a run needs, once.
    std::span<const std::uint16_t> tiles() const { return needed; }
    std::span<const Run> blocks() const { return quads.runs; }
    // Each section is filtered on its own, which leaves a step at every block's edge when the view is
    // magnified. These strips, half a map pixel deep, fade the neighbour's edge in. They are drawn after the
    // blocks.
    std::span<const Run> edges() const { return strips.runs; }

  private:
    struct Layer {
        struct Quad {
            std::uint16_t tile;
            std::array<SDL_Vertex, 4> corners;
        };
        std::vector<Quad> loose;
        Vertices vertices;
        std::vector<Run> runs;

        void groupByTile();
    };
    struct Built {
        MapWindow window;
        SDL_ScaleMode filter;
    };

    void addBlock(const tnt::Map& map, int column, int row);

    std::optional<Built> built;
    std::vector<ChunkKey> builtCovered;
    Layer quads, strips;
    std::vector<std::uint16_t> needed;
};

}  // namespace vh::terrain
