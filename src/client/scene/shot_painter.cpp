#include "client/scene/shot_painter.h"

#include "client/art/game_art.h"
#include "client/scene/plain_shots.h"
#include "client/scene/shot_facts.h"

#include <numbers>

namespace vh::client {
namespace {

// For a sprite shot, the weapon's `color` chooses among these.
constexpr std::array shotSprites{"fx:cannonshell", "fx:plasmasm", "fx:plasmamd", "fx:ultrashell",
                                 "fx:plasmasm"};
constexpr std::uint8_t noSpriteNorShadow = 255;
constexpr int propellerTurn = 1024;  // of 65536, in a tick
constexpr int cellSide = 16;

bool hasRetailLook(const sim::Projectile& shot) {
    if (!shot.weapon || !(shot.vhSelfProp || shot.vhBallistic || shot.vhMeteor || shot.vhLineOfSight))
        return false;
    const RenderType type{shot.weapon->renderType};
    return type > RenderType::Laser && type < RenderType::Lightning;
}

ShotPose poseOf(const Moment& m, const sim::Projectile& shot) {
    return {shotPoint(m, shot), float(shot.heading * radiansPerBam), std::uint16_t(shot.pitch),
            std::uint16_t(shot.roll)};
}

// The mean of the highest and the lowest corner of the cell, as a lift.
float shadowLift(const Ground& ground, WorldPoint at) {
    const auto corner = [&](float right, float down) {
        return ground.cellHeight({at.x + right, at.z + down});
    };
    const auto [lowest, highest] =
        std::minmax({corner(0, 0), corner(cellSide, 0), corner(0, cellSide), corner(cellSide, cellSide)});
    return float((lowest + highest) / 4);
}

// The flame runs through its frames as the time of the stream runs out.
const EffectAnim::Frame* flameStreamFrame(const EffectAnim* flame, std::int64_t ticksLeft, int ticksInAll) {
    if (!flame || ticksInAll == 0) return nullptr;
    const std::int64_t count = std::ssize(flame->frames), number = count - ticksLeft * count / ticksInAll;
    return number >= 0 && number < count ? &flame->frames[number] : nullptr;
}

}  // namespace

bool ShotPainter::isPlain(const sim::Projectile& shot) { return !isLineShot(shot) && !hasRetailLook(shot); }

bool ShotPainter::isPlain(const BeamFx& beam) { return beam.model.empty() && beam.effect.empty(); }

void ShotPainter::addLine(DrawList& list, const Moment& m, const sim::Projectile& shot) {
    const sim::Weapon& weapon = *shot.weapon;
    const std::uint8_t colour = art.palette.guiToGame[weapon.color];
    lines.clear();
    if (RenderType{weapon.renderType} == RenderType::Lightning) {
        vhLightningLines(launchOf(shot), positionOf(shot), colour, lightning, lines);
    } else {
        const VhShotLine laser = shotLine(launchOf(shot), positionOf(shot), colour);
        if (weapon.color2 != 0) lines.push_back(laserEdge(laser, art.palette.guiToGame[weapon.color2]));
        lines.push_back(laser);
    }
    vertices.clear();
    for (const VhShotLine& line : lines)
        pushShotLine(vertices, m.camera, line, art.palette.color(line.colour));
    list.addTriangles(nullptr, vertices);
}

void ShotPainter::add(DrawList& list, const Moment& m, const sim::Projectile& shot) {
    if (isLineShot(shot)) return addLine(list, m, shot);
    const sim::Weapon& weapon = *shot.weapon;
    const int flown = std::max(shot.age - 1, 0);
    const std::int64_t ticksLeft = std::int64_t{shot.endTick} - shot.birthTick - flown;
    ShotPose pose = poseOf(m, shot);
    switch (const RenderType type{weapon.renderType}) {
        case RenderType::Missile:
        case RenderType::Shell:
        case RenderType::Bomb:
            addShadow(list, m, shot);
            addModel(list, models.build(m, weapon.model, ShotPart::Body, shot.ownerPlayer, pose));
            if (type != RenderType::Missile || ticksLeft <= 0) break;
            if (weapon.has(sim::WeaponFlag::Propeller))
                pose.roll = std::uint16_t(unsigned(flown) * propellerTurn);
            addModel(list, models.build(m, weapon.model, ShotPart::Exhaust, shot.ownerPlayer, pose));
            break;
        case RenderType::Sprite:
            if (weapon.color != noSpriteNorShadow) addShadow(list, m, shot);
            if (weapon.color >= shotSprites.size()) break;
            if (const EffectAnim* ball = art.effectFor(shotSprites[weapon.color]))
                addSprite(list, ball->frames[flown % ball->frames.size()], pose.at, m.camera.zoom);
            break;
        case RenderType::FlameStream:
            if (const auto* frame =
                    flameStreamFrame(art.effectFor("fx:flamestream"), ticksLeft, weapon.weaponTimer))
                addSprite(list, *frame, pose.at, m.camera.zoom);
            break;
        case RenderType::Laser:
        case RenderType::Lightning:
        case RenderType::Unseen:
            break;  // lines, if anything at all
    }
}

void ShotPainter::addShadow(DrawList& list, const Moment& m, const sim::Projectile& shot) {
    const EffectAnim* const shadow = art.effectFor("fx:shadow");
    if (!shadow) return;
    const sim::Point3 step = stepOf(shot);
    const WorldPoint below = pictureOf({shot.x, {}, shot.z}, {step[0], {}, step[2]}, m.alpha);
    // As dark as those of units: a solid spot would look like a second, black shot.
    addSprite(list, shadow->frames.front(), m.camera.project(below, shadowLift(m.ground, below)),
              m.camera.zoom, shadowStrength);
}

void ShotPainter::drawPlain(const Moment& m, const sim::Projectile& shot) {
    if (!shot.weapon) return drawBareShot(gpu, m, shot);
    const sim::Weapon& weapon = *shot.weapon;
    if (weapon.look.glow > 0) drawShotGlow(gpu, m, shot);

    const float seconds = float(shot.age) * tickSeconds;
    const float spin = seconds * float(weapon.spin[1] * radiansPerBam);
    const ShotPose pose = hasHeight(shot)
                              ? poseOf(m, shot)
                              : ShotPose{arcPoint(m, shot, float(shot.life) * tickSeconds),
                                         std::atan2(shot.flatVX.toFloat(), shot.flatVZ.toFloat()) - spin};
    if (!weapon.model.empty())
        return art.painter.draw(models.build(m, weapon.model, ShotPart::Whole, shot.ownerPlayer, pose));

    const EffectAnim* const sprite = weapon.look.sprite.empty() ? nullptr : art.effectFor(weapon.look.sprite);
    if (!sprite) return drawBareShot(gpu, m, shot);
    if (const EffectAnim::Frame* frame = frameAfter(sprite, sprite->loop, shot.age)) {
        const Rect place = spriteRect(*frame, pose.at, m.camera.zoom);
        const PagePicture& picture = frame->picture;
        SDL_RenderCopyExF(gpu.renderer(), picture.texture, &picture.texels, &place,
                          spin * 180 / std::numbers::pi, nullptr, SDL_FLIP_NONE);
    }
}

void ShotPainter::add(DrawList& list, const Moment& m, const BeamFx& beam) {
    const float way = shareOf(beam.age, beam.life);
    const WorldPoint head = headOf(beam);
    const float aboveGround = std::lerp(beam.startLift, beam.endLift, way) + (beam.model.empty() ? 12 : 8);
    const float lift =
        beam.startPos && beam.endPos
            ? std::lerp((*beam.startPos)[1].toFloat(), (*beam.endPos)[1].toFloat(), way) * heightRise
            : m.ground.terrainLift(head) + aboveGround;
    const ViewPoint at = m.camera.project(head, lift);
    if (!beam.model.empty())
        return addModel(list,
                        models.build(m, beam.model, ShotPart::Whole, beam.owner,
                                     {at, std::atan2(beam.endX - beam.startX, beam.endZ - beam.startZ)}));
    const EffectAnim* const effect = art.effectFor(beam.effect);
    if (const auto* frame =
            frameAfter(effect, effect && effect->loop, std::uint32_t(beam.age * ticksPerSecond)))
        addSprite(list, *frame, at, m.camera.zoom);
}

}  // namespace vh::client
