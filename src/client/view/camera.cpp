/*
 * Keeps the picture's top left corner and the zoom consistent while the camera pans, zooms and is
 * resized. Moves may leave the map; `clampOffset` brings them back and is meant to follow them.
 */
#include "client/view/camera.h"

#include <algorithm>
#include <cmath>

namespace vh::client {

namespace {

// Between the two, or in their middle when they have changed places. Not a number becomes the first.
float within(float value, float least, float most) {
    return least >= most ? (least + most) / 2 : std::min(most, std::max(least, value));
}

}  // namespace

void Camera::setMapSize(int width, int height) {
    visW = static_cast<float>(width > 64 ? width - 32 : width);
    visH = static_cast<float>(height > 256 ? height - 128 : height);
}

bool Camera::overOffMap(ViewPoint point) const {
    const WorldPoint at = flat(point);
    return fullScreenMap || at.x < 0 || at.z < 0 || at.x >= visW || at.z >= visH;
}

float Camera::minZoom(PixelSize view) const {
    if (visW <= 0 || visH <= 0) return leastZoom;
    return std::max(static_cast<float>(view.w) / visW, static_cast<float>(view.h) / visH);
}

void Camera::clampZoom(PixelSize view) { zoom = std::max(zoom, minZoom(view)); }

void Camera::clampOffset(PixelSize view) {
    // The zoom comes first, since the limits below depend on it.
    clampZoom(view);
    x = within(x, 0, visW - static_cast<float>(view.w) / zoom);
    // Overscroll is in pixels. With a height of 1000, a view of 600, zoom 2 and 100 pixels at the
    // bottom, z ends at 1000 + (100 - 600) / 2 = 750.
    z = within(z, -overscrollTop / zoom, visH + (overscrollBottom - static_cast<float>(view.h)) / zoom);
}

void Camera::centreOn(WorldPoint ofPicture, PixelSize view) {
    aim.reset();
    x = ofPicture.x - static_cast<float>(view.w) / 2 / zoom;
    z = ofPicture.z - static_cast<float>(view.h) / 2 / zoom;
}

void Camera::resizeView(PixelSize from, PixelSize to) {
    const Aim kept =
        aim ? *aim : Aim{flat({static_cast<float>(from.w) / 2, static_cast<float>(from.h) / 2}), zoom};
    zoom = kept.zoom;
    clampZoom(to);
    centreOn(kept.middle, to);
    clampOffset(to);
    // Set last, because `centreOn` empties it. Repeated resizes thus start from the same middle
    // and zoom, not from a clamped one.
    aim = kept;
}

void Camera::pan(float pixelsRight, float pixelsDown) {
    aim.reset();
    x += pixelsRight / zoom;
    z += pixelsDown / zoom;
}

void Camera::zoomAbout(ViewPoint fixed, float newZoom, PixelSize view) {
    aim.reset();
    const WorldPoint kept = flat(fixed);
    zoom = std::clamp(newZoom, leastZoom, mostZoom);
    clampZoom(view);
    // Solves `flat(fixed) == kept` for the corner at the new zoom.
    x = kept.x - fixed.x / zoom;
    z = kept.z - fixed.y / zoom;
}

float Camera::wheelZoom(int notches, float speed) const {
    // Just the sign of `notches` counts. The factors nearly cancel: 1.118 * 0.894 is about 0.9995.
    return zoom * std::pow(notches > 0 ? 1.118f : 0.894f, speed);
}

void Camera::retailZoom(PixelSize view) {
    zoomAbout({static_cast<float>(view.w) / 2, static_cast<float>(view.h) / 2}, 1, view);
}

}  // namespace vh::client
