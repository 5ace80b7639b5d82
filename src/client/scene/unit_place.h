#pragma once

#include "client/view/moment.h"
#include "client/visuals/poses.h"
#include "client/visuals/unit_visuals.h"

namespace vh::client {

inline Rect viewRect(const Moment& m) { return {0, 0, float(m.layout.view.w), float(m.layout.view.h)}; }

// Where the origin of the unit's model is drawn.
inline ViewPoint unitFoot(const Moment& m, const UnitVisuals& visuals, const UnitR& unit) {
    const DrawnPose pose = interpPose(m, visuals, unit);
    return m.camera.project({pose.x, pose.z}, uLiftY(m, visuals, unit) + altLift(m, visuals, unit));
}

// Whether the unit, and what clings to it, is painted above everything on the ground.
inline bool isAirborne(const UnitVisuals& visuals, const UnitR& unit) {
    if (!unit.hasWings()) return false;
    const Anim* const anim = visuals.anim(unit.id);
    return !anim || anim->liftHeight > 1;
}

}  // namespace vh::client
