/*
 * Sizes and centres the panel in the window, then draws its frame, title, scroll bar and buttons.
 * Drawing reads the rectangles that `place` leaves behind, so `place` must have run for the
 * current window and rows. The owner draws the rows between the calls of `drawFrame` and
 * `drawScrollBarAndButtons`.
 */
#include "ui/options/list_panel.h"

#include "ui/gfx/shapes.h"
#include "ui/text/text.h"

#include <algorithm>

namespace vh::options {

using namespace look;

void ListPanel::place(const Space& window, float width, float rowsHeight, float spare) {
    constexpr float tallest = 0.92F, buttonWidth = 150, buttonHeight = 32;
    space = window;
    contentHeight = rowsHeight;
    const float around = header + spare + footer;
    // In a space 1000 high with no spare, 920 - 101.8 = 818.2 units remain: 600 units of rows fit
    // whole, 1000 units scroll. A window too low for header and footer gives 0, not a negative
    // height.
    const float visible = std::clamp(tallest * space.h - around, 0.0F, contentHeight);
    frame = centredIn(space.whole(), width, visible + around);
    list = {frame.x, frame.y + header, frame.w, visible};
    // The rows or the window may have shrunk since the last call, and the old scroll would then
    // leave a gap below the last row.
    scroll = std::clamp(scroll, 0.0F, contentHeight - visible);
    const float top = frame.bottom() - (footer + buttonHeight) / 2;
    defaultsButton = {frame.x + margin, top, buttonWidth, buttonHeight};
    backButton = {frame.right() - margin - buttonWidth, top, buttonWidth, buttonHeight};
}

void ListPanel::drawFrame(Gpu& gpu, std::string_view title) const {
    fill(gpu, space.whole(), {0, 0, 0, 175});
    drawBox(gpu, frame, {{24, 26, 34, 245}, panelEdgeColour});
    textAcross(gpu, title, frame, frame.y + 13, 3.4F, titleColour);
}

void ListPanel::drawScrollBarAndButtons(Gpu& gpu, bool canReset) const {
    if (contentHeight > list.h) {
        // With 400 of 800 units visible and a scroll of 200, the thumb is 200 long and starts 100
        // down.
        const float share = list.h / contentHeight;
        fill(gpu, {frame.right() - 5, list.y + scroll * share, 3, list.h * share}, {110, 120, 150, 220});
    }
    drawButton(gpu, defaultsButton, "DEFAULTS", buttonSize, canReset ? buttonColours : disabled);
    drawButton(gpu, backButton, "BACK", buttonSize, buttonColours);
}

void drawHeading(Gpu& gpu, const Rect& row, std::string_view label) {
    uiText(gpu, label, row.x, row.y + 9, buttonSize, heading);
    fill(gpu, {row.x, row.bottom() - 3, row.w, 1.5F}, {70, 78, 96, 255});
}

}  // namespace vh::options
