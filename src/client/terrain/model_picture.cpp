/*
 * Flattens a model's tree of pieces into shaded triangles, then paints them on the CPU with a
 * depth for each pixel, so that the nearest surface wins whatever the order. `Projector` works
 * relative to the model's origin, `paintModel` sizes the picture from the bounds of all triangles,
 * and `rasterize` shifts them by the picture's origin. A model that yields no pixel gives an empty
 * picture.
 */
#include "client/terrain/model_picture.h"

#include "base/ascii.h"
#include "data/models/auxiliary_piece.h"
#include "data/models/tdo.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <utility>

namespace vh::featureart {
namespace {

using Vector = std::array<float, 3>;

struct Corner {
    float x, y;
    float depth;  // smaller is nearer
};
struct Triangle {
    std::array<Corner, 3> corners;
    gaf::Color colour;
};

class Projector {
  public:
    Projector(const gaf::Palette& colours, const TextureColours& means) : palette(colours), textures(means) {}

    void addPiece(const tdo::Object& piece, Vector origin) {
        // Offsets are relative to the parent, so the sum is passed down; `origin` is a copy and
        // siblings do not affect each other.
        for (std::size_t axis = 0; axis < 3; ++axis) origin[axis] += piece.offset[axis];
        // An auxiliary piece is not painted itself, but its children still are.
        if (!tdo::isAuxiliaryPiece(piece.name))
            for (std::size_t i = 0; i < piece.primitives.size(); ++i)
                if (std::cmp_not_equal(i, piece.selectionPrimitive))
                    addPolygon(piece, piece.primitives[i], origin);
        for (const tdo::Object& child : piece.children) addPiece(child, origin);
    }

    std::vector<Triangle> triangles;

  private:
    void addPolygon(const tdo::Object& piece, const tdo::Primitive& polygon, const Vector& origin) {
        const auto vertex = [&](std::size_t i) {
            const float* const at = &piece.vertices[3 * i];
            return Vector{at[0] + origin[0], at[1] + origin[1], at[2] + origin[2]};
        };
        const std::vector<std::uint16_t>& fan = polygon.indices;
        // Splits the polygon into a fan round its first corner: 0 1 2 3 becomes 0 1 2 and 0 2 3,
        // and fewer than three corners give nothing. A triangle with an index beyond the vertices
        // is left out while the rest of the fan stays.
        for (std::size_t k = 2; k < fan.size(); ++k)
            if (std::max({fan[0], fan[k - 1], fan[k]}) < piece.vertices.size() / 3)
                addTriangle(vertex(fan[0]), vertex(fan[k - 1]), vertex(fan[k]), colourOf(polygon));
    }

    gaf::Color colourOf(const tdo::Primitive& polygon) const {
        if (polygon.texture.empty()) return palette.colors[polygon.color & 0xFF];
        // The name is lowered before the search, so the keys of `textures` must be in lower case.
        // An unknown texture becomes grey.
        const auto found = textures.find(lowered(polygon.texture));
        return found == textures.end() ? gaf::Color{150, 150, 150, 255} : found->second;
    }

    void addTriangle(const Vector& a, const Vector& b, const Vector& c, gaf::Color base) {
        const Vector u{b[0] - a[0], b[1] - a[1], b[2] - a[2]}, v{c[0] - a[0], c[1] - a[1], c[2] - a[2]};
        // The vertical part of the cross product of two sides. Its share of the whole length tells
        // how level the face is: a level one keeps its full colour, an upright one gets 0.55 of
        // it, so 200 becomes 110. The absolute value makes the order of the corners irrelevant.
        const float up = u[2] * v[0] - u[0] * v[2];
        const float length = std::hypot(u[1] * v[2] - u[2] * v[1], up, u[0] * v[1] - u[1] * v[0]);
        // Corners on one line have no normal, and the division below would fail.
        if (length == 0) return;
        const float shade = 0.55F + 0.45F * std::abs(up) / length;
        const auto shaded = [&](std::uint8_t channel) {
            return std::uint8_t(std::min(255.0F, channel * shade));
        };
        // Height moves a point up the picture by half and brings it nearer by double. The point
        // (0, 10, 4) lands at y = -9 with depth -16.
        const auto project = [](const Vector& p) {
            return Corner{p[0], -(p[2] + p[1] / 2), p[2] - 2 * p[1]};
        };
        triangles.push_back({{project(a), project(b), project(c)},
                             {shaded(base.red), shaded(base.green), shaded(base.blue), 255}});
    }

    const gaf::Palette& palette;
    const TextureColours& textures;
};

// The whole pixels round some corners. The last column and row belong to it.
struct Bounds {
    // Starts inside out, so that the first corner sets all four sides.
    float left = std::numeric_limits<float>::max(), top = left, right = -left, bottom = -left;

    void add(const std::array<Corner, 3>& corners) {
        for (const Corner& corner : corners) {
            left = std::min(left, std::floor(corner.x));
            top = std::min(top, std::floor(corner.y));
            right = std::max(right, std::ceil(corner.x));
            bottom = std::max(bottom, std::ceil(corner.y));
        }
    }
};

// Returns whether it set a pixel.
bool rasterize(Triangle triangle, Picture& picture, std::vector<float>& depths) {
    for (Corner& corner : triangle.corners) {
        corner.x += float(picture.originX);
        corner.y += float(picture.originY);
    }
    const auto [a, b, c] = triangle.corners;
    // Twice the area, with a sign that depends on the winding. Dividing by it below cancels the
    // sign, so both windings give positive weights inside. Triangles seen edge-on are dropped
    // before that division.
    const float area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
    if (std::abs(area) < 1e-6F) return false;
    Bounds box;
    box.add(triangle.corners);
    bool drew = false;
    for (int row = std::max(0, int(box.top)); row <= std::min(picture.height - 1, int(box.bottom)); ++row)
        for (int column = std::max(0, int(box.left)); column <= std::min(picture.width - 1, int(box.right));
             ++column) {
            // Tests the centre of the pixel, so a sliver that passes between centres sets nothing.
            const float x = float(column) + 0.5F, y = float(row) + 0.5F;
            // The weight of each corner at this point; they add up to 1. For (0, 0), (4, 0), (0,
            // 4) the first pixel's centre gives 0.75, 0.125 and 0.125.
            const float ofA = ((y - b.y) * (c.x - b.x) - (x - b.x) * (c.y - b.y)) / area;
            const float ofB = ((y - c.y) * (a.x - c.x) - (x - c.x) * (a.y - c.y)) / area;
            const float ofC = 1 - ofA - ofB;
            const float depth = ofA * a.depth + ofB * b.depth + ofC * c.depth;
            const int at = row * picture.width + column;
            // A weight of zero counts as inside, so triangles that share an edge leave no gap. At
            // equal depth the earlier triangle stays.
            if (ofA < 0 || ofB < 0 || ofC < 0 || depths[at] <= depth) continue;
            depths[at] = depth;
            std::memcpy(&picture.pixels[4 * at], &triangle.colour, 4);
            drew = true;
        }
    return drew;
}

}  // namespace

Picture paintModel(const tdo::Model& model, const gaf::Palette& palette, const TextureColours& textures) {
    Projector projector(palette, textures);
    projector.addPiece(model.root, {});
    if (projector.triangles.empty()) return {};

    Bounds box;
    for (const Triangle& triangle : projector.triangles) box.add(triangle.corners);
    // One more because the last column belongs to the bounds: -3 to 5 makes 9 columns, with the
    // origin at column 3.
    const float width = box.right - box.left + 1, height = box.bottom - box.top + 1;
    constexpr float farthestOrigin = 1 << 20;
    // Checked while still floats, as converting one too large for an int is undefined. A small
    // model may also lie far from its origin, hence the second test.
    if (std::max(width, height) > Picture::largestSide ||
        std::max(std::abs(box.left), std::abs(box.top)) > farthestOrigin)
        return {};

    Picture picture{Picture::Kind::Model, int(width), int(height), -int(box.left), -int(box.top), {}};
    std::vector<float> depths(picture.width * picture.height, std::numeric_limits<float>::max());
    // Fills with zeros, so pixels that no triangle reaches stay transparent.
    picture.pixels.resize(4 * depths.size());
    bool drew = false;
    for (const Triangle& triangle : projector.triangles) drew |= rasterize(triangle, picture, depths);
    return drew ? std::move(picture) : Picture{};
}

}  // namespace vh::featureart
