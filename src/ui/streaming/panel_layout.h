#pragma once

#include "ui/gfx/panel_scale.h"
#include "ui/gfx/points.h"

// The streaming panel in its own units, and where it lies in a window.
namespace vh::stream_panel {

constexpr Rect kPanel{0, 0, 660, 524};

constexpr Rect rowAt(float y) { return {26, y, 608, 32}; }
constexpr Rect kKey = rowAt(76), kRemember = rowAt(114), kResolution = rowAt(152), kFrameRate = rowAt(190),
               kBitrate = rowAt(228), kEncoder = rowAt(266), kLocalCopy = rowAt(304), kStartStop = rowAt(342);
// The first two lie over the right end of their rows.
constexpr Rect kPaste{524, 76, 110, 32}, kRecommended{464, 228, 170, 32}, kBack{484, 482, 150, 32};

struct Layout {
    float scale;
    WindowPoint origin;

    explicit Layout(PixelSize window) {
        const auto w = static_cast<float>(window.w), h = static_cast<float>(window.h);
        scale = panelScale(window, kPanel.w, kPanel.h);
        origin = {(w - kPanel.w * scale) / 2, (h - kPanel.h * scale) / 2};
    }

    Rect toWindow(const Rect& r) const {
        return {origin.x + r.x * scale, origin.y + r.y * scale, r.w * scale, r.h * scale};
    }
};

}  // namespace vh::stream_panel
