/*
 * Moves the camera in answer to keys, wheel, screen edges and the selection. `cameraInput` handles
 * single events, `cameraFrame` does what depends on elapsed time, and `prepareCamera` applies the
 * start position, the fixed zoom and the limits. Moves made by the player end `cameraFollow`,
 * which would otherwise pull the view back to the selection. `startAtCommander` leaves a ground
 * point in `startFocus`, which `prepareCamera` uses once the lobby is left.
 */
#include "client/view/camera_moves.h"

#include <SDL_events.h>
#include <algorithm>
#include <cmath>

namespace vh::client {

namespace {

constexpr float edgePixels = 24, edgePixelsPerSecond = 2000, arrowKeyPixels = 200;
constexpr float bodyLift = 12;  // A unit's middle is drawn so far above its feet.
constexpr float startZoom = 3, watchersZoom = 0.9f;

// The pixels at the foot of the view that lie behind panels.
float coveredStrip(const Layout& layout, const HudRects& hud) {
    float covered = 0;
    for (const Rect& panel : {hud.selectionBar, hud.buildMenu, hud.portraits})
        if (!panel.empty()) covered = std::max(covered, static_cast<float>(layout.view.h) - panel.y);
    return std::min(covered, layout.overscrollBottom());
}

float edgeDirection(float at, int size) {
    if (at < edgePixels) return -1;
    return at > static_cast<float>(size) - edgePixels ? 1 : 0;
}

void edgeScroll(Camera& camera, const Moment& m, const Pointer& pointer, const HudRects& hud, float dt) {
    const WindowPoint at = pointer.pointerRaw;
    const PixelSize window = m.layout.window;
    const Rect whole{0, 0, static_cast<float>(window.w), static_cast<float>(window.h)};
    if (!m.prefs.edgeScroll || !pointer.pointerInWindow || !whole.touches(at)) return;
    // These reach into the edge, and the player who aims at them does not want to scroll.
    if (m.layout.minimapBox.holds(at) || m.layout.orders.rect.holds(at) || hud.replayBar.holds(at)) return;

    const float right = edgeDirection(at.x, window.w), down = edgeDirection(at.y, window.h);
    if (right == 0 && down == 0) return;
    // Scaled by time, so the speed does not hang on the frame rate: at setting 1 and a frame of
    // 0.016 seconds it is 32 pixels.
    const float pixels = edgePixelsPerSecond * m.prefs.edgeScrollSpeed * dt;
    camera.pan(right * pixels, down * pixels);
    camera.cameraFollow = false;
}

bool cameraKey(Camera& camera, const Moment& m, SDL_Keycode key) {
    const PixelSize view = m.layout.view;
    const auto scroll = [&](float right, float down) {
        camera.pan(right * arrowKeyPixels, down * arrowKeyPixels);
        camera.cameraFollow = false;
        return true;
    };
    const auto zoom = [&](float factor) {
        const ViewPoint middle{static_cast<float>(view.w) / 2, static_cast<float>(view.h) / 2};
        // The key counts as handled even when zooming is switched off. The two factors, 1.25 and
        // 0.8, undo each other.
        if (m.prefs.mouseZoom) camera.zoomAbout(middle, camera.zoom * factor, view);
        return true;
    };
    switch (key) {
        case SDLK_LEFT:
            return scroll(-1, 0);
        case SDLK_RIGHT:
            return scroll(1, 0);
        case SDLK_UP:
            return scroll(0, -1);
        case SDLK_DOWN:
            return scroll(0, 1);
        case SDLK_PLUS:
        case SDLK_EQUALS:
            return zoom(1.25f);
        case SDLK_MINUS:
            return zoom(0.8f);
        default:
            return false;
    }
}

}  // namespace

void trackMouse(Pointer& pointer, const Layout& layout, WindowPoint at) {
    pointer.pointerRaw = at;
    pointer.pointerView = layout.toView(at);
}

void startAtCommander(Camera& camera, Control& control, const Frame& frame, int player) {
    const UnitR* chosen = nullptr;
    for (const UnitR* const unit : frame.liveUnits) {
        if (unit->owner != player || !unit->alive()) continue;
        // The first living unit is taken, and gives way just to a commander while it is none
        // itself. So a player without a commander still starts at a unit, and one with several
        // starts at the first.
        if (!chosen || (unit->type->commander && !chosen->type->commander)) chosen = unit;
    }
    control.commanderId = chosen ? chosen->id : -1;
    camera.zoom = watchersZoom;
    camera.startFocus = chosen ? chosen->point() : WorldPoint{camera.visW / 2, camera.visH / 2};
}

void centerOn(Camera& camera, const Moment& m, std::int32_t unit) {
    if (const UnitR* const found = m.frame.unit(unit)) camera.centreOn(m.drawnPoint(*found), m.layout.view);
}

bool centerOnSelection(Camera& camera, const Moment& m, const Control& control) {
    double x = 0, z = 0;
    int count = 0;
    for (const std::int32_t id : control.selection) {
        const UnitR* const unit = m.frame.unit(id);
        if (!unit || !unit->alive()) continue;
        // Where it is drawn between two ticks, or a unit that the camera follows would shiver.
        const float behind = unit->interpolate && m.prefs.smoothMotion ? 1 - m.alpha : 0;
        const WorldPoint drawn = m.drawnPoint(*unit);
        x += drawn.x - (unit->x - unit->fromX) * behind;
        z += drawn.z - (unit->z - unit->fromZ) * behind;
        ++count;
    }
    // With no living unit selected the camera stays where it is, and there is no division by zero.
    if (count == 0) return false;
    camera.centreOn({static_cast<float>(x / count), static_cast<float>(z / count)}, m.layout.view);
    return true;
}

bool cameraInput(Camera& camera, const Moment& m, const Pointer& pointer, const SDL_Event& event) {
    if (event.type == SDL_KEYDOWN) return cameraKey(camera, m, event.key.keysym.sym);
    if (event.type != SDL_MOUSEWHEEL) return false;
    if (m.prefs.mouseZoom && event.wheel.y != 0) {
        camera.zoomAbout(pointer.pointerView, camera.wheelZoom(event.wheel.y, m.prefs.mouseZoomSpeed),
                         m.layout.view);
        camera.cameraFollow = false;  // It would take away what the player zooms in on.
    }
    // The wheel is used up here even if it did not zoom.
    return true;
}

void cameraFrame(Camera& camera, const Moment& m, const Pointer& pointer, const Control& control, float dt) {
    if (m.viewer.inLobby) return;
    constexpr float stripPixelsPerSecond = 600;
    // The strip grows at once when a panel opens, but shrinks by 600 pixels a second, so 100
    // pixels take a sixth of a second and the view does not jump.
    camera.overscrollBottom = std::max(coveredStrip(m.layout, control.hudRects),
                                       camera.overscrollBottom - stripPixelsPerSecond * dt);
    if (!control.minimapDrag) edgeScroll(camera, m, pointer, control.hudRects, dt);
    // The test also does the centring. Following ends when nothing living is selected, except in a
    // frozen replay.
    if (camera.cameraFollow && !centerOnSelection(camera, m, control) && !m.viewer.replayFrozen)
        camera.cameraFollow = false;
}

void prepareCamera(Camera& camera, const Moment& m) {
    const PixelSize view = m.layout.view;
    if (camera.startFocus && !m.viewer.inLobby) {
        const WorldPoint focus = *std::exchange(camera.startFocus, std::nullopt);
        // Watchers keep the zoom that was set with the start point.
        if (!m.viewer.watches()) camera.zoom = m.prefs.mouseZoom ? startZoom : 1;
        // `centreOn` wants a point of the picture, so the ground's lift and the unit's are taken
        // off.
        camera.centreOn({focus.x, focus.z - m.ground.terrainLift(focus) - bodyLift}, view);
    }
    const bool fixedZoom = !m.prefs.mouseZoom && !m.viewer.benchmarkMode;
    // On a small map the least zoom may exceed 1, say 1.2, and then 1.2 is the goal. Comparing
    // with 1 would call `retailZoom` each time, and that forgets the aim which `resizeView` keeps.
    if (fixedZoom && std::abs(camera.zoom - std::max(1.0f, camera.minZoom(view))) > 1e-4f)
        camera.retailZoom(view);
    camera.overscrollTop = m.layout.overscrollTop();
    // Comes last, to limit the moves above with the current overscroll.
    camera.clampOffset(view);
}

}  // namespace vh::client
