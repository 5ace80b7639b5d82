#pragma once

#include "data/models/tdo.h"
#include "data/scripts/vm.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace vh::client {

// A point in model space: x across, y up, z along the ground.
struct ModelPoint {
    float x = 0, y = 0, z = 0;
};

// Maps a point v of a piece to m * v + t. The matrix is stored row by row.
struct Xform {
    std::array<float, 9> m{1, 0, 0, 0, 1, 0, 0, 0, 1};
    std::array<float, 3> t{};

    ModelPoint operator()(ModelPoint v) const {
        return {m[0] * v.x + m[1] * v.y + m[2] * v.z + t[0], m[3] * v.x + m[4] * v.y + m[5] * v.z + t[1],
                m[6] * v.x + m[7] * v.y + m[8] * v.z + t[2]};
    }
};

// What a unit script has done to a model. State i belongs to the piece called names[i], in lower case. The
// empty pose is the model at rest. Both lists are borrowed.
struct Pose {
    std::span<const std::string> names;
    std::span<const cob::PieceState> states;
};

// The transform of a piece that hangs at `offset` under `parent`. A null state leaves the piece at rest.
Xform scriptTransform(const Xform& parent, const std::array<float, 3>& offset, const cob::PieceState* state);

// Tilts a body about its x axis and its z axis. A full turn is 65,536. The heading is no part of it.
Xform modelBodyTransform(std::uint16_t pitch, std::uint16_t roll);

// Turns `body` about the vertical axis by `angle` radians, which takes a model into view space.
Xform turnedBy(const Xform& body, float angle);

// The state of the piece with this name, in any letter case, or null when the script does not know it.
const cob::PieceState* pieceFor(const Pose& pose, std::string_view name);

// Where the first piece with this name lies under `pose`. The result is empty when there is no such piece.
std::optional<ModelPoint> pieceModelOrigin(const tdo::Object& root, const Pose& pose, const Xform& parent,
                                           std::string_view name);

}  // namespace vh::client
