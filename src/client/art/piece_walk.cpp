/*
 * Turns a mesh and the state of its script into screen triangles and flat shadows. Names are bound
 * to states first, then posing fills in a transform per piece and view-space points, which both
 * collectors read by the mesh's own indices; the pose must therefore come from the same mesh. The
 * collectors append to their results, so a caller can gather several meshes before sorting.
 * Sorting puts the triangles farthest first and joins neighbours of one texture into runs, whose
 * counts add up to the number of vertices.
 */
#include "client/art/piece_walk.h"

#include "client/art/model_textures.h"
#include "client/gl/sheet_layout.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace vh::client {
namespace {

constexpr SDL_Color bare{170, 170, 180, 255};

// What a face is covered with.
struct Surface {
    SDL_Texture* texture = nullptr;
    std::array<SDL_FPoint, 4> corners;

    Surface(SDL_Texture* source, SDL_FRect part) : texture(source) {
        const float right = part.x + part.w, bottom = part.y + part.h;
        // Clockwise from the top left, the order on which `cover` relies.
        corners = {{{part.x, part.y}, {right, part.y}, {right, bottom}, {part.x, bottom}}};
    }

    // A face is a fan around corner 0. A `secondCorner` of 1 takes corners 0, 1 and 2, and a value
    // of 2 takes 0, 2 and 3, which together fill the rectangle.
    std::array<SDL_Vertex, 3> cover(const MeshTriangle& triangle, SDL_FPoint a, SDL_FPoint b,
                                    SDL_FPoint c) const {
        // SDL multiplies texels by the vertex colour, so white leaves a texture as it is.
        const SDL_Color colour = texture ? pureWhite : bare;
        return {{{a, colour, corners[0]},
                 {b, colour, corners[triangle.secondCorner]},
                 {c, colour, corners[(triangle.secondCorner + 1U) % 4]}}};
    }
};

constexpr SDL_FRect wholeTexture{0, 0, 1, 1};

// The cross product of two edges, not scaled to length 1. Its sign follows the order of the
// vertices, and a triangle without area gives zero.
inline ModelPoint normalThrough(const ModelPoint& a, const ModelPoint& b, const ModelPoint& c) {
    const ModelPoint u{b.x - a.x, b.y - a.y, b.z - a.z}, v{c.x - a.x, c.y - a.y, c.z - a.z};
    return {u.y * v.z - u.z * v.y, u.z * v.x - u.x * v.z, u.x * v.y - u.y * v.x};
}

// This is asked of every triangle. Calling normalOf here cost a tenth of a frame full of moving units.
inline bool facesViewer(const PosedMesh& posed, const MeshTriangle& triangle) {
    const auto [a, b, c] = triangle.vertices;
    const ModelPoint normal = normalThrough(posed.points[a], posed.points[b], posed.points[c]);
    // The dot product with (0, 2, -1), the direction back to the viewer. A level top with normal
    // (0, 1, 0) gives 2 and is seen; edge-on and empty triangles give 0 and are dropped.
    return 2 * normal.y - normal.z > 0;
}

// Distance along the viewing direction, unscaled: a point at height 10 gets -20 and so lies nearer
// than the ground below it at 0.
float depthOf(ModelPoint point) { return point.z - 2 * point.y; }

const ModelTexture* variantOf(const ModelTexture* texture, bool still) {
    return texture && still && texture->still ? texture->still : texture;
}

const PaletteTextureSheet* sheetOf(const ModelTexture& texture, std::size_t colour) {
    std::size_t frame = texture.frameIndex(colour);
    if (frame >= texture.frames.size()) {
        // A still texture without a frame for this colour falls back to its first one. An animated
        // one gets no sheet and is drawn unshaded.
        if (texture.animation) return nullptr;
        frame = 0;
    }
    const PaletteTextureSheet& sheet = texture.frames[frame].sheet;
    return sheet.page ? &sheet : nullptr;
}

Surface shadedSurface(const PaletteTextureSheet& sheet, int shadeLevel, bool inset) {
    // Levels start at 5 and cells at 0, so level 15 is cell 10, counted along the rows of the
    // grid.
    const int index = shadeLevel - darkestShade;
    SDL_FRect cell = sheet.firstCell;
    cell.x += static_cast<float>(index % sheets::columnCount) * cell.w;
    cell.y += static_cast<float>(index / sheets::columnCount) * cell.h;
    // Comes after the cell is found, since a narrowed width would shift the later columns. Half a
    // texel goes from each side, so a cell of 64 texels is sampled from the centre of its first to
    // the centre of its last.
    if (inset) {
        constexpr float texel = 1.0F / sheets::pageSide;
        cell = {cell.x + texel / 2, cell.y + texel / 2, cell.w - texel, cell.h - texel};
    }
    // Baked sheets carry -1 and keep plain coordinates. For indexed ones the same tag moves all
    // four corners, so the size of the cell is unchanged.
    if (sheet.sheet >= 0) {
        const SDL_FPoint tag = sheets::coordinateTag(sheet.sheet);
        cell.x += tag.x;
        cell.y += tag.y;
    }
    return {sheet.page, cell};
}

Surface unshadedSurface(const ModelTexture* texture, const WalkStyle& style) {
    if (!texture) return {nullptr, wholeTexture};
    if (style.atlasPage && texture->atlasRect) return {style.atlasPage, texture->atlasCoordinates};
    const std::size_t frame = texture->frameIndex(style.colour);
    // A frame out of range gives no texture, and the face is then drawn in the bare colour.
    return {frame < texture->frames.size() ? texture->frames[frame].texture.get() : nullptr, wholeTexture};
}

std::span<const MeshFace> facesOf(const Mesh& mesh, std::size_t piece) {
    return {mesh.faces.data() + mesh.pieces[piece].firstFace, mesh.pieces[piece].faceCount};
}

std::span<const MeshTriangle> trianglesOf(const Mesh& mesh, const MeshFace& face) {
    return {mesh.triangles.data() + face.firstTriangle, face.triangleCount};
}

Surface surfaceOf(const Mesh& mesh, const PosedMesh& posed, const PosedMesh::Piece& piece,
                  const MeshFace& face, const WalkStyle& style) {
    const ModelTexture* texture = variantOf(face.texture, piece.still || style.allStill);
    const PaletteTextureSheet* sheet = texture && style.shaded ? sheetOf(*texture, style.colour) : nullptr;
    if (!sheet) return unshadedSurface(texture, style);
    // One level serves the whole face, taken from its first triangle even if another one asked for
    // the surface.
    const int level =
        piece.shaded ? retailModelShadeLevel(normalOf(posed, mesh.triangles[face.firstTriangle])) : unshaded;
    return shadedSurface(*sheet, level, style.insetCells);
}

// Null means that the face casts a solid shadow, which is also the outcome when the chosen frame
// has no mask.
const ShadowMaskFrame* maskOf(const MeshFace& face, const ShadowStyle& style) {
    if (!face.texture || !face.texture->masked) return nullptr;
    const ModelTexture& texture = *variantOf(face.texture, style.allStill);
    const std::size_t frame = texture.animation ? texture.shownFrame : style.colour % texture.frames.size();
    if (frame >= texture.frames.size() || !texture.frames[frame].mask.texture) return nullptr;
    return &texture.frames[frame].mask;
}

// Call once for each three vertices appended, in the same order, or the counts no longer match the
// list.
inline void extendRun(std::vector<TextureRun>& runs, SDL_Texture* texture) {
    if (runs.empty() || runs.back().texture != texture) runs.push_back({texture, 0});
    runs.back().count += 3;
}

// A word that sorts ascending as its float sorts descending.
std::uint32_t farthestFirst(float depth) {
    const auto bits = std::bit_cast<std::uint32_t>(depth + 0.0F);  // the sum has no negative zero
    // Positive depths are flipped below the sign bit and negative ones stay as they are: 2 becomes
    // 0x3FFFFFFF, 1 becomes 0x407FFFFF and -1 stays 0xBF800000, which is ascending.
    return bits >> 31 ? bits : ~bits & 0x7FFFFFFF;
}

// For a hundred triangles, sorting by comparisons alone takes eight times as long. The depths of a body are
// spread rather evenly, so each word is put near its place first, and then has few others to pass. With the
// index in the low half of the word the result is stable.
void sortFarthestFirst(std::span<const Tri> tris, std::vector<std::uint64_t>& order) {
    constexpr std::size_t slices = 128, mostInSlice = 48;
    const auto wordOf = [&](std::size_t i) { return std::uint64_t{farthestFirst(tris[i].depth)} << 32 | i; };
    float nearest = 1e30F, farthest = -1e30F;
    for (const Tri& tri : tris) {
        nearest = std::min(nearest, tri.depth);
        farthest = std::max(farthest, tri.depth);
    }
    // The lower bound avoids a division by zero when all depths are equal. For depths from 0 to
    // 254 the factor is 0.5, so depth 100 goes to slice 77.
    const float perDepth = (slices - 1) / std::max(farthest - nearest, 1e-3F);
    // A depth that is no number lands in the first slice, which costs time only.
    const auto sliceOf = [&](const Tri& tri) {
        return static_cast<std::size_t>(
            std::min(std::max(0.0F, (farthest - tri.depth) * perDepth), slices - 1.0F));
    };

    std::array<std::uint32_t, slices + 1> starts{};
    // Counted one place further on, so that the running sum turns the counts into first places: 2,
    // 0 and 3 triangles start at 0, 2 and 2.
    for (const Tri& tri : tris) ++starts[sliceOf(tri) + 1];
    // Must be read before the running sum, while the array still holds counts.
    const bool even = std::ranges::max(starts) <= mostInSlice;
    for (std::size_t slice = 0; slice < slices; ++slice) starts[slice + 1] += starts[slice];
    order.resize(tris.size());
    for (std::size_t i = 0; i < tris.size(); ++i) order[starts[sliceOf(tris[i])]++] = wordOf(i);
    // Crowded slices would make the insertion below slow. No two words are equal, as each holds
    // its index, so this sort gives the same order.
    if (!even) return std::sort(order.begin(), order.end());

    // An insertion sort over the whole list, so the result is right even where the slices were
    // not; they only keep the moves short.
    for (std::size_t i = 1; i < order.size(); ++i) {
        const std::uint64_t word = order[i];
        std::size_t place = i;
        for (; place > 0 && order[place - 1] > word; --place) order[place] = order[place - 1];
        order[place] = word;
    }
}

template <class T>
bool sameBits(const std::vector<T>& a, const std::vector<T>& b) {
    // Compares bytes, so 0 and -0 count as different. The test for empty lists keeps null pointers
    // from `memcmp`.
    return a.size() == b.size() && (a.empty() || std::memcmp(a.data(), b.data(), a.size() * sizeof(T)) == 0);
}

}  // namespace

void ShadowShape::clear() {
    opaque.clear();
    masked.clear();
    runs.clear();
    // Back to the inverted rectangle, since adding points can only widen it.
    extent = {};
}

// The extent is not compared. It also covers vertices that no collected triangle uses, so equal
// shapes may differ in it.
bool ShadowShape::sameBitsAs(const ShadowShape& other) const {
    return sameBits(opaque, other.opaque) && sameBits(masked, other.masked) && runs == other.runs;
}

int retailModelShadeLevel(ModelPoint normal) {
    constexpr ModelPoint towardsLight{-0.464991F, 0.813733F, -0.348743F};
    const float length = std::sqrt(normal.y * normal.y + normal.x * normal.x + normal.z * normal.z);
    const float light =
        (normal.x * towardsLight.x + normal.y * towardsLight.y + normal.z * towardsLight.z) / length;
    // Written as a negation so that a normal of length zero, whose quotient is no number, also
    // ends here.
    if (!(light > 0)) return darkestShade;
    // A level top with normal (0, 1, 0) has light 0.8137; 19 times that is 15.46, cut to 15, which
    // gives level 20. The limit of 1 keeps rounding from going past 24.
    return darkestShade + static_cast<int>((shadeCount - 1) * std::min(light, 1.0F));
}

ModelPoint normalOf(const PosedMesh& posed, const MeshTriangle& triangle) {
    const auto [a, b, c] = triangle.vertices;
    return normalThrough(posed.points[a], posed.points[b], posed.points[c]);
}

// Leaves one entry per piece, in the order of the mesh. Where names repeat, the first wins.
void bindPieces(const Mesh& mesh, std::span<const std::string> names, PieceBinding& binding) {
    binding.clear();
    for (const PieceMeta& piece : mesh.pieces) {
        const auto found = std::ranges::find(names, piece.name);
        binding.push_back(found == names.end() ? -1 : static_cast<std::int32_t>(found - names.begin()));
    }
}

void poseMesh(const Mesh& mesh, const PieceBinding& binding, std::span<const cob::PieceState> states,
              const Xform& toView, PosedMesh& posed) {
    static constexpr cob::PieceState atRest;
    // The lists only grow, so an object reused for a smaller mesh keeps old entries at its end. Go
    // by the counts of the mesh, not by these sizes.
    if (posed.pieces.size() < mesh.pieces.size()) posed.pieces.resize(mesh.pieces.size());
    if (posed.points.size() < mesh.vertices.size()) posed.points.resize(mesh.vertices.size());

    for (std::size_t i = 0; i < mesh.pieces.size(); ++i) {
        const PieceMeta& piece = mesh.pieces[i];
        // An index of -1 becomes a huge number here and fails the range test, so an unbound piece
        // is posed at rest, as is one beyond the end of `states`.
        const auto bound = static_cast<std::size_t>(binding[i]);
        const cob::PieceState& state = bound < states.size() ? states[bound] : atRest;
        // Reads a transform stored earlier in this loop, so a parent must come before its children
        // in the mesh.
        const Xform& parent =
            piece.parent < 0 ? toView : posed.pieces[static_cast<std::size_t>(piece.parent)].xform;
        const Xform xform = scriptTransform(parent, piece.offset, &state);
        // Stored for hidden pieces too, because their children may be visible and need it.
        posed.pieces[i] = {xform, state.visible != 0, state.visible && state.cache && state.renderOn,
                           state.shade != 0, state.cache != 0};
        if (!state.visible) continue;
        for (std::uint32_t v = piece.firstVertex; v < piece.firstVertex + piece.vertexCount; ++v)
            posed.points[v] = xform(mesh.vertices[v]);
    }
}

void collectTriangles(const Mesh& mesh, const PosedMesh& posed, const WalkStyle& style,
                      std::vector<Tri>& tris) {
    for (std::size_t i = 0; i < mesh.pieces.size(); ++i) {
        if (!posed.pieces[i].shown) continue;
        for (const MeshFace& face : facesOf(mesh, i)) {
            if (!face.drawn) continue;
            std::optional<Surface> surface;  // half of all faces look away and never need one
            for (const MeshTriangle& triangle : trianglesOf(mesh, face)) {
                if (!facesViewer(posed, triangle)) continue;
                if (!surface) surface = surfaceOf(mesh, posed, posed.pieces[i], face, style);
                const ModelPoint a = posed.points[triangle.vertices[0]],
                                 b = posed.points[triangle.vertices[1]],
                                 c = posed.points[triangle.vertices[2]];
                // The mean depth of the corners stands for the whole triangle when sorting.
                tris.push_back({surface->cover(triangle, onScreen(a), onScreen(b), onScreen(c)),
                                surface->texture, (depthOf(a) + depthOf(b) + depthOf(c)) / 3});
            }
        }
    }
}

void collectShadow(const Mesh& mesh, const PosedMesh& posed, const ShadowStyle& style, ShadowShape& shadow) {
    // Straight moves a point up by half its height, as on the screen; Diagonal splits that between
    // right and up. A point at height 40 over the origin falls on (0, -20) or (10, -10).
    const float aside = style.fall == ShadowStyle::Diagonal ? 0.25F : 0, up = 0.5F - aside;
    const auto fallOf = [&](std::uint32_t vertex) {
        const ModelPoint point = posed.points[vertex];
        return SDL_FPoint{point.x + point.y * aside, -(point.z + point.y * up)};
    };
    for (std::size_t i = 0; i < mesh.pieces.size(); ++i) {
        if (!posed.pieces[i].castsShadow || mesh.pieces[i].faceCount == 0) continue;
        // Takes in all vertices of the piece, so the extent can be larger than the triangles kept
        // below.
        for (std::uint32_t v = 0; v < mesh.pieces[i].vertexCount; ++v)
            shadow.extent.add(fallOf(mesh.pieces[i].firstVertex + v));
        // `drawn` is not asked here, so a face left out of the body still adds to the shadow.
        for (const MeshFace& face : facesOf(mesh, i)) {
            const ShadowMaskFrame* mask = maskOf(face, style);
            for (const MeshTriangle& triangle : trianglesOf(mesh, face)) {
                if (style.frontFacesOnly && !facesViewer(posed, triangle)) continue;
                if (!mask) {
                    for (const std::uint32_t vertex : triangle.vertices)
                        shadow.opaque.push_back(fallOf(vertex));
                    continue;
                }
                const auto [a, b, c] = triangle.vertices;
                const auto vertices =
                    Surface(mask->texture, mask->rect).cover(triangle, fallOf(a), fallOf(b), fallOf(c));
                shadow.masked.insert(shadow.masked.end(), vertices.begin(), vertices.end());
                extendRun(shadow.runs, mask->texture);
            }
        }
    }
}

void sortIntoRuns(std::span<const Tri> tris, std::vector<std::uint64_t>& order,
                  std::vector<SDL_Vertex>& vertices, std::vector<TextureRun>& runs) {
    sortFarthestFirst(tris, order);
    vertices.resize(3 * tris.size());
    runs.clear();
    SDL_Vertex* next = vertices.data();
    for (const std::uint64_t word : order) {
        // The cast keeps the low half of the word, which is the index.
        const Tri& tri = tris[static_cast<std::uint32_t>(word)];
        std::memcpy(next, tri.verts.data(), sizeof(tri.verts));
        next += tri.verts.size();
        extendRun(runs, tri.texture);
    }
}

// No vertices give the inverted rectangle, whose width and height are negative.
Extent extentOf(std::span<const SDL_Vertex> vertices) {
    Extent extent;
    for (const SDL_Vertex& vertex : vertices) extent.add(vertex.position);
    return extent;
}

}  // namespace vh::client
