/*
 * Draws a column of buttons and, on a click, puts the page that the button's item opens in
 * visit.opening.
 */
#include "ui/menu/settings_hub.h"

#include "ui/text/text.h"

#include <algorithm>

namespace vh::menu {

void SettingsHub::draw(Pen& pen) {
    constexpr float rowWidth = 320, gap = 16, footer = 44, margin = 24;
    const float s = pen.scaleFor(rowWidth + 2 * panelPad, 560);
    const auto count = static_cast<float>(items.size());
    const float gaps = (count - 1) * gap;
    const float room = pen.window.h - (2 * panelPad + titleBlock + footer + margin + gaps) * s;
    // The rows share the window height that the rest of the panel leaves, between 30 and 54 units
    // each. At scale 1, six rows with 240 pixels left take 40 each.
    const float height = std::clamp(room / count, 30 * s, 54 * s);
    const Rect body = pen.panel("SETTINGS", rowWidth * s, count * height + (gaps + footer) * s, s);

    Rect row(body.x, body.y, body.w, height);
    for (const Item& item : items) {
        pen.button(row, [this, &item] {
            visit.sounds.play("OPTIONS");
            visit.opening = item.open();
        });
        pen.label(item.label, row, uiTextFitPx(item.label, 2.5F * s, row.w - 16 * s, 1));
        row.y += height + gap * s;
    }
    drawBackButton(pen, body.right(), row.y + 2 * s, s);
}

void SettingsHub::input(const SDL_Event& event) {
    if (isKey(event, SDLK_ESCAPE)) visit.goBack();
}

}  // namespace vh::menu
