#pragma once

#include "client/scene/sprites.h"
#include "client/view/moment.h"
#include "client/visuals/effect_records.h"
#include "sim/types/weapon.h"

#include <algorithm>
#include <cmath>

// What the collecting and the drawing of shots and beams must agree on.
namespace vh::client {

// The key `rendertype` of a weapon.
enum class RenderType : std::uint8_t { Laser, Missile, Unseen, Shell, Sprite, FlameStream, Bomb, Lightning };

inline sim::Point3 positionOf(const sim::Projectile& shot) { return {shot.x, shot.y, shot.z}; }

inline sim::Point3 launchOf(const sim::Projectile& shot) {
    return {shot.launchX, shot.launchY, shot.launchZ};
}

// A shot without a height only has a point on the ground, and is drawn on an arc that is made up for it.
inline bool hasHeight(const sim::Projectile& shot) {
    return shot.vhLineOfSight || shot.guided || shot.ballistic;
}

inline WorldPoint groundPointOf(const sim::Projectile& shot) {
    return hasHeight(shot) ? WorldPoint{shot.x.toFloat(), shot.z.toFloat()}
                           : WorldPoint{shot.flatX.toFloat(), shot.flatZ.toFloat()};
}

inline bool isLineShot(const sim::Projectile& shot) {
    if (!shot.vhLineOfSight || !shot.weapon) return false;
    const RenderType type{shot.weapon->renderType};
    return type == RenderType::Laser || type == RenderType::Lightning;
}

inline bool isInSight(const Moment& m, const sim::Projectile& shot) {
    return fog_cell::inSight == (hasHeight(shot) ? m.projectedFogCellR(pictureOf(positionOf(shot)))
                                                 : m.fogCellR(groundPointOf(shot)));
}

// The way that the shot has made in the presented tick.
inline sim::Point3 stepOf(const sim::Projectile& shot) {
    return shot.age > 1 ? sim::Point3{shot.vx, shot.vy, shot.vz} : sim::Point3{};
}

// Where a shot with a height is drawn. Like the units, it is on its way from the last tick's place.
inline ViewPoint shotPoint(const Moment& m, const sim::Projectile& shot) {
    return m.camera.project(pictureOf(positionOf(shot), stepOf(shot), m.alpha));
}

inline float shareOf(float age, float life) { return std::clamp(age / std::max(life, 0.001F), 0.0F, 1.0F); }

inline WorldPoint headOf(const BeamFx& beam) {
    const float way = shareOf(beam.age, beam.life);
    return {std::lerp(beam.startX, beam.endX, way), std::lerp(beam.startZ, beam.endZ, way)};
}

}  // namespace vh::client
