#include "client/bodies/unit_geom.h"

#include "ui/gfx/points.h"

namespace vh::client {

bool BodyLook::operator==(const BodyLook& other) const {
    return reveal == other.reveal && seconds == other.seconds && ::operator==(tint, other.tint) &&
           tintStrength == other.tintStrength && alpha == other.alpha;
}

void UnitGeom::clear() {
    key = {};
    changed = ran = pending = 0;
    special = mayBeDistant = behindWall = nanoframe = shadowPending = false;
    cost = firstCost;
    vertices.clear();
    runs.clear();
    sources.clear();
    impostor.texture = nullptr;
    nano.pixels.clear();
    shadow.clear();
    shadowPage = nullptr;
}

std::size_t UnitGeom::bytes() const {
    const auto sum = [](const auto&... lists) { return ((lists.capacity() * sizeof(lists[0])) + ...); };
    return sizeof(UnitGeom) + sum(pieceStates, textureFrames, binding, vertices, runs, sources, nano.pixels,
                                  shadow.opaque, shadow.masked, shadow.runs);
}

}  // namespace vh::client
