#pragma once

#include "ui/gfx/gpu.h"

#include <filesystem>
#include <memory>
#include <optional>
#include <span>

namespace vh {
class WallClock;
}

namespace vh::client {

struct Messages;

// A picture of the whole map, a pixel for a world unit. It is larger than the window, so it is drawn a tile
// in each frame, and then saved by a thread of its own while the match goes on. Progress and failures are
// lines of chat.
class Poster {
  public:
    Poster(Gpu& source, const WallClock& wallClock, Messages& chat);
    ~Poster();

    // It goes into "screenshots" in the first of `homes` where that can be written. Does nothing while a
    // poster is being drawn.
    void start(PixelSize map, std::span<const std::filesystem::path> homes);
    // The part of the map that is to be drawn now, at the top left of the window; empty when there is none.
    std::optional<SDL_Rect> nextTile(PixelSize view);
    // Reads that tile back from the renderer. After the last one the writing begins.
    void takeTile(const SDL_Rect& tile);
    // Shows what the writing threads have to say.
    void showNotes();

  private:
    struct Job;
    struct Notes;

    void finish();

    Gpu& gpu;
    const WallClock& clock;
    Messages& messages;
    std::unique_ptr<Job> job;
    std::shared_ptr<Notes> notes;  // a writer may outlive the view
};

}  // namespace vh::client
