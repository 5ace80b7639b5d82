#pragma once

#include "ui/options/look.h"

namespace vh::options {

constexpr float headingHeight = 30;
constexpr float wheelStep = 42;

// A panel in the middle of the window with a title, a list of rows that scrolls, and the buttons DEFAULTS and
// BACK. Everything is in the units of `space`.
struct ListPanel {
    static constexpr float margin = 26, header = 49.8F, footer = 52;

    look::Space space;
    Rect frame, list, defaultsButton, backButton;
    float contentHeight = 0;
    float scroll = 0;  // `place` brings it back into range

    // Leaves `spare` units free between the list and the buttons.
    void place(const look::Space& window, float width, float rowsHeight, float spare = 0);
    // Returns where a row lies whose top is `offset` below that of the first.
    Rect rowAt(float offset, float height) const {
        return {frame.x + margin, list.y - scroll + offset, frame.w - 2 * margin, height};
    }
    bool shows(const Rect& row) const { return row.bottom() > list.y && row.y < list.bottom(); }

    void drawFrame(Gpu& gpu, std::string_view title) const;
    void drawScrollBarAndButtons(Gpu& gpu, bool canReset) const;
};

void drawHeading(Gpu& gpu, const Rect& row, std::string_view label);

}  // namespace vh::options
