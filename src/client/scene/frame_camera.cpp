#include "client/scene/frame_camera.h"

#include "client/view/moment.h"
#include "client/visuals/effects.h"

#include <algorithm>
#include <cmath>

namespace vh::client {

// The setting goes from the smallest zoom, at 0, to a pixel for a world unit, at 100.
bool wantsFarZoom(const Camera& camera, const ViewPrefs& prefs, PixelSize view) {
    const float least = camera.minZoom(view), share = float(prefs.tacticalDotsZoom) / 100;
    const float limit = 1.02F * least * std::pow(std::max(least, 1.0F) / least, share);
    return prefs.tacticalDots && camera.zoom <= (camera.farZoom ? 1.17F * limit : limit);
}

Camera shaken(Camera camera, const Effects& effects) {
    const float reach = effects.shake.amplitude() / camera.zoom;
    camera.x += reach * std::sin(91 * effects.fxClock);
    camera.z += reach * std::cos(73 * effects.fxClock);
    return camera;
}

Camera posterCamera(const SDL_Rect& tile) {
    Camera camera;
    camera.x = float(tile.x);
    camera.z = float(tile.y);
    camera.zoom = 1;
    return camera;
}

Moment seenThrough(const Moment& m, const Camera& camera) {
    return {m.frame, m.alpha, m.facts, m.ground, m.viewer, m.prefs, camera, m.layout, m.nowMs};
}

}  // namespace vh::client
