#pragma once

#include "client/hud/hud_links.h"
#include "ui/gfx/shapes.h"

#include <span>
#include <string_view>

namespace vh::client {

namespace hud_colour {
constexpr SDL_Color panel{26, 28, 36, 240}, well{14, 15, 20, 255}, edge{90, 100, 130, 255};
constexpr SDL_Color face{60, 66, 86, 255}, hot{90, 110, 150, 255}, shade{0, 0, 0, 190};
constexpr SDL_Color offFace{34, 37, 48, 255}, offEdge{50, 54, 70, 255}, offText{88, 93, 108, 255};
constexpr SDL_Color text{228, 232, 242, 255}, dim{150, 155, 170, 255}, gold{235, 205, 110, 255};
constexpr SDL_Color good{110, 220, 120, 255}, bad{255, 110, 90, 255};
constexpr SDL_Color metal{170, 200, 225, 255}, energy{250, 215, 70, 255};
}  // namespace hud_colour

// Sizes of text; at 1 a capital is 7 pixels high.
namespace hud_text {
constexpr float tiny = 1, small = 1.15f, plain = 1.3f, chat = 1.5f, title = 1.6f;
}

enum class ButtonLook { Off, Lit, Hot, Armed };
enum class Corner { TopLeft, BottomRight };

// Draws the parts that all panels are made of. Numbers count from the panel's corner, in its own scale; a
// Rect is always in window pixels, and `box` makes one.
class Paint {
  public:
    Paint(const HudLinks& hudLinks, const PanelPlace& place)
        : rect(place.rect), k(place.k), links(hudLinks) {}

    Rect box(float x, float y, float w, float h) const;
    float width() const { return rect.w / k; }

    void fill(const Rect& area, SDL_Color colour) const { vh::fill(links.gpu, area, colour); }
    void outline(const Rect& area, SDL_Color colour, float thickness = 1) const;
    void plate() const;
    void button(const Rect& area, ButtonLook look) const;
    // A lit button with a label in its middle, which is hot under the pointer.
    void button(const Rect& area, std::string_view label, float size) const;
    void gauge(const Rect& area, float share, SDL_Color colour) const;
    void healthGauge(const Rect& area, float health, float most) const;
    void badge(const Rect& on, Corner corner, std::string_view label, float size, SDL_Color colour) const;
    // The type's painted picture, else its model, else its name.
    void picture(const Moment& m, const Rect& area, const sim::UnitType& type, int owner) const;

    void text(std::string_view words, float x, float y, float size,
              SDL_Color colour = hud_colour::text) const;
    void textEndingAt(std::string_view words, float x, float y, float size,
                      SDL_Color colour = hud_colour::text) const;
    // Shrinks and then shortens what is wider than `room`.
    void textFitted(std::string_view words, float x, float y, float size, float room,
                    SDL_Color colour = hud_colour::text) const;
    void textCentred(std::string_view words, const Rect& area, float size,
                     SDL_Color colour = hud_colour::text) const;

    const Rect rect;
    const float k;

  private:
    const HudLinks& links;
};

// Null when none holds the point.
const TypeIcon* iconAt(std::span<const TypeIcon> icons, WindowPoint at);

// Confines drawing to a rectangle of the window for as long as it lives.
class Clip {
  public:
    Clip(Gpu& gpu, const Rect& area);
    Clip(const Clip&) = delete;
    ~Clip() { SDL_RenderSetClipRect(renderer, nullptr); }

  private:
    SDL_Renderer* renderer;
};

}  // namespace vh::client
