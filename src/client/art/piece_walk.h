#pragma once

#include "client/art/mesh.h"

#include <SDL_render.h>
#include <cstdint>
#include <span>
#include <vector>

// View space is model space turned by the drawing angle. The viewer looks along (0, -2, 1): height raises a
// point on the screen by half its value. Screen offsets here are pixels at zoom 1 from the model's origin.
//
// Nothing here keeps state or writes to anything but its results, so any number of threads may walk at once.
namespace vh::client {

struct Tri {
    std::array<SDL_Vertex, 3> verts;
    SDL_Texture* texture;  // null: drawn in the colour of its vertices
    float depth;           // larger is farther
};

// A number of consecutive vertices that share a texture.
struct TextureRun {
    SDL_Texture* texture = nullptr;
    std::uint32_t count = 0;

    bool operator==(const TextureRun&) const = default;
};

// A mesh in one pose and at one angle. Its lists run parallel to those of the mesh.
struct PosedMesh {
    struct Piece {
        Xform xform;
        bool shown, castsShadow, shaded;
        bool still;  // the script lets the piece be cached, so its textures do not animate
    };
    std::vector<Piece> pieces;
    std::vector<ModelPoint> points;  // in view space; stale for pieces that are not shown
};

// For each piece of a mesh, the index of its state in a pose, or -1.
using PieceBinding = std::vector<std::int32_t>;

struct WalkStyle {
    SDL_Texture* atlasPage = nullptr;  // of the owner's colour; without it each texture is drawn by itself
    std::size_t colour = 0;
    bool shaded = false;      // faces take their light from the palette sheets, as those of buildings do
    bool insetCells = false;  // textures are filtered, so a face must keep off the edge of its cell
    bool allStill = false;    // no texture animates, whatever the script says
};

struct ShadowStyle {
    enum Fall : std::uint8_t { Straight, Diagonal };

    Fall fall = Straight;
    std::size_t colour = 0;
    bool frontFacesOnly = false;
    bool allStill = false;
};

// The smallest upright rectangle around some points. It starts out inverted and so holds nothing.
struct Extent {
    float left = 1e30F, top = 1e30F, right = -1e30F, bottom = -1e30F;

    void add(SDL_FPoint point) {
        left = point.x < left ? point.x : left;
        right = point.x > right ? point.x : right;
        top = point.y < top ? point.y : top;
        bottom = point.y > bottom ? point.y : bottom;
    }
    float width() const { return right - left; }
    float height() const { return bottom - top; }
};

// A flat shadow. Faces whose textures have holes are drawn through their masks, all others in one colour.
struct ShadowShape {
    std::vector<SDL_FPoint> opaque;
    std::vector<SDL_Vertex> masked;
    std::vector<TextureRun> runs;  // of `masked`
    Extent extent;

    bool empty() const { return opaque.empty() && masked.empty(); }
    std::size_t size() const { return opaque.size() + masked.size(); }
    void clear();
    bool sameBitsAs(const ShadowShape& other) const;
};

constexpr int darkestShade = 5, shadeCount = 20, unshaded = 15;

inline SDL_FPoint onScreen(ModelPoint point) { return {point.x, -(point.z + point.y / 2)}; }

// The row of the shade table, 5 to 24, for a surface with this normal in view space.
int retailModelShadeLevel(ModelPoint normal);
ModelPoint normalOf(const PosedMesh& posed, const MeshTriangle& triangle);

void bindPieces(const Mesh& mesh, std::span<const std::string> names, PieceBinding& binding);
void poseMesh(const Mesh& mesh, const PieceBinding& binding, std::span<const cob::PieceState> states,
              const Xform& toView, PosedMesh& posed);

// Appends the triangles that face the viewer.
void collectTriangles(const Mesh& mesh, const PosedMesh& posed, const WalkStyle& style,
                      std::vector<Tri>& tris);
// Appends the triangles of every piece that casts a shadow.
void collectShadow(const Mesh& mesh, const PosedMesh& posed, const ShadowStyle& style, ShadowShape& shadow);

// Replaces `vertices` and `runs` by the triangles from back to front; equal depths keep their order. `order`
// is room to work in.
void sortIntoRuns(std::span<const Tri> tris, std::vector<std::uint64_t>& order,
                  std::vector<SDL_Vertex>& vertices, std::vector<TextureRun>& runs);

// Calls `visit(texture, vertices)` for each run.
void forEachRun(std::span<const TextureRun> runs, std::span<const SDL_Vertex> vertices, auto&& visit) {
    for (const TextureRun& run : runs) {
        visit(run.texture, vertices.first(run.count));
        vertices = vertices.subspan(run.count);
    }
}

Extent extentOf(std::span<const SDL_Vertex> vertices);

// Scales offsets by a zoom and moves them to an origin on the screen.
struct ScreenPlace {
    SDL_FPoint origin{};
    float scale = 1;

    SDL_FPoint operator()(SDL_FPoint offset) const {
        return {offset.x * scale + origin.x, offset.y * scale + origin.y};
    }
    bool operator==(const ScreenPlace& other) const {
        return origin.x == other.origin.x && origin.y == other.origin.y && scale == other.scale;
    }
};

}  // namespace vh::client
