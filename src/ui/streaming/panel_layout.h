#pragma once

#include "ui/gfx/panel_scale.h"
#include "ui/gfx/points.h"

// The streaming panel in its own units, and where it lies in a window.
namespace vh::stream_panel {

constexpr Rect panelArea{0, 0, 660, 524};

constexpr Rect rowAt(float y) { return {26, y, 608, 32}; }
constexpr Rect keyRow = rowAt(76), rememberRow = rowAt(114), resolutionRow = rowAt(152),
               frameRate = rowAt(190), bitrate = rowAt(228), encoder = rowAt(266), localCopyRow = rowAt(304),
               startStop = rowAt(342);
// The first two lie over the right end of their rows.
constexpr Rect paste{524, 76, 110, 32}, recommended{464, 228, 170, 32}, backButton{484, 482, 150, 32};

struct Layout {
    float scale;
    WindowPoint origin;

    explicit Layout(PixelSize window) {
        const auto w = static_cast<float>(window.w), h = static_cast<float>(window.h);
        scale = panelScale(window, panelArea.w, panelArea.h);
        origin = {(w - panelArea.w * scale) / 2, (h - panelArea.h * scale) / 2};
    }

    Rect toWindow(const Rect& r) const {
        return {origin.x + r.x * scale, origin.y + r.y * scale, r.w * scale, r.h * scale};
    }
};

}  // namespace vh::stream_panel
