/*
 * Owns the world overlays and forwards each stage of the picture to them, choosing by zoom, keys
 * and pointer what is shown. The stages share `ghosts`: orders() fills it, and hand() draws it
 * later in the same picture, so orders() has to run first.
 */
#include "client/overlays/overlays.h"

#include "client/orders/order_issuer.h"
#include "client/scene/scene.h"

namespace vh::client {

Overlays::Overlays(Gpu& gpu, GameArt& art, const CursorSet& cursors, const Control& inHand,
                   const Pointer& mouse, const Features& features, const Effects& effects,
                   const UnitVisuals& visuals, Scene& world, OrderIssuer& issuer, ThreadPool& pool)
    : control(inHand),
      pointer(mouse),
      scene(world),
      placement(issuer.placement),
      markers(gpu, art, control, effects, visuals),
      unitBadges(gpu, art, control, visuals),
      trails(gpu, cursors, control, features),
      rings(gpu, control, visuals, pool),
      spots(gpu, control, issuer.spotFlashes),
      boxes(gpu, control, features, visuals),
      previews(gpu, world.bodies, boxes, control, pointer, features) {}

void Overlays::dots(const Moment& m) {
    if (m.camera.farZoom) markers.drawTacticalDots(m);
    markers.drawHiddenDots(m, scene.hiddenDotIds());
}

void Overlays::blips(const Moment& m, const UnitR* pointed) {
    const bool pointsAtWorld = m.layout.inView(pointer.pointerRaw, m.camera);
    markers.drawRadarBlips(m, pointsAtWorld ? pointed : nullptr);
}

void Overlays::outlines(const Moment& m) {
    // Far out, tactical dots replace the outlines and health bars; the labels stay at either zoom.
    if (!m.camera.farZoom) unitBadges.drawOutlines(m);
}

void Overlays::orders(const Moment& m, const Held& held, bool typing) {
    const UnitIds asked = held.shift ? UnitIds(control.selection) : UnitIds();
    // Must come before the rings, which are also drawn round the ghosts. Ctrl with Shift does not
    // count as appending.
    findGhosts(m, control, pointer, held.shift && !held.ctrl, placement, ghosts);
    trails.draw(m, asked);
    // Typing removes the rings of the selected units; those round the ghosts remain.
    rings.draw(m, ghosts, typing ? UnitIds() : asked);
    spots.draw(m, asked);
}

void Overlays::badges(const Moment& m) {
    if (!m.camera.farZoom) unitBadges.drawHealthBars(m);
    unitBadges.drawLabels(m);
}

void Overlays::obstacles(const Moment& m) {
    if (control.armedBuild) boxes.drawObstacles(m);
}

void Overlays::hand(const Moment& m) {
    previews.drawPlacement(m, ghosts);
    previews.drawDrag(m);
}

void Overlays::trim(std::uint64_t nowMs) {
    // Starts the pass with the current time before the lists are handed over.
    retained.beginPass(nowMs);
    markers.trim(retained);
    unitBadges.trim(retained);
    rings.trim(retained);
}

}  // namespace vh::client
