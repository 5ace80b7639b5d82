#include "client/hud/paint.h"

#include "client/art/game_art.h"
#include "client/hud/unit_words.h"
#include "ui/gfx/gpu.h"
#include "ui/text/text.h"

#include <algorithm>
#include <cmath>

namespace vh::client {

using namespace hud_colour;

Rect Paint::box(float x, float y, float w, float h) const {
    const float left = std::round(rect.x + x * k), top = std::round(rect.y + y * k);
    return {left, top, std::round(rect.x + (x + w) * k) - left, std::round(rect.y + (y + h) * k) - top};
}

void Paint::outline(const Rect& area, SDL_Color colour, float thickness) const {
    vh::outline(links.gpu, area, colour, std::max(1.0f, std::round(thickness * k)));
}

void Paint::plate() const {
    fill(rect, panel);
    outline(rect, edge);
}

void Paint::button(const Rect& area, ButtonLook look) const {
    fill(area, look == ButtonLook::Off ? offFace : look == ButtonLook::Lit ? face : hot);
    outline(area, look == ButtonLook::Off ? offEdge : look == ButtonLook::Armed ? gold : edge);
}

void Paint::button(const Rect& area, std::string_view label, float size) const {
    button(area, links.pointsAt(area) ? ButtonLook::Hot : ButtonLook::Lit);
    textCentred(label, area, size);
}

void Paint::gauge(const Rect& area, float share, SDL_Color colour) const {
    fill(area, well);
    if (share > 0) fill({area.x, area.y, std::round(area.w * std::min(share, 1.0f)), area.h}, colour);
}

void Paint::healthGauge(const Rect& area, float health, float most) const {
    const float share = std::clamp(health / std::max(most, 1.0f), 0.0f, 1.0f);
    const auto mix = [&](float empty, float full) {
        return static_cast<Uint8>(std::lerp(empty, full, share));
    };
    gauge(area, share, {mix(230, 40), mix(40, 200), 40, 255});
}

void Paint::badge(const Rect& on, Corner corner, std::string_view label, float size, SDL_Color colour) const {
    constexpr float margin = 3;
    const float w = std::round((uiTextWidth(label, size) + 2 * margin) * k);
    const float h = std::round((capitalHeight * size + 2 * margin) * k);
    const Rect area =
        corner == Corner::TopLeft ? Rect{on.x, on.y, w, h} : Rect{on.right() - w, on.bottom() - h, w, h};
    fill(area, shade);
    uiTextCentred(links.gpu, label, area, size * k, colour);
}

void Paint::picture(const Moment& m, const Rect& area, const sim::UnitType& type, int owner) const {
    SDL_Texture* texture = links.art.iconFor(type.name);
    if (!texture) {
        fill(area, face);
        const auto colour = static_cast<std::size_t>(m.viewer.seats.colorIndex(owner));
        texture = links.art.modelIconTex(type.modelName, colour, IconView::Tilted, links.art.poseOfNew(type));
    }
    if (texture) drawTexture(links.gpu, texture, area);
    else textCentred(nameOf(type), area, 1.2f);
}

void Paint::text(std::string_view words, float x, float y, float size, SDL_Color colour) const {
    uiText(links.gpu, words, rect.x + x * k, rect.y + y * k, size * k, colour);
}

void Paint::textEndingAt(std::string_view words, float x, float y, float size, SDL_Color colour) const {
    text(words, x - uiTextWidth(words, size), y, size, colour);
}

void Paint::textFitted(std::string_view words, float x, float y, float size, float room,
                       SDL_Color colour) const {
    const FittedText fitted = uiTextFitted(words, size, room);
    text(fitted.text, x, y + (size - fitted.size) * capitalHeight / 2, fitted.size, colour);
}

void Paint::textCentred(std::string_view words, const Rect& area, float size, SDL_Color colour) const {
    const FittedText fitted = uiTextFitted(words, size * k, area.w - 4 * k);
    uiTextCentred(links.gpu, fitted.text, area, fitted.size, colour);
}

const TypeIcon* iconAt(std::span<const TypeIcon> icons, WindowPoint at) {
    constexpr float halfGap = 1.0f / 48;  // Of a side. A click between two pictures must not be lost.
    const auto found = std::ranges::find_if(
        icons, [&](const TypeIcon& icon) { return icon.rect.inset(-icon.rect.w * halfGap).touches(at); });
    return found == icons.end() ? nullptr : &*found;
}

Clip::Clip(Gpu& gpu, const Rect& area) : renderer(gpu.renderer()) {
    const SDL_Rect pixels{static_cast<int>(std::floor(area.x)), static_cast<int>(std::floor(area.y)),
                          static_cast<int>(std::ceil(area.w)), static_cast<int>(std::ceil(area.h))};
    SDL_RenderSetClipRect(renderer, &pixels);
}

}  // namespace vh::client
