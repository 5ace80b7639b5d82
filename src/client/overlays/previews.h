#pragma once

#include "client/orders/order_trail.h"
#include "client/overlays/site_boxes.h"

namespace vh::client {

class Bodies;

// What would come of the click or the drag that the player has in hand, and the buildings that he has queued.
class Previews {
  public:
    Previews(Gpu& target, Bodies& models, SiteBoxes& footprints, const Control& hand, const Pointer& mouse,
             const Features& onTheMap)
        : gpu(target), bodies(models), boxes(footprints), control(hand), pointer(mouse), features(onTheMap) {}

    void drawQueuedGhosts(const Moment& m);
    void drawPlacement(const Moment& m, std::span<const Ghost> ghosts);
    // The box of an area order, or else that of a selection.
    void drawDrag(const Moment& m);

  private:
    void drawGhost(const Moment& m, const sim::UnitType& type, const Ghost& ghost);
    void drawLabel(const Moment& m, std::string_view text, float x, float y);
    void markReclaimables(const Moment& m, WorldPoint from, WorldPoint to);

    Gpu& gpu;
    Bodies& bodies;
    SiteBoxes& boxes;
    const Control& control;
    const Pointer& pointer;
    const Features& features;
    std::vector<OrderTrailTarget> reclaimables;
};

}  // namespace vh::client
