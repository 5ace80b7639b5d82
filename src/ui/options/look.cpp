#include "ui/options/look.h"

#include "ui/gfx/shapes.h"
#include "ui/text/text.h"

#include <algorithm>

namespace vh::look {
namespace {

Space atScale(PixelSize window, float scale) { return {scale, window.w / scale, window.h / scale}; }

}  // namespace

Space Space::of(PixelSize window) {
    return atScale(window, std::clamp(std::min(window.h / 720.0F, window.w / 1280.0F), 1.0F, 3.0F));
}

Space Space::fitting(PixelSize window, float panelWidth, float panelHeight) {
    constexpr float share = 0.95F, smallest = 0.4F;
    const float fits = share * std::min(window.w / panelWidth, window.h / panelHeight);
    return atScale(window, std::clamp(fits, smallest, of(window).scale));
}

std::optional<SDL_FPoint> Space::pressOf(const SDL_Event& event, Uint8 button) const {
    if (event.type != SDL_MOUSEBUTTONDOWN || event.button.button != button) return std::nullopt;
    return toUnits(event.button.x, event.button.y);
}

InSpace::InSpace(Gpu& gpu, const Space& space) : before(gpu) {
    SDL_RenderSetScale(gpu.renderer(), space.scale, space.scale);
}

Clipped::Clipped(Gpu& device, const Rect& area) : gpu(device) {
    const int left = static_cast<int>(area.x), top = static_cast<int>(area.y);
    const SDL_Rect clip{left, top, int(std::ceil(area.right())) - left, int(std::ceil(area.bottom())) - top};
    SDL_RenderSetClipRect(gpu.renderer(), &clip);
}

Clipped::~Clipped() { SDL_RenderSetClipRect(gpu.renderer(), nullptr); }

void drawBox(Gpu& gpu, const Rect& area, const BoxColours& colours) {
    float scale = 1;
    SDL_RenderGetScale(gpu.renderer(), &scale, nullptr);
    fill(gpu, area, colours.fill);
    outline(gpu, area, colours.edge, 1 / scale);
}

void drawButton(Gpu& gpu, const Rect& area, std::string_view label, float size, const BoxColours& colours) {
    drawBox(gpu, area, colours);
    uiTextCentred(gpu, label, area, uiTextFitPx(label, size, area.w - 8, 1), colours.text);
}

void textInLine(Gpu& gpu, std::string_view text, float x, const Rect& line, float size, SDL_Color colour) {
    uiText(gpu, text, x, line.y + (line.h - kCapitalHeight * size) / 2, size, colour);
}

void textAcross(Gpu& gpu, std::string_view text, const Rect& area, float y, float size, SDL_Color colour) {
    uiText(gpu, text, area.x + (area.w - uiTextWidth(text, size)) / 2, y, size, colour);
}

}  // namespace vh::look
