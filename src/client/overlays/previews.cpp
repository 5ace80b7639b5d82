/*
 * Shows the likely result of the player's current click or drag: ghosts with a label, a box for
 * area orders or selection, and marks on what would be reclaimed. It only reads the control and
 * pointer state and decides from it which preview applies. The ghosts of the armed building are
 * handed in, while those of queued buildings are gathered here from the builders' orders.
 */
#include "client/overlays/previews.h"

#include "client/bodies/bodies.h"
#include "client/orders/box_plan.h"
#include "client/orders/selection.h"
#include "client/overlays/reclaimables.h"
#include "client/scene/unit_place.h"
#include "client/view/site_place.h"
#include "ui/text/text.h"

#include <algorithm>

namespace vh::client {
namespace {

constexpr float labelSize = 1.8F;

// The press from which an area order is being dragged, if any.
const DragStart* areaDragOf(const Control& control) {
    // A right press comes before an armed order. The result points into `control`, so it holds
    // only as long as that press does.
    if (control.rightPress) return &*control.rightPress;
    return control.pressPending && control.armedPress && allowsBox(control.armedOrder) ? &control.press
                                                                                       : nullptr;
}

}  // namespace

void Previews::drawQueuedGhosts(const Moment& m) {
    // A ghost made from a point alone keeps `fits` at true, so queued buildings get the allowed
    // tint.
    forEachQueuedBuild(m.frame, hudPlayer(control, m.frame, m.viewer),
                       [&](const sim::UnitType& type, WorldPoint at) { drawGhost(m, type, {at}); });
}

void Previews::drawPlacement(const Moment& m, std::span<const Ghost> ghosts) {
    if (!control.armedBuild) return;
    const sim::UnitType& type = *control.armedBuild;
    for (const Ghost& ghost : ghosts) drawGhost(m, type, ghost);
    boxes.drawGhostBoxes(m, type, ghosts);

    const ViewPoint mouse = pointer.pointerView;
    // Only one of the three is shown: a line drag hides the building's name even when it has no
    // gap to display.
    if (control.lineDrag) {
        if (control.lineSpacing > 0 || control.lineSpacingShown > 0)
            drawLabel(m, "GAP " + std::to_string(control.lineSpacing), mouse.x + 18, mouse.y - 34);
    } else if (draggingMetalBox(m, control, pointer)) {
        fill(gpu, dragBox(m, *control.metalDrag, mouse), {255, 220, 90, 40});
        outline(gpu, dragBox(m, *control.metalDrag, mouse), {255, 220, 90, 220});
    } else if (!ghosts.empty()) {
        // At the top of the view it moves down over the building, or the resource bar would hide it.
        const ViewPoint at = projectSite(m, type, ghosts.front().at);
        // Centred over the site and clear of its upper edge: with a footprintZ of 4 at zoom 1, the
        // label starts 8 * 4 + 20 = 52 pixels above the middle.
        drawLabel(
            m, type.displayName, at.x - uiTextWidth(type.displayName, labelSize) / 2,
            std::max(m.layout.overscrollTop() + 8, at.y - 8 * float(type.footprintZ) * m.camera.zoom - 20));
    }
}

void Previews::drawDrag(const Moment& m) {
    const DragStart* const area = areaDragOf(control);
    const ViewPoint mouse = pointer.pointerView;
    // An area drag that is still too small for a box draws nothing; the `!area` below keeps it
    // from showing as a selection box.
    if (area && areaBoxAt(m, *area, mouse)) {
        fill(gpu, dragBox(m, *area, mouse), {255, 170, 40, 40});
        outline(gpu, dragBox(m, *area, mouse), {255, 190, 70, 220});
        // Targets are marked for a right drag or an armed reclaim order, and only if the selection
        // has a unit that can reclaim.
        const bool clears = control.rightPress || control.armedOrder == ArmedOrder::Reclaim;
        if (clears && haveReclaimer(m, control.selection))
            markReclaimables(m, area->ground, m.ground.pickWorld(m.camera, mouse));
    } else if (!area && control.pressPending && isSelectionBox(m, control)) {
        outline(gpu, dragBox(m, control.press, control.dragPoint), {120, 255, 150, 255});
    }
}

void Previews::drawGhost(const Moment& m, const sim::UnitType& type, const Ghost& ghost) {
    bodies.drawGhostAt(m, type, ghost.at, ghost.fits ? GhostTint::Allowed : GhostTint::Blocked,
                       hudPlayer(control, m.frame, m.viewer));
}

void Previews::drawLabel(const Moment& m, std::string_view text, float x, float y) {
    constexpr float margin = 4, height = 20;
    Rect plate{x - margin, y - margin, uiTextWidth(text, labelSize) + 2 * margin, height};
    const Rect view = viewRect(m);
    // The lower limit is applied last, so a plate wider than the view starts at the left edge. The
    // text is placed from the plate and moves with it.
    plate.x = std::max(0.0F, std::min(plate.x, view.w - plate.w));
    plate.y = std::max(0.0F, std::min(plate.y, view.h - plate.h));
    fill(gpu, plate, {0, 0, 0, 190});
    uiText(gpu, text, plate.x + margin, plate.y + margin, labelSize, {230, 230, 200, 255});
}

void Previews::markReclaimables(const Moment& m, WorldPoint from, WorldPoint to) {
    // The drag may go in either direction, so the sides are sorted first. The names refer to the
    // fields of the two parameters.
    const auto [left, right] = std::minmax(from.x, to.x);
    const auto [top, bottom] = std::minmax(from.z, to.z);
    listReclaimables(m, features, reclaimables);
    for (const auto& [id, x, z, cells] : reclaimables) {
        // Both axes must hit, and the test uses the target's cells, not just the point at which
        // its mark is drawn.
        if (!reclaimSampleHits(cells.x, cells.width, left, right) ||
            !reclaimSampleHits(cells.z, cells.height, top, bottom))
            continue;
        const ViewPoint at = m.projectGround(toWorld(x, z));
        outline(gpu, {at.x - 4, at.y - 4, 8, 8}, {255, 210, 90, 230});
    }
}

}  // namespace vh::client
