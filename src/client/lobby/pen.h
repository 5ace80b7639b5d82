#pragma once

#include "ui/gfx/shapes.h"
#include "ui/text/text.h"
#include "ui/widgets/widgets.h"

#include <optional>

namespace vh {
class Secret;
}

namespace vh::client {

constexpr SDL_Color amber{235, 205, 120, 255};    // Notes and highlights.
constexpr SDL_Color redTone{255, 130, 110, 255};  // Refusals, and numbers that do not fit.
constexpr SDL_Color bright{225, 230, 240, 255}, plain{205, 210, 225, 255}, soft{180, 185, 195, 255},
    faint{150, 155, 165, 255}, dim{130, 135, 150, 255}, progressColour{200, 200, 210, 255},
    prompt{225, 215, 170, 255}, transfer{205, 190, 135, 255};
constexpr SDL_Color well{24, 26, 34, 255}, wellEdge{70, 76, 96, 255}, controlEdge{90, 100, 130, 255},
    goFill{70, 110, 70, 255}, chosenTab{56, 74, 96, 255}, otherTab{34, 38, 50, 255};
constexpr float canvasMiddle = canvasWidth / 2;

enum class Field { None, Chat, RecipeName, MapFilter, CosmeticFilter, GameFilter, GameName, Password };

// What the lobby's screens draw with. Drawing a control also says what it does, so whatever is not on the
// screen cannot be pressed, scrolled, dragged or typed into. The actions are kept until the next frame and
// may refer only to what lives as long.
class Pen {
  public:
    struct Drag {
        Rect area;
        std::function<void(CanvasPoint)> move;
        std::function<void()> end = {};
        bool movesOnPress = false;  // A slider jumps to the pointer; the thumb of a scroll bar does not.
    };

    Pen(Gpu& device, Widgets::SoundHook playSound) : gpu(device), ui(device, std::move(playSound)) {}

    Gpu& gpu;
    Widgets ui;

    void beginFrame(CanvasPoint pointer, std::uint64_t timeMs);
    // Takes away all controls that have been drawn so far.
    void forgetControls();
    // Darkens all that has been drawn so far and takes away its controls, for what is to lie on top.
    void cover();
    // Drops the focus of a field that was not drawn.
    void endFrame();
    std::uint64_t nowMs() const { return now; }

    void text(std::string_view words, float x, float y, float size, SDL_Color colour);
    void centred(std::string_view words, float middle, float y, float size, SDL_Color colour);
    void rightAligned(std::string_view words, float right, float y, float size, SDL_Color colour);
    // Shrinks the text about its middle line to as little as `least`, and then shortens it. Returns its
    // width.
    float fitted(std::string_view words, float x, float y, float width, float size, float least,
                 SDL_Color colour);
    float shortened(std::string_view words, float x, float y, float width, float size, SDL_Color colour) {
        return fitted(words, x, y, width, size, size, colour);
    }
    void box(const Rect& area, SDL_Color inside, SDL_Color edge);
    // Covers the screen with a dialog of this size, and returns its place.
    Rect dialog(float width, float height);
    // Lets the area throb until that time.
    void pulse(const Rect& area, std::uint64_t untilMs);

    // A box of one line. Its placeholder shows while it is empty and has no focus.
    void lineBox(const Rect& area, Field field, std::string_view words, float size,
                 std::string_view placeholder = {});
    // Typing goes to this text while the field has the focus.
    void typesInto(Field field, std::string& words, TextFilter filter,
                   std::function<void(TextEdit)> edited = {});
    void typesInto(Field field, Secret& password, TextFilter filter);
    bool hasFocus(Field field) const { return ui.focus.field() == static_cast<int>(field); }
    void focus(Field field);

    // The action gets the notches, positive for a turn away from the player.
    void scrolls(const Rect& area, std::function<void(int)> turned);
    void drags(Drag drag) { dragAreas.push_back(std::move(drag)); }
    bool isDragging() const { return held.has_value(); }

    // Hands a key, a text, a press, a release, a motion or a turn of the wheel to the control that it is for.
    void input(const SDL_Event& event, CanvasPoint at);

  private:
    void type(const SDL_Event& event);
    void press(int button, CanvasPoint at);
    void release();

    std::uint64_t now = 0;
    std::vector<std::pair<Field, std::function<TextEdit(const SDL_Event&)>>> fields;
    std::vector<std::pair<Rect, std::function<void(int)>>> wheelAreas;
    std::vector<Drag> dragAreas;
    std::optional<Drag> held;
};

// Breaks the text into one or two lines. What does not fit into the second is cut off.
std::vector<std::string> twoLines(std::string_view text, float size, float width);

// The part of a list that is shown, in rows.
struct ListWindow {
    int rows, visible;

    bool overflows() const { return rows > visible; }
    int clamp(int first) const { return std::max(0, std::min(first, rows - visible)); }
    // Returns the thumb of a scroll bar that fills `track`. The list must overflow.
    Rect thumb(const Rect& track, int first, float leastHeight) const;
};

}  // namespace vh::client
