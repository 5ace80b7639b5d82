#pragma once

#include "client/frame/frame.h"
#include "client/frame/match_facts.h"
#include "client/view/ground.h"
#include "client/view/layout.h"
#include "client/view/view_prefs.h"
#include "client/view/viewer.h"

namespace vh::client {

// All that there is to know when something is drawn, picked or planned. It is made where it is needed and
// never stored, and nothing in it can be changed, drawn with or called.
struct Moment {
    const Frame& frame;
    float alpha;  // How far the picture is from the frame's earlier poses to its own, 0 to 1.
    const MatchFacts& facts;
    const Ground& ground;
    const Viewer& viewer;
    const ViewPrefs& prefs;
    const Camera& camera;
    Layout layout;
    std::uint64_t nowMs;

    // What the viewer knows of a ground point, as a fog_cell.
    std::uint8_t fogCellR(WorldPoint point) const {
        return projectedFogCellR({point.x, point.z - static_cast<float>(ground.cellHeight(point) / 2)});
    }
    // Returns the fog at a point of the picture. It is for what is drawn above the ground.
    std::uint8_t projectedFogCellR(WorldPoint ofPicture) const {
        return viewer.revealAll ? fog_cell::inSight : frame.projectedFogCell(ofPicture);
    }

    // Where a point on the ground is drawn.
    ViewPoint projectGround(WorldPoint point) const {
        return camera.project(point, ground.terrainLift(point));
    }
    // Whether the unit's point, without its lift, lies in the view.
    bool onScreen(const UnitR& unit) const;
    // The point of the picture at which the unit is at this tick: where a camera looks to see it.
    WorldPoint drawnPoint(const UnitR& unit) const;
    // The ground under a point of the minimap; empty beside it.
    std::optional<WorldPoint> minimapToWorld(WindowPoint point) const;
    // The point of the picture there.
    std::optional<WorldPoint> minimapToPicture(WindowPoint point) const;
};

}  // namespace vh::client
