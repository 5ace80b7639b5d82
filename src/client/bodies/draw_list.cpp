#include "client/bodies/draw_list.h"

#include <algorithm>

namespace vh::client {

void DrawList::clear() {
    ops.clear();
    effectIndices.clear();
    sources.clear();
    ranges.clear();
    triangles.clear();
    partEnds.clear();
}

void DrawList::addEffect(std::uint32_t index) {
    if (!openOp(DrawOp::Effects))
        ops.push_back({.kind = DrawOp::Effects, .first = static_cast<std::uint32_t>(effectIndices.size())});
    effectIndices.push_back(index);
    ++ops.back().count;
}

void DrawList::addUnit(const UnitR& unit, std::uint8_t alpha) {
    ops.push_back({.kind = DrawOp::Unit, .alpha = alpha, .unit = &unit});
}

void DrawList::addBody(const BodySource& body, std::span<const TextureRun> runs) {
    BodyRange range{static_cast<std::uint32_t>(sources.size())};
    sources.push_back(body);
    for (const TextureRun& run : runs) {
        range = {range.source, range.first + range.count, run.count};
        if (!run.texture) continue;
        const DrawOp* open = openOp(DrawOp::ModelRun);
        if (!open || open->texture != run.texture)
            ops.push_back({.texture = run.texture, .first = static_cast<std::uint32_t>(ranges.size())});
        ranges.push_back(range);
        ++ops.back().count;
        ops.back().vertexCount += run.count;
    }
}

void DrawList::addTriangles(SDL_Texture* texture, std::span<const SDL_Vertex> vertices) {
    if (vertices.empty()) return;
    const DrawOp* open = openOp(DrawOp::Triangles);
    if (!open || open->texture != texture)
        ops.push_back({.kind = DrawOp::Triangles,
                       .texture = texture,
                       .first = static_cast<std::uint32_t>(triangles.size())});
    triangles.insert(triangles.end(), vertices.begin(), vertices.end());
    ops.back().count += vertices.size();
    ops.back().vertexCount += vertices.size();
}

std::size_t DrawList::endPart() { return partEnds.emplace_back(ops.size()); }

std::size_t DrawList::partEnd(std::size_t op) const {
    const auto end = std::ranges::upper_bound(partEnds, op);
    return end == partEnds.end() ? ops.size() : *end;
}

DrawOp* DrawList::openOp(DrawOp::Kind kind) {
    const std::size_t partStart = partEnds.empty() ? 0 : partEnds.back();
    return ops.size() > partStart && ops.back().kind == kind ? &ops.back() : nullptr;
}

}  // namespace vh::client
