#include "sim/types/model_facts.h"

#include "base/ascii.h"
#include "data/models/tdo.h"
#include "data/scripts/cob.h"

#include <algorithm>

namespace vh::sim {
namespace {

using Point = std::array<std::int64_t, 3>;  // sums of file values may leave 32 bits

Point sum(const Point& a, const std::array<std::int32_t, 3>& b) {
    return {a[0] + b[0], a[1] + b[1], a[2] + b[2]};
}

std::int64_t topOf(const tdo::Object& piece, std::int64_t parentHeight) {
    const std::int64_t height = parentHeight + piece.rawOffset[1];
    std::int64_t top = 0;
    for (const auto& vertex : piece.rawVertices) top = std::max(top, height + vertex[1]);
    for (const tdo::Object& child : piece.children) top = std::max(top, topOf(child, height));
    return top;
}

std::int32_t scriptPiece(const cob::File* script, std::string_view name) {
    if (!script) return -1;
    const auto found = std::ranges::find_if(
        script->pieces, [name](const std::string& piece) { return sameName(piece, name); });
    return found == script->pieces.end() ? -1 : static_cast<std::int32_t>(found - script->pieces.begin());
}

void addPieces(const tdo::Object& piece, std::int32_t parent, const cob::File* script,
               std::vector<RetailModelPiece>& pieces) {
    const auto index = static_cast<std::int32_t>(pieces.size());
    RetailModelPiece& added = pieces.emplace_back();
    added.offset = piece.rawOffset;
    added.parent = parent;
    added.script = scriptPiece(script, piece.name);
    added.vertexCount = static_cast<std::int32_t>(piece.rawVertices.size());
    std::copy_n(piece.rawVertices.begin(), std::min<std::size_t>(piece.rawVertices.size(), 2),
                added.firstVertices.begin());
    for (const tdo::Object& child : piece.children) addPieces(child, index, script, pieces);
}

// The plate under a unit is the polygon that selects it. The first piece that has one decides.
bool findPlate(const tdo::Object& piece, const Point& parent, ModelFacts& facts) {
    const Point at = sum(parent, piece.rawOffset);
    if (piece.selectionPrimitive >= 0 &&
        static_cast<std::size_t>(piece.selectionPrimitive) < piece.primitives.size()) {
        std::int64_t minX = INT64_MAX, maxX = INT64_MIN, minZ = INT64_MAX, maxZ = INT64_MIN;
        int corners = 0;
        for (const std::uint16_t index :
             piece.primitives[static_cast<std::size_t>(piece.selectionPrimitive)].indices) {
            if (index >= piece.rawVertices.size()) continue;
            // Heights are sampled half a turn from where the model is drawn.
            const Point corner = sum(at, piece.rawVertices[index]);
            minX = std::min(minX, -corner[0]), maxX = std::max(maxX, -corner[0]);
            minZ = std::min(minZ, -corner[2]), maxZ = std::max(maxZ, -corner[2]);
            ++corners;
        }
        if (corners >= 4) {
            facts.standOn(saturate32(minX), saturate32(maxX), saturate32(minZ), saturate32(maxZ));
            return true;
        }
    }
    return std::ranges::any_of(piece.children,
                               [&](const tdo::Object& child) { return findPlate(child, at, facts); });
}

}  // namespace

void ModelFacts::standOn(std::int32_t minX, std::int32_t maxX, std::int32_t minZ, std::int32_t maxZ) {
    groundSupport = {{{minX, minZ}, {maxX, minZ}, {maxX, maxZ}, {minX, maxZ}}};
    hasGroundSupport = true;
}

std::int16_t ModelFacts::modelTopUnits() const { return static_cast<std::int16_t>(modelTop >> 16); }

std::uint8_t ModelFacts::eyeHeight() const {
    return static_cast<std::uint8_t>(std::clamp<int>(modelTopUnits(), 0, 255));
}

std::int32_t retailModelTop(const tdo::Model& model) { return saturate32(topOf(model.root, 0)); }

ModelFacts factsOf(const tdo::Model& model, const cob::File* script) {
    ModelFacts facts;
    facts.modelTop = retailModelTop(model);
    addPieces(model.root, -1, script, facts.modelPieces);
    findPlate(model.root, {}, facts);
    return facts;
}

}  // namespace vh::sim
