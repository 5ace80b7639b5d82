#include "client/visuals/poses.h"

#include "client/art/mesh.h"
#include "client/sound/emotes.h"
#include "client/view/moment.h"
#include "client/visuals/unit_visuals.h"

#include <cmath>
#include <numbers>

namespace vh::client {

namespace {

bool glides(const Moment& m, const UnitR& unit) { return m.prefs.smoothMotion && unit.interpolate; }

bool isSunk(const UnitR& unit) { return unit.corpseShown && unit.hasSink; }

DrawnPose ownPose(const Moment& m, const UnitR& unit) {
    const DrawnPose now{unit.x + unit.swapX, unit.z + unit.swapZ, unit.heading};
    if (!glides(m, unit)) return now;
    constexpr float halfTurn = std::numbers::pi_v<float>;
    float turn = unit.heading - unit.fromHeading;
    if (std::abs(turn) > halfTurn) turn = std::remainder(turn, 2 * halfTurn);
    const float x = unit.fromX + unit.fromSwapX, z = unit.fromZ + unit.fromSwapZ;
    return {x + (now.x - x) * m.alpha, z + (now.z - z) * m.alpha, unit.fromHeading + turn * m.alpha};
}

sim::Bam turnedFurther(std::int16_t angle, float radians) {
    return static_cast<sim::Bam>(angle + std::lround(radians / radiansPerBam));
}

// The ground line that a flyer follows, in units of height.
float flyerDatum(const Moment& m, const UnitVisuals& visuals, const UnitR& unit) {
    const Anim* const anim = visuals.anim(unit.id);
    return anim && anim->liftValid ? anim->liftGround : m.ground.flyerGround(unit.point());
}

// The transport on whose hook or arm the unit hangs, or null.
const UnitR* transportOf(const Moment& m, const UnitVisuals& visuals, const UnitR& unit) {
    const UnitR* const carrier = padPiecePose(m, visuals, unit).carrier;
    return carrier && carrier->type->canLoad ? carrier : nullptr;
}

bool moves(const Moment& m, const UnitR& unit, Emote emote) {
    return takesPart(unit, emote) && runningEmote(m, unit.owner) == emote;
}

}  // namespace

PadPose padPiecePose(const Moment& m, const UnitVisuals& visuals, const UnitR& unit) {
    const UnitR* const carrier = unit.carrierPiece >= 0 ? m.frame.unit(unit.carrierId) : nullptr;
    if (!carrier || carrier->carrierPiece >= 0) return {};
    const Anim* const anim = visuals.anim(carrier->id);
    const auto piece = static_cast<std::size_t>(unit.carrierPiece);
    return {carrier, anim && piece < anim->vm.pieces().size() ? &anim->vm.pieces()[piece] : nullptr};
}

DrawnPose interpPose(const Moment& m, const UnitVisuals& visuals, const UnitR& unit) {
    DrawnPose pose = ownPose(m, unit);
    if (const auto [carrier, piece] = padPiecePose(m, visuals, unit); carrier)
        pose.heading = ownPose(m, *carrier).heading + (piece ? piece->angle[1] : 0);
    return pose;
}

Attitude bodyAttitude(const Moment& m, const UnitVisuals& visuals, const UnitR& unit) {
    const auto [carrier, piece] = padPiecePose(m, visuals, unit);
    const UnitR& body = carrier ? *carrier : unit;
    if (!piece) return {static_cast<sim::Bam>(body.pitch), static_cast<sim::Bam>(body.roll)};
    return {turnedFurther(body.pitch, piece->angle[0]), turnedFurther(body.roll, piece->angle[2])};
}

float uLiftY(const Moment& m, const UnitVisuals& visuals, const UnitR& unit) {
    if (isSunk(unit)) return std::floor(unit.sinkDepth * heightRise);
    if (unit.hasWings()) return flyerDatum(m, visuals, unit) * heightRise;
    if (const UnitR* const transport = transportOf(m, visuals, unit)) {
        const float above =
            sim::Fixed::fromRaw(unit.fixY).toFloat() - sim::Fixed::fromRaw(transport->fixY).toFloat();
        return uLiftY(m, visuals, *transport) + above * heightRise;
    }
    const DrawnPose pose = ownPose(m, unit);
    return m.ground.terrainLift({pose.x, pose.z}) - m.ground.waterSink(unit.type, {pose.x, pose.z});
}

float altLift(const Moment& m, const UnitVisuals& visuals, const UnitR& unit) {
    if (!unit.hasWings()) {
        const UnitR* const transport = transportOf(m, visuals, unit);
        return transport ? altLift(m, visuals, *transport) : 0;
    }
    const Anim* const anim = visuals.anim(unit.id);
    if (!anim) return static_cast<float>(unit.type->cruiseAlt) * heightRise;
    const float stillToClimb = glides(m, unit) ? anim->climb * (1 - m.alpha) : 0;
    return (anim->liftHeight - stillToClimb) * heightRise;
}

ViewPoint unitScreen(const Moment& m, const UnitVisuals& visuals, const UnitR& unit) {
    constexpr float bodyLift = 12;
    const DrawnPose pose = ownPose(m, unit);
    return m.camera.project({pose.x, pose.z},
                            uLiftY(m, visuals, unit) + altLift(m, visuals, unit) + bodyLift);
}

std::optional<PiecePlace> pieceWorldFx(const Moment& m, const UnitVisuals& visuals, const UnitR& unit,
                                       std::string_view pieceName) {
    const Anim* const anim = visuals.anim(unit.id);
    if (!anim) return std::nullopt;
    const Attitude tilt = bodyAttitude(m, visuals, unit);
    const DrawnPose pose = interpPose(m, visuals, unit);
    const Xform body = turnedBy(modelBodyTransform(tilt.pitch, tilt.roll), -pose.heading);
    const std::optional<ModelPoint> origin =
        pieceModelOrigin(visuals.model(unit.id)->model.root, anim->pose(), body, pieceName);
    if (!origin) return std::nullopt;
    return PiecePlace{pose.x + origin->x, pose.z,
                      origin->z + origin->y * heightRise + altLift(m, visuals, unit)};
}

bool dancing(const Moment& m, const UnitR& unit) { return moves(m, unit, Emote::Disco); }

bool headbanging(const Moment& m, const UnitR& unit) { return moves(m, unit, Emote::Headbang); }

}  // namespace vh::client
