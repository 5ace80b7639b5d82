/*
 * Ties layout units to pixels: `Space::of` derives the scale from a window, `InSpace` sets it on
 * the renderer, and mouse presses are divided by it, so that drawing and hit tests agree.
 * `Clipped` and `drawBox` read the scale back from the renderer, so they belong inside the life of
 * an `InSpace` when their areas are in units.
 */
#include "ui/options/look.h"

#include "ui/gfx/panel_scale.h"
#include "ui/gfx/shapes.h"
#include "ui/text/text.h"

#include <algorithm>
#include <cmath>

namespace vh::look {

Space Space::of(PixelSize window) {
    const float scale = unitScale(window);
    return {scale, window.w / scale, window.h / scale};
}

std::optional<SDL_FPoint> Space::pressOf(const SDL_Event& event, Uint8 button) const {
    if (event.type != SDL_MOUSEBUTTONDOWN || event.button.button != button) return std::nullopt;
    return toUnits(event.button.x, event.button.y);
}

// `before` is constructed ahead of this body, so it meets the renderer before the scale changes.
InSpace::InSpace(Gpu& gpu, const Space& space) : before(gpu) {
    SDL_RenderSetScale(gpu.renderer(), space.scale, space.scale);
}

// SDL scales a clip and then cuts its size to whole pixels, which would cost the area its last column and
// row. So it gets the pixels themselves.
Clipped::Clipped(Gpu& device, const Rect& area) : gpu(device) {
    SDL_Renderer* const renderer = gpu.renderer();
    float scale = 1;
    // Only the horizontal scale is read. It serves for both axes, as `InSpace` sets them alike.
    SDL_RenderGetScale(renderer, &scale, nullptr);
    // The near edges round down and the far ones up: at scale 1.5, an area from 11 to 21 covers
    // pixels 16.5 to 31.5, so the clip runs from 16 to 32.
    const int left = static_cast<int>(area.x * scale), top = static_cast<int>(area.y * scale);
    const SDL_Rect clip{left, top, static_cast<int>(std::ceil(area.right() * scale)) - left,
                        static_cast<int>(std::ceil(area.bottom() * scale)) - top};
    SDL_RenderSetScale(renderer, 1, 1);
    SDL_RenderSetClipRect(renderer, &clip);
    SDL_RenderSetScale(renderer, scale, scale);
}

// Removes clipping altogether rather than bringing back an outer clip, so these objects must not
// be nested.
Clipped::~Clipped() { SDL_RenderSetClipRect(gpu.renderer(), nullptr); }

void drawBox(Gpu& gpu, const Rect& area, const BoxColours& colours) {
    float scale = 1;
    SDL_RenderGetScale(gpu.renderer(), &scale, nullptr);
    fill(gpu, area, colours.fill);
    // A width of 1 / scale units comes to one pixel, such as 0.5 units at scale 2.
    outline(gpu, area, colours.edge, 1 / scale);
}

void drawButton(Gpu& gpu, const Rect& area, std::string_view label, float size, const BoxColours& colours) {
    drawBox(gpu, area, colours);
    uiTextCentred(gpu, label, area, uiTextFitPx(label, size, area.w - 8, 1), colours.text);
}

void textInLine(Gpu& gpu, std::string_view text, float x, const Rect& line, float size, SDL_Color colour) {
    uiText(gpu, text, x, line.y + (line.h - capitalHeight * size) / 2, size, colour);
}

void textAcross(Gpu& gpu, std::string_view text, const Rect& area, float y, float size, SDL_Color colour) {
    uiText(gpu, text, area.x + (area.w - uiTextWidth(text, size)) / 2, y, size, colour);
}

}  // namespace vh::look
