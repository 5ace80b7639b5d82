#pragma once

#include "client/art/piece_walk.h"

#include <cstdint>
#include <span>
#include <vector>

namespace vh::client {

struct FeatureInst;
struct UnitR;

namespace paint_layer {
constexpr std::int32_t low = -1, ground = 0, air = 1;
}

// A unit, a feature or an effect that is to be painted. Items are painted by layer, then by depth.
struct PaintItem {
    float depth = 0;  // larger is nearer
    const UnitR* unit = nullptr;
    const FeatureInst* feature = nullptr;
    std::int32_t layer = paint_layer::ground;
    std::int32_t effect = -1;  // into the frame's effect items
    std::uint8_t after = 0;    // 1 for a carried unit, which follows a carrier of the same depth
};

// The vertices of one unit, which stay where they are for the frame.
struct BodySource {
    std::span<const SDL_Vertex> vertices;
    std::uint32_t record = 0;  // a small number that the unit keeps from frame to frame
    std::uint64_t stamp = 0;   // equal stamps mean equal vertices
};

struct BodyRange {
    std::uint32_t source = 0, first = 0, count = 0;
};

// One step of the painter.
struct DrawOp {
    enum Kind : std::uint8_t { Effects, Unit, ModelRun, Triangles };

    Kind kind = ModelRun;
    std::uint8_t alpha = 255;
    const UnitR* unit = nullptr;
    SDL_Texture* texture = nullptr;      // null: the triangles have only the colours of their vertices
    std::uint32_t first = 0, count = 0;  // its effect indices, its body ranges or its vertices in `triangles`
    std::uint32_t vertexCount = 0;
};

// The paint items of a frame in their order, with neighbours merged: bodies that share a texture become one
// model run, flat pictures that share one become one op, and so do the effects that draw themselves.
class DrawList {
  public:
    void clear();
    void addEffect(std::uint32_t index);
    void addUnit(const UnitR& unit, std::uint8_t alpha);
    void addBody(const BodySource& body, std::span<const TextureRun> runs);
    void addTriangles(SDL_Texture* texture, std::span<const SDL_Vertex> vertices);
    // Ends a part of the list and returns the index after its last op. Other things are drawn between two
    // parts, so nothing is merged across.
    std::size_t endPart();

    // The end of the part that holds this op.
    std::size_t partEnd(std::size_t op) const;
    std::span<const std::uint32_t> effectsOf(const DrawOp& op) const {
        return std::span(effectIndices).subspan(op.first, op.count);
    }
    std::span<const BodyRange> rangesOf(const DrawOp& op) const {
        return std::span(ranges).subspan(op.first, op.count);
    }
    std::span<const SDL_Vertex> trianglesOf(const DrawOp& op) const {
        return std::span(triangles).subspan(op.first, op.count);
    }

    std::vector<DrawOp> ops;
    std::vector<std::uint32_t> effectIndices;
    std::vector<BodySource> sources;
    std::vector<BodyRange> ranges;
    std::vector<SDL_Vertex> triangles;

  private:
    DrawOp* openOp(DrawOp::Kind kind);

    std::vector<std::size_t> partEnds;
};

}  // namespace vh::client
