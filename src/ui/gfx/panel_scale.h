#pragma once

#include "ui/gfx/points.h"

#include <algorithm>

// Menus and panels are laid out in units of their own. These functions say how many pixels a unit has.
namespace vh {

// A unit is a pixel up to a window of 1280 by 720, and grows with the window to three.
inline float unitScale(PixelSize window) {
    return std::clamp(std::min(window.h / 720.0F, window.w / 1280.0F), 1.0F, 3.0F);
}

// Makes the unit smaller where a panel of this size would not fit, as long as its text can still be read.
inline float panelScale(PixelSize window, float width, float height) {
    constexpr float share = 0.95F, smallest = 0.4F;
    return std::max(smallest,
                    std::min({unitScale(window), share * window.w / width, share * window.h / height}));
}

}  // namespace vh
