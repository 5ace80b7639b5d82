#pragma once

#include "base/cursor_image.h"
#include "data/art/gaf.h"
#include "ui/gfx/cursor_id.h"
#include "ui/gfx/gpu.h"

#include <SDL_mouse.h>
#include <array>
#include <map>

namespace vh {

// How the last attempt to hand a cursor to the system went, for the options screen.
struct HardwareCursorStatus {
    bool attempted = false, fellBack = false;
    int width = 0, height = 0;
};
HardwareCursorStatus& hardwareCursorStatus();

// The cursor of ours that the system shows now, for a stream to paint in. Its `cursor` is null without one.
struct ShownCursor {
    SDL_Cursor* cursor = nullptr;
    std::shared_ptr<const video::CursorImage> image;
    float scale = 1;
};
ShownCursor& shownHardwareCursor();

// The animated cursors of the game data, drawn by us or handed to the system. It must die before its Gpu.
class CursorSet {
  public:
    // Replaces the set, with the art options of the Gpu. Returns whether the normal cursor was found.
    bool load(Gpu& gpu, const hpi::Vfs& vfs);
    bool loaded() const { return has(CursorId::Normal); }
    bool has(CursorId kind) const { return frameCount(kind) != 0; }
    std::size_t frameCount(CursorId kind) const;
    // Returns the frame that an animation shows at a tick of 30 a second.
    std::size_t frameAtTick(CursorId kind, std::uint64_t tick) const;

    // Draws one frame with its hot spot at (x, y). The frame number wraps; a missing kind draws nothing.
    void drawFrame(Gpu& gpu, CursorId kind, std::uint64_t frame, float x, float y, int scale,
                   SDL_Color tint = pureWhite) const;
    // These two animate by the time, and take the normal cursor for a missing kind.
    void draw(Gpu& gpu, CursorId kind, float x, float y, int scale, SDL_Color tint,
              std::uint64_t nowMs) const;
    // Call it every frame. Returns whether the kind is now the system's cursor.
    bool applyHardware(CursorId kind, int scale, SDL_Color tint, std::uint64_t nowMs);

    // Shows this frame's pointer: through the system if that is wanted and works, else drawn at `pointer`.
    // Without any cursors the system's arrow stays.
    void show(Gpu& gpu, CursorId kind, WindowPoint pointer, bool wantHardware, std::uint64_t nowMs,
              SDL_Color tint = pureWhite);

  private:
    struct Picture {
        gaf::Frame art;
        Texture texture;
    };
    struct SystemCursor {
        struct Free {
            void operator()(SDL_Cursor* cursor) const;
        };
        std::unique_ptr<SDL_Cursor, Free> handle;
        std::shared_ptr<const video::CursorImage> image;
    };

    const std::vector<Picture>& framesOf(CursorId kind) const {
        return kinds[static_cast<std::size_t>(kind)];
    }

    std::array<std::vector<Picture>, cursorCount> kinds;
    ArtOptions options;
    std::map<const Picture*, SystemCursor> systemCursors;
    int systemScale = 0, refusedScale = 0;
    SDL_Color systemTint{};
};

// Returns a cursor's frame as the system gets it: enlarged, tinted, and padded until it holds its hot spot.
video::CursorImage cursorImage(const gaf::Frame& frame, int scale, SDL_Color tint, const ArtOptions& options);

}  // namespace vh
