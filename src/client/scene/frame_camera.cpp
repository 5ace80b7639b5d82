#include "client/scene/frame_camera.h"

#include "client/view/view_prefs.h"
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

}  // namespace vh::client
