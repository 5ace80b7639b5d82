#pragma once

#include "ui/screens/screen_context.h"
#include "ui/text/cursor_set.h"

#include <SDL_events.h>
#include <chrono>

namespace vh {

// What the screens that run a loop of their own have in common: the pointer, the fullscreen key, the
// streaming panel, and presenting.
class ScreenLoop {
  public:
    // A screen that shows secrets tells a running stream by itself when to take its picture.
    enum class OnAir { WholeFrames, ByTheScreen };

    // Loads the cursors and forgets waiting clicks, so that the one which led here is not seen again.
    explicit ScreenLoop(const ScreenContext& lent, OnAir streamed = OnAir::WholeFrames);

    // A screen on which the art options can be changed calls this again when they have.
    void loadCursors();
    bool hasCursors() const { return cursors.loaded(); }
    // Takes the next event that is the screen's business.
    bool poll(SDL_Event& event);
    // Clears the window to black and returns its size.
    PixelSize beginFrame();
    // Adds the pointer and the overlay, presents, and sleeps.
    void endFrame(std::chrono::milliseconds pause);

  private:
    void showPointer();

    ScreenContext context;
    OnAir onAir;
    CursorSet cursors;
};

}  // namespace vh
