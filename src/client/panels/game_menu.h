#pragma once

#include "ui/gfx/points.h"

#include <SDL_events.h>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace vh {
class Gpu;
}

namespace vh::client {

// The column of buttons that Escape lays over a match. It only tells what was chosen; the match runs on.
class GameMenu {
  public:
    enum class Entry : std::uint8_t {
        Resume,
        Game,
        Graphics,
        Interface,
        Audio,
        Voice,
        Controls,
        Streaming,
        Surrender,
        MainMenu,
        Quit
    };

    bool isOpen() const { return shown; }
    void open() { shown = true; }

    // What leaving does to others; empty when it does nothing.
    std::string warning;

    // The last button is `wayOut`, which is Surrender, MainMenu or Quit. `scale` is cut back where the window
    // has no room for it.
    void draw(Gpu& gpu, PixelSize window, WindowPoint pointer, Entry wayOut, float scale = 1);
    // Returns the entry that the event has chosen, and closes then. A surrender takes two clicks, and so does
    // leaving against a warning.
    std::optional<Entry> input(const SDL_Event& event);

    // Where the entry's button was drawn last; empty if it was not.
    Rect rectOf(Entry entry) const;

  private:
    struct Button {
        Entry entry;
        Rect rect;
    };

    const char* labelOf(Entry entry) const;
    bool asksTwice(Entry entry) const;
    void drawHead(Gpu& gpu, const Rect& plate) const;
    std::optional<Entry> choose(Entry entry);

    bool shown = false;
    std::optional<Entry> armed;  // It was clicked once, and asks to be clicked again.
    std::vector<Button> buttons;
};

}  // namespace vh::client
