/*
 * Draws the menu's boxes, buttons, labels and framed panels, and enters the click areas of buttons
 * in the list that the menu tests. A pen measures in pixels, or through `scaled` in larger units.
 */
#include "ui/menu/pen.h"

#include "ui/gfx/gpu.h"
#include "ui/gfx/panel_scale.h"
#include "ui/gfx/shapes.h"
#include "ui/text/text.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>
#include <vector>

namespace vh::menu {

float Pen::scaleFor(float width, float height) const { return panelScale(window, width, height); }

// Lends `draw` a pen whose window and pointer are in units: 1920 by 1080 at a scale of 1.5 becomes
// 1280 by 720. Sizes are rounded up, as 1000 / 1.5 to 667, so that a fill of the whole window
// leaves no strip at the edge.
void Pen::scaled(float scale, const std::function<void(Pen&)>& draw) {
    HotList inUnits;
    const auto units = [scale](int pixels) { return static_cast<int>(std::ceil(pixels / scale)); };
    Pen pen{gpu, inUnits, {units(window.w), units(window.h)}, {pointer.x / scale, pointer.y / scale}};
    {
        const RenderState unscaled(gpu);
        SDL_RenderSetScale(gpu.renderer(), scale, scale);
        draw(pen);
    }
    // The areas were entered in units, but the menu tests them against a pointer in pixels, so
    // they are scaled back: x 100 becomes 150 at 1.5.
    for (const HotList::Hot& hot : inUnits.entries())
        hots.addClick({hot.rect.x * scale, hot.rect.y * scale, hot.rect.w * scale, hot.rect.h * scale},
                      hot.click);
}

// Dims the whole window and only returns the centred area; the caller draws the panel.
Rect Pen::dimAround(float width, float height, Uint8 alpha) {
    fill(gpu, Rect(0, 0, window.w, window.h), {0, 0, 0, alpha});
    return {(window.w - width) / 2, (window.h - height) / 2, width, height};
}

// `width` and `height` are those of the contents. Padding and title are added around them, and the
// area returned is what is left for the contents.
Rect Pen::panel(std::string_view title, float width, float height, float scale) {
    const float pad = panelPad * scale, block = titleBlock * scale, size = 3.2F * scale;
    const Rect whole = dimAround(width + 2 * pad, height + 2 * pad + block, 150);
    box(whole, {26, 28, 36, 240}, panelEdge);
    uiTextShadow(gpu, title, whole.x + (whole.w - uiTextWidth(title, size)) / 2, whole.y + pad, size,
                 {235, 225, 180, 255});
    return {whole.x + pad, whole.y + pad + block, width, height};
}

void Pen::notice(std::string_view text) {
    constexpr float size = 1.8F, width = 560, margin = 30, step = 20.6F;
    constexpr std::size_t mostLines = 5;
    std::vector<std::string> lines = uiTextWrap(text, size, width);
    if (lines.size() > mostLines) {
        lines.resize(mostLines);
        lines.back() = uiTextFit(lines.back() + " ...", size, width, true);
    }
    // The 119 are 69 above the first line and 50 below the last, where CLICK TO CONTINUE stands.
    // Five lines make 5 * 20.6 + 119 = 222.
    const Rect whole = dimAround(width + 2 * margin, lines.size() * step + 119, 150);
    box(whole, {28, 30, 40, 245}, {190, 110, 100, 255});
    uiText(gpu, "COULD NOT START THE GAME", whole.x + margin, whole.y + margin, 3, {210, 205, 160, 255});
    float top = whole.y + 69;
    for (const std::string& line : lines) {
        uiText(gpu, line, whole.x + margin, top, size, {235, 120, 110, 255});
        top += step;
    }
    uiTextShadow(gpu, "CLICK TO CONTINUE", whole.x + margin, top + 8, 1.6F, faint);
}

void Pen::box(const Rect& area, SDL_Color inside, SDL_Color edge) {
    fill(gpu, area, inside);
    outline(gpu, area, edge);
}

void Pen::button(const Rect& area, std::function<void()> click) {
    // The area must be in the same units as this pen's pointer, or the wrong button lights up.
    if (area.touches(pointer)) box(area, {90, 110, 150, 255}, litEdge);
    else box(area, {60, 66, 86, 255}, edgeColour);
    hots.addClick(area, std::move(click));
}

void Pen::label(std::string_view text, const Rect& area, float size, SDL_Color colour) {
    uiTextCentred(gpu, text, area, size, colour);
}

}  // namespace vh::menu
