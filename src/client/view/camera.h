#pragma once

#include "client/frame/world_point.h"
#include "ui/gfx/points.h"

#include <optional>

namespace vh::client {

// Which part of the map's picture is shown. The picture is the map as it is drawn obliquely: a point of it is
// a ground point less its lift. A plain value, so that a shaken view or a poster tile is a changed copy.
struct Camera {
    static constexpr float leastZoom = 0.05f, mostZoom = 4.0f;

    float x = 0, z = 0;        // The point of the picture at the view's top left corner.
    float zoom = 0.35f;        // Pixels for a world unit.
    float visW = 0, visH = 0;  // The part of the picture that is ever shown; see setMapSize.
    float overscrollTop = 0, overscrollBottom = 0;  // Pixels by which it may scroll past the map's edge.

    bool cameraFollow = false;             // It stays on the selection.
    std::optional<WorldPoint> startFocus;  // The ground point to which it goes when the match is first shown.
    bool farZoom = false;                  // Units are drawn as dots.
    bool fullScreenMap = false;            // The minimap covers the world.

    // In world units. The last column and the last four rows of tiles are never shown: nothing can stand
    // there.
    void setMapSize(int width, int height);

    ViewPoint project(WorldPoint point, float lift = 0) const {
        return {(point.x - x) * zoom, (point.z - z - lift) * zoom};
    }
    // The point of the picture under a pixel. Ground::pickWorld gives the ground that is drawn there.
    WorldPoint flat(ViewPoint point) const { return {point.x / zoom + x, point.y / zoom + z}; }
    bool overOffMap(ViewPoint point) const;

    // The zoom at which the map just fills the view.
    float minZoom(PixelSize view) const;
    void clampZoom(PixelSize view);
    void clampOffset(PixelSize view);  // Clamps the zoom too.

    void centreOn(WorldPoint ofPicture, PixelSize view);
    // Keeps what lies in the middle there. Where the map's edge does not let it, or the least zoom, both come
    // back as soon as there is room, unless the camera has moved meanwhile.
    void resizeView(PixelSize from, PixelSize to);
    void pan(float pixelsRight, float pixelsDown);
    // Changes the zoom as far as the view allows, and keeps what lies under that pixel there.
    void zoomAbout(ViewPoint fixed, float newZoom, PixelSize view);
    // The zoom after a notch of the wheel, in for a positive one. `speed` is the setting mouseZoomSpeed.
    float wheelZoom(int notches, float speed) const;
    // One pixel for a world unit, about the middle of the view.
    void retailZoom(PixelSize view);

  private:
    struct Aim {
        WorldPoint middle;
        float zoom;
    };
    std::optional<Aim> aim;  // As it was before the view was resized; empty once the camera has moved.
};

// Where the mouse is. Both points lie far outside until it has moved.
struct Pointer {
    WindowPoint pointerRaw{-1, -1};
    ViewPoint pointerView{-1e6f, -1e6f};
    bool pointerInWindow = false;
};

}  // namespace vh::client
