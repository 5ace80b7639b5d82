#pragma once

#include "client/art/piece_walk.h"
#include "ui/gfx/gpu.h"

#include <unordered_map>

namespace vh::client {

struct GamePalette;
struct ShadeTable;

// A unit under construction, at zoom 1. Pixels have red in their top byte; 0 is clear.
struct NanoImage {
    std::vector<std::uint32_t> pixels;  // empty for a model without faces
    SDL_Rect rect{};                    // from the model's origin
    std::uint32_t tick = 0;             // at which it was made
};

struct NanoStyle {
    std::size_t colour = 0;
    bool building = false;  // its faces are shaded and its textures stand still
    int heightBias = 0;     // is added to heights, so that parts below the ground have one too
    float buildLeft = 1;
    std::uint32_t tick = 0;
    std::int32_t unitId = 0;  // keeps neighbours from shimmering in step
};

// Draws nanoframes on the processor: a wireframe that shimmers, and bands that sweep over the model by height
// and reveal it from the bottom up. It keeps its buffers, so each thread needs its own.
class NanoRaster {
  public:
    void build(const Mesh& mesh, const PosedMesh& posed, const NanoStyle& style, const GamePalette& palette,
               const ShadeTable& shades, NanoImage& image);

  private:
    // In pixels and texels for a vertex; in 16.16 along an edge or a row.
    struct Sample {
        std::int64_t x = 0, height = 0, u = 0, v = 0;
    };
    struct Corner : Sample {
        std::int64_t y = 0;
    };
    struct Row {
        Sample left, right;
    };
    struct Polygon {
        const MeshFace* face;
        std::size_t firstCorner, cornerCount;
        bool shadedPiece;
    };
    struct Paint;

    SDL_Rect project(const Mesh& mesh, const PosedMesh& posed, int heightBias);
    int traceRows(const Polygon& polygon, int imageHeight);
    void fill(const Polygon& polygon, const Paint& paint, NanoImage& image);
    void outline(const Polygon& polygon, std::uint32_t colour, NanoImage& image);

    std::vector<Corner> corners;
    std::vector<Polygon> polygons;
    std::vector<Row> rows;
    std::vector<std::uint8_t> heights;
};

// A streaming texture for each nanoframe that has been drawn lately. They are small and outside the budget.
class NanoTextures {
  public:
    void draw(Gpu& gpu, std::int32_t unitId, const NanoImage& image, ScreenPlace place);
    // Frees the textures that have not been drawn for some frames.
    void endFrame();

  private:
    struct Entry {
        Texture texture;
        std::uint64_t lastUsed = 0;
    };

    std::unordered_map<std::int32_t, Entry> entries;
    std::uint64_t frame = 0;
};

}  // namespace vh::client
