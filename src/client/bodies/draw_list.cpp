#include "client/bodies/draw_list.h"

namespace vh::client {

void DrawList::clear() {
    ops.clear();
    effectIndices.clear();
    sources.clear();
    ranges.clear();
    quads.clear();
    airStart.reset();
}

void DrawList::beginAir() { airStart = split(); }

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

void DrawList::addQuad(SDL_Texture* texture, const std::array<SDL_Vertex, 6>& quad) {
    const DrawOp* open = openOp(DrawOp::Quads);
    if (!open || open->texture != texture)
        ops.push_back(
            {.kind = DrawOp::Quads, .texture = texture, .first = static_cast<std::uint32_t>(quads.size())});
    quads.insert(quads.end(), quad.begin(), quad.end());
    ops.back().count += quad.size();
    ops.back().vertexCount += quad.size();
}

DrawOp* DrawList::openOp(DrawOp::Kind kind) {
    return !ops.empty() && ops.back().kind == kind && airStart != ops.size() ? &ops.back() : nullptr;
}

}  // namespace vh::client
