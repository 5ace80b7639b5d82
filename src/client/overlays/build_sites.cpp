/*
 * Works out where the building to be placed is drawn and whether each position is good, and where
 * queued builds stand. `findGhosts` picks one of three sources, a dragged line, a metal box or the
 * single point under the pointer, and the first that applies wins. Sites that the builder has
 * queued count as taken where the new order would come behind them.
 */
#include "client/overlays/build_sites.h"

#include "client/orders/box_plan.h"
#include "client/orders/build_line.h"

namespace vh::client {

bool draggingMetalBox(const Moment& m, const Control& control, const Pointer& pointer) {
    return control.metalDrag && areaBoxAt(m, *control.metalDrag, pointer.pointerView);
}

// A site that overlaps one in the builder's queue is free only until that one is built.
static bool isQueuedThere(const UnitR* builder, const sim::UnitType& type, WorldPoint at) {
    // Without a builder nothing is queued. Orders for mobile units are passed over, since their
    // site does not stay occupied.
    return builder && std::ranges::any_of(builder->orders, [&](const RenderOrder& order) {
               return order.hasSite && !isMobile(*order.buildType) &&
                      overlap(siteOf(type, at), siteOf(*order.buildType, toWorld(order.x2, order.z2)));
           });
}

void findGhosts(const Moment& m, const Control& control, const Pointer& pointer, bool appends,
                Placement& placement, std::vector<Ghost>& ghosts) {
    // Clearing comes before the early return, so no old ghosts remain once nothing is armed.
    ghosts.clear();
    if (!control.armedBuild) return;
    const sim::UnitType& type = *control.armedBuild;
    const UnitR* const builder = m.frame.unit(placement.placementBuilderId());
    const WorldPoint pointed = m.ground.pickWorld(m.camera, pointer.pointerView);
    if (control.lineDrag) {
        for (const WorldPoint at : buildLinePositions(type, control.lineSpacing, control.lineStart, pointed))
            ghosts.push_back(
                {at, !isQueuedThere(builder, type, at) && (placement.canPlacePreview(m, type, at) ||
                                                           placement.placePreviewClearable(m, type, at))});
    } else if (draggingMetalBox(m, control, pointer)) {
        for (const metalspots::Spot& spot :
             placement.metalBoxSpots(m, type, control.metalDrag->ground, pointed))
            ghosts.push_back({{spot.x, spot.z}});
    } else if (m.layout.inView(pointer.pointerRaw, m.camera) &&
               !control.hudRects.coverWorldAt(pointer.pointerRaw)) {
        const std::optional<WorldPoint> spot = placement.snapToMetal(m, type, pointed);
        // Without a spot the ghost is still drawn at the pointer, but the test below marks it as
        // not fitting.
        const WorldPoint at = snapPlacement(type, spot.value_or(pointed));
        // A queued site is in the way only if the new order is appended. Types that snap to metal
        // are exempt.
        const bool isTaken = appends && !placement.snapsToMetal(m, type) && isQueuedThere(builder, type, at);
        ghosts.push_back({at, spot && !isTaken && placement.ghostFits(m, type, at)});
    }
}

// An order without a site holds the point from which the builder works, in front of the building.
WorldPoint queuedBuildSpot(const RenderOrder& order) {
    if (order.hasSite) return toWorld(order.x2, order.z2);
    const WorldPoint stand = toWorld(order.x, order.z);
    // For a footprint of 4 the spot lies 8 * 4 + 24 = 56 map units from the stand, towards smaller
    // z.
    return {stand.x, stand.z - 8 * float(order.buildType->footprintZ) - 24};
}

bool firstOrderIsBegun(const Frame& frame, const UnitR& builder) {
    const UnitR* const site = frame.unit(builder.helpTarget);
    // The builder may be helping at some other site, so the type must match its first order. The
    // empty test guards `front()`.
    return site && site->underConstruction && !builder.orders.empty() &&
           site->type == builder.orders.front().buildType;
}

}  // namespace vh::client
