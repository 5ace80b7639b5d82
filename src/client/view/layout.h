#pragma once

#include "client/view/camera.h"

namespace vh::client {

struct ViewPrefs;

// A panel of the interface: its place in whole window pixels, and the factor for all its own measures.
struct PanelPlace {
    Rect rect;
    float k = 1;
};

// Where everything stands in the window: a pure function of its size and the settings.
//
//     score table   [resource bar]          | minimap
//                       notice         idle | orders
//                      chat box    builders |
//            [build menu or portraits]      |
//                  [selection bar]          | stats
struct Layout {
    Layout() = default;
    Layout(const ViewPrefs& prefs, PixelSize windowSize);
    // Returns the layout for a tile of a poster, all of which is world.
    static Layout withoutHud(PixelSize size);

    PixelSize window;
    PixelSize view;     // The part that shows the world, at least 64 x 64.
    int viewX0 = 0;     // Its left edge in the window.
    int cmdPanelW = 0;  // The width of the column.
    float s = 1;        // The scale of the interface.
    float pad = 0;      // Between the column's panels.
    // Of the game menu, and of what is said over the world. It grows with the window as all menus do, and
    // with the interface.
    float overlayScale = 1;

    Rect column, minimapBox;
    PanelPlace orders;
    PanelPlace resourceBar;  // At the top of the window; a replay's bar moves it down.

    // The panels whose size depends on what they show.
    int statsRowsThatFit(float ordersBottom) const;
    PanelPlace stats(int rows) const;
    PanelPlace selectionBar(bool severalUnits) const;
    int buildIconsThatFit() const;
    PanelPlace buildMenu(int icons) const;
    int portraitsThatFit() const;
    PanelPlace portraits(int count) const;

    // Pixels by which the camera may scroll past the map, so that no bar hides a part of it for good.
    float overscrollTop() const;
    float overscrollBottom() const;

    // Where the map lies within the minimap's box, or within the view when it fills the screen.
    Rect minimapRect(const Camera& camera) const;

    ViewPoint toView(WindowPoint point) const { return {point.x - static_cast<float>(viewX0), point.y}; }
    WindowPoint toWindow(ViewPoint point) const { return {point.x + static_cast<float>(viewX0), point.y}; }
    // Whether the point lies in the world's part of the window, and over the map.
    bool inView(WindowPoint point, const Camera& camera) const;

  private:
    Rect alignedInView(int align, float y, float width, float height) const;
    PanelPlace aboveSelectionBar(float width, float height) const;

    float statsScale = 1, selectionScale = 1, buildScale = 1;
    int buildAlign = 1;
};

}  // namespace vh::client
