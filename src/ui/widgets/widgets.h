#pragma once

#include "ui/widgets/hot_list.h"
#include "ui/widgets/text_entry.h"

namespace vh {

class Gpu;

constexpr SDL_Color buttonFill{60, 66, 86, 255};

struct ButtonStyle {
    SDL_Color fill = buttonFill;
    float textScale = 2;
    bool capsOnly = false;  // the label is centred by its capitals, whatever hangs below them
};

// How a field shows its text. A revealed password needs small letters, which the block font lacks.
// A selected text is what the next letter replaces.
enum class FieldText { Plain, Hidden, Revealed, Selected };

// Widgets without objects: each call draws one and enters it in the hot list. A screen calls `beginFrame`,
// draws itself from its state, and hands presses to `hots`. The actions refer to this object, so it stays
// put.
class Widgets {
  public:
    // Plays an interface sound by its key. The label is for the log.
    using SoundHook = std::function<void(const std::string& key, const std::string& label)>;

    Widgets(Gpu& device, SoundHook playSound) : gpu(device), sound(std::move(playSound)) {}
    Widgets(const Widgets&) = delete;
    Widgets& operator=(const Widgets&) = delete;

    HotList hots;
    TextFocus focus;
    // Set while drawing a screen that lies under an overlay.
    bool hoverOff = false;

    void beginFrame(CanvasPoint pointerNow);
    CanvasPoint mouse() const { return pointer; }
    bool hot(const Rect& area) const { return !hoverOff && area.touches(pointer); }

    void button(const Rect& area, const std::string& label, bool enabled, std::function<void()> onClick,
                const ButtonStyle& style = {});
    // A button that steps a value: forwards with the left mouse button, backwards with the right one.
    void cycle(const Rect& area, const std::string& label, bool enabled, std::function<void(int)> onStep,
               float textScale = 2);
    // A caption at `y` and a box of one line below it, together 36 high. A press on the box gives it the
    // focus.
    void field(float x, float y, float width, std::string_view caption, std::string_view text, int fieldId,
               bool enabled = true, FieldText kind = FieldText::Plain);
    void colorSwatch(float x, float y, float size, SDL_Color colour, std::function<void(int)> onStep);
    // Draws a band that says "CLICK" across the area while the pointer is on it.
    void clickHint(const Rect& area);

  private:
    Gpu& gpu;
    SoundHook sound;
    CanvasPoint pointer{-1, -1};
};

// Draws a row of small squares in place of as many characters of this size, and returns their width.
float drawPips(Gpu& gpu, float x, float y, std::size_t count, float size, SDL_Color colour);

// Returns lines of at most `width` that hold the names. Each group begins a new line.
std::vector<std::string> packItems(const std::vector<std::vector<std::string>>& groups, float size,
                                   float width);

}  // namespace vh
