#pragma once

#include "client/overlays/order_trails.h"
#include "client/overlays/previews.h"
#include "client/overlays/range_rings.h"
#include "client/overlays/unit_badges.h"
#include "client/overlays/unit_markers.h"
#include "client/overlays/unit_spots.h"
#include "ui/gfx/events.h"

namespace vh::client {

class OrderIssuer;
class Scene;

// What the interface draws into the world: marks on units, ranges, orders and previews. One picture calls the
// functions in the order in which they stand here. Main thread only.
class Overlays {
  public:
    Overlays(Gpu& gpu, GameArt& art, const CursorSet& cursors, const Control& control, const Pointer& pointer,
             const Features& features, const Effects& effects, const UnitVisuals& visuals, Scene& scene,
             OrderIssuer& orders, ThreadPool& pool);

    // Between the ground and the air.
    void dots(const Moment& m);
    void queuedGhosts(const Moment& m) { previews.drawQueuedGhosts(m); }

    // Over the fog. `pointed` is the unit under the pointer, or null.
    void blips(const Moment& m, const UnitR* pointed);
    void outlines(const Moment& m);
    // Trails, ranges and destinations: with Shift those of the selection. While the player types, it shows no
    // ranges.
    void orders(const Moment& m, const Held& held, bool typing);
    void badges(const Moment& m);
    void obstacles(const Moment& m);
    void hand(const Moment& m);

    // Gives back memory that has not been needed for some seconds.
    void trim(std::uint64_t nowMs);

  private:
    const Control& control;
    const Pointer& pointer;
    const Scene& scene;
    Placement& placement;
    std::vector<Ghost> ghosts;
    UnitMarkers markers;
    UnitBadges unitBadges;
    OrderTrails trails;
    RangeRings rings;
    UnitSpots spots;
    SiteBoxes boxes;
    Previews previews;
    render::RetainedLists retained;
};

}  // namespace vh::client
