#include "client/view/moment.h"

#include <cmath>

namespace vh::client {

bool Moment::onScreen(const UnitR& unit) const {
    const ViewPoint at = camera.project(unit.point());
    return at.x >= 0 && at.y >= 0 && at.x <= static_cast<float>(layout.view.w) &&
           at.y <= static_cast<float>(layout.view.h);
}

WorldPoint Moment::drawnPoint(const UnitR& unit) const {
    const WorldPoint at = unit.point();
    if (unit.corpseShown && unit.hasSink) return {at.x, at.z - std::floor(unit.sinkDepth * heightRise)};
    if (unit.type->canFly) return {at.x, at.z - unit.altitude * heightRise};
    return {at.x, at.z - ground.terrainLift(at) + ground.waterSink(unit.type, at)};
}

std::optional<WorldPoint> Moment::minimapToPicture(WindowPoint point) const {
    const Rect map = layout.minimapRect(camera);
    if (!map.holds(point)) return std::nullopt;
    return WorldPoint{(point.x - map.x) / map.w * camera.visW, (point.y - map.y) / map.h * camera.visH};
}

std::optional<WorldPoint> Moment::minimapToWorld(WindowPoint point) const {
    const std::optional<WorldPoint> drawn = minimapToPicture(point);
    return drawn ? std::optional(ground.groundAt(*drawn)) : std::nullopt;
}

}  // namespace vh::client
