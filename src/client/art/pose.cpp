/*
 * Builds the transforms that place a model's pieces, each a matrix of nine floats by rows and an
 * origin. A piece is placed in the space of its parent, so a caller works from the root downwards
 * and hands each result to the children. The body's tilt and turn are computed apart and can serve
 * as the outermost parent.
 */
#include "client/art/pose.h"

#include "base/ascii.h"

#include <cmath>
#include <numbers>

namespace vh::client {
namespace {

using Matrix = std::array<float, 9>;

// The result applies `b` first and `a` second. `row` is the offset of a row, hence the steps of 3.
Matrix product(const Matrix& a, const Matrix& b) {
    Matrix result;
    for (std::size_t row = 0; row < 9; row += 3)
        for (std::size_t column = 0; column < 3; ++column)
            result[row + column] =
                a[row] * b[column] + a[row + 1] * b[3 + column] + a[row + 2] * b[6 + column];
    return result;
}

struct Turn {
    float sin = 0, cos = 1;

    // Most joints turn about one axis only, so most angles are zero.
    explicit Turn(float angle) {
        if (angle == 0) return;
        sin = std::sin(angle);
        cos = std::cos(angle);
    }
};

// A script turns a piece about z first, then x, then y, and counts its angles the other way round.
Matrix scriptRotation(const std::array<float, 3>& angle) {
    const Turn x(-angle[0]), y(-angle[1]), z(-angle[2]);
    // clang-format off
    return {z.cos * y.cos + z.sin * x.sin * y.sin, x.sin * y.sin * z.cos - y.cos * z.sin, y.sin * x.cos,
            z.sin * x.cos,                         z.cos * x.cos,                         -x.sin,
            z.sin * x.sin * y.cos - y.sin * z.cos, z.sin * y.sin + z.cos * x.sin * y.cos, y.cos * x.cos};
    // clang-format on
}

}  // namespace

Xform scriptTransform(const Xform& parent, const std::array<float, 3>& offset, const cob::PieceState* state) {
    ModelPoint local{offset[0], offset[1], offset[2]};
    // Script moves count x and z the other way round: offset (1, 2, 3) with position (4, 5, 6)
    // gives (-3, 7, -3).
    if (state)
        local = {local.x - state->position[0], local.y + state->position[1], local.z - state->position[2]};
    // Uses the parent's transform alone, so a piece turns about its own origin.
    const ModelPoint origin = parent(local);
    const bool turned = state && state->angle != std::array<float, 3>{};
    return {turned ? product(parent.m, scriptRotation(state->angle)) : parent.m,
            {origin.x, origin.y, origin.z}};
}

Xform modelBodyTransform(std::uint16_t pitch, std::uint16_t roll) {
    constexpr float radiansPerStep = static_cast<float>(2 * std::numbers::pi / 65536);
    // The signed cast takes the shorter way round: 49152 steps become -16384, a quarter turn. The
    // matrix applies roll before pitch.
    const Turn x(-static_cast<std::int16_t>(pitch) * radiansPerStep);
    const Turn z(-static_cast<std::int16_t>(roll) * radiansPerStep);
    return {{z.cos, -z.sin, 0, x.cos * z.sin, x.cos * z.cos, -x.sin, x.sin * z.sin, x.sin * z.cos, x.cos},
            {}};
}

Xform turnedBy(const Xform& body, float angle) {
    const Turn y(angle);
    const Xform turn{{y.cos, 0, y.sin, 0, 1, 0, -y.sin, 0, y.cos}, {}};
    // The origin is turned as well, so the body swings about the outer origin. The angle is in
    // radians.
    const ModelPoint origin = turn({body.t[0], body.t[1], body.t[2]});
    return {product(turn.m, body.m), {origin.x, origin.y, origin.z}};
}

const cob::PieceState* pieceFor(const Pose& pose, std::string_view name) {
    // The first matching name decides, even if it has no state.
    for (std::size_t i = 0; i < pose.names.size(); ++i)
        if (sameName(pose.names[i], name)) return i < pose.states.size() ? &pose.states[i] : nullptr;
    return nullptr;
}

// Searches depth first, so among equal names the first in that order is found.
std::optional<ModelPoint> pieceModelOrigin(const tdo::Object& root, const Pose& pose, const Xform& parent,
                                           std::string_view name) {
    const Xform own = scriptTransform(parent, root.offset, pieceFor(pose, root.name));
    if (sameName(root.name, name)) return ModelPoint{own.t[0], own.t[1], own.t[2]};
    for (const tdo::Object& child : root.children)
        if (const auto origin = pieceModelOrigin(child, pose, own, name)) return origin;
    return std::nullopt;
}

}  // namespace vh::client
