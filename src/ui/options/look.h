#pragma once

#include "ui/gfx/gpu.h"

#include <SDL_events.h>
#include <optional>
#include <string_view>

// What the options, the hotkeys and the menu share: their unit of length, their colours and their boxes.
namespace vh::look {

// A window measured in the units in which panels are laid out.
struct Space {
    float scale = 1;  // pixels in a unit
    float w = 0, h = 0;

    static Space of(PixelSize window);

    SDL_FPoint toUnits(float x, float y) const { return {x / scale, y / scale}; }
    Rect whole() const { return {0, 0, w, h}; }
    // Returns the place of a press of this mouse button, if the event is one.
    std::optional<SDL_FPoint> pressOf(const SDL_Event& event, Uint8 button = SDL_BUTTON_LEFT) const;
};

// While this lives, the renderer draws in the units of the space.
class InSpace {
  public:
    InSpace(Gpu& gpu, const Space& space);

  private:
    RenderState before;
};

// While this lives, nothing is drawn outside the area.
class Clipped {
  public:
    Clipped(Gpu& device, const Rect& area);
    ~Clipped();

  private:
    Gpu& gpu;
};

struct BoxColours {
    SDL_Color fill, edge, text = {};
};

constexpr SDL_Color titleColour{235, 225, 180, 255}, heading{150, 200, 235, 255};
constexpr SDL_Color rowLabel{225, 230, 240, 255}, dimLabel{105, 110, 122, 255}, quiet{130, 140, 160, 255};
constexpr SDL_Color warning{240, 190, 90, 255}, errorColour{240, 130, 120, 255};
constexpr SDL_Color boxEdge{130, 140, 170, 255}, dimEdge{70, 76, 92, 255},
    panelEdgeColour{120, 130, 160, 255};
constexpr BoxColours buttonColours{{60, 66, 86, 255}, boxEdge, {228, 232, 242, 255}};
constexpr BoxColours field{{52, 60, 82, 255}, boxEdge, {215, 225, 245, 255}};
constexpr BoxColours fileField{{35, 40, 56, 255}, {110, 120, 150, 255}, field.text};
constexpr BoxColours disabled{{34, 38, 46, 255}, dimEdge, {110, 115, 125, 255}};

constexpr float labelSize = 2, valueSize = 1.6F, noteSize = 1.3F, buttonSize = 2.2F;

inline Rect centredIn(const Rect& area, float w, float h) {
    return {area.x + (area.w - w) / 2, area.y + (area.h - h) / 2, w, h};
}

// The edge is one pixel wide at any scale.
void drawBox(Gpu& gpu, const Rect& area, const BoxColours& colours);
void drawButton(Gpu& gpu, const Rect& area, std::string_view label, float size, const BoxColours& colours);
// Draws a text from `x` on, at the height of the middle of `line`.
void textInLine(Gpu& gpu, std::string_view text, float x, const Rect& line, float size, SDL_Color colour);
// Draws a text whose top is `y`, in the middle of the width of `area`.
void textAcross(Gpu& gpu, std::string_view text, const Rect& area, float y, float size, SDL_Color colour);

inline bool isKey(const SDL_Event& event, SDL_Keycode key) {
    return event.type == SDL_KEYDOWN && event.key.keysym.sym == key;
}
inline bool isEnter(const SDL_Event& event) {
    return isKey(event, SDLK_RETURN) || isKey(event, SDLK_KP_ENTER);
}

}  // namespace vh::look
