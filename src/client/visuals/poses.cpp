#include "client/visuals/poses.h"

#include "client/art/mesh.h"
#include "client/sound/emotes.h"
#include "client/view/moment.h"
#include "client/visuals/unit_visuals.h"

#include <cmath>
#include <numbers>

namespace vh::client {

namespace {

DrawnPose ownPose(const Moment& m, const UnitR& unit) {
    const DrawnPose now{unit.x + unit.swapX, unit.z + unit.swapZ, unit.heading};
    if (!m.prefs.smoothMotion || !unit.interpolate) return now;
    constexpr float kHalfTurn = std::numbers::pi_v<float>;
    float turn = unit.heading - unit.fromHeading;
    if (std::abs(turn) > kHalfTurn) turn = std::remainder(turn, 2 * kHalfTurn);
    const float x = unit.fromX + unit.fromSwapX, z = unit.fromZ + unit.fromSwapZ;
    return {x + (now.x - x) * m.alpha, z + (now.z - z) * m.alpha, unit.fromHeading + turn * m.alpha};
}

sim::Bam turnedFurther(std::int16_t angle, float radians) {
    return static_cast<sim::Bam>(angle + std::lround(radians / radiansPerBam));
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

float flyerDatum(const Moment& m, const UnitVisuals& visuals, const UnitR& unit) {
    const Anim* const anim = visuals.anim(unit.id);
    return anim && anim->liftValid ? anim->liftGround : m.ground.flyerGround(unit.point());
}

float altLift(const UnitVisuals& visuals, const UnitR& unit) {
    if (!unit.type->canFly) return 0;
    const Anim* const anim = visuals.anim(unit.id);
    return (anim ? anim->liftHeight : static_cast<float>(unit.type->cruiseAlt)) * heightRise;
}

float uLiftY(const Moment& m, const UnitVisuals& visuals, const UnitR& unit) {
    if (unit.corpseShown && unit.hasSink) return std::floor(unit.sinkDepth * heightRise);
    if (unit.type->canFly) return flyerDatum(m, visuals, unit) * heightRise;
    return m.ground.terrainLift(unit.point()) - m.ground.waterSink(unit.type, unit.point());
}

ViewPoint unitScreen(const Moment& m, const UnitVisuals& visuals, const UnitR& unit) {
    constexpr float kBodyLift = 12;
    const DrawnPose pose = ownPose(m, unit);
    return m.camera.project({pose.x, pose.z}, uLiftY(m, visuals, unit) + altLift(visuals, unit) + kBodyLift);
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
    return PiecePlace{pose.x + origin->x, pose.z, origin->z + (origin->y + anim->liftHeight) * heightRise};
}

bool dancing(const Moment& m, const UnitR& unit) { return moves(m, unit, Emote::Disco); }

bool headbanging(const Moment& m, const UnitR& unit) { return moves(m, unit, Emote::Headbang); }

}  // namespace vh::client
