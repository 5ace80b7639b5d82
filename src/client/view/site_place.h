#pragma once

#include "client/view/moment.h"

namespace vh::client {

// Where the middle of a building will be drawn once it stands there: on the ground, or afloat.
inline ViewPoint projectSite(const Moment& m, const sim::UnitType& type, WorldPoint point) {
    return m.camera.project(point, m.ground.terrainLift(point) - m.ground.waterSink(&type, point));
}

}  // namespace vh::client
