#pragma once

#include "base/bytes.h"
#include "ui/gfx/points.h"
#include "ui/screens/screen_context.h"

#include <filesystem>
#include <string_view>

namespace vh {

// Returns the file of that lower-case name in the folder "data" of an installation, in whatever case the two
// are spelled there. Empty when there is none.
std::filesystem::path findMovie(const std::filesystem::path& dataDir, std::string_view name);

// Plays that movie with its sound over the whole window, until it ends or the player skips it. One that is
// missing or broken counts as watched. The pointer is left hidden.
void playIntro(const ScreenContext& lent, const std::filesystem::path& dataDir, std::string_view name);

// How a movie's pictures are to be shown.
struct MovieShape {
    PixelSize size;
    double pixelAspect = 1;
    bool lineDoubled = false;  // A black line goes under each of its lines.

    PixelSize textureSize() const { return {size.w, lineDoubled ? 2 * size.h : size.h}; }
    // As large as fits, and centred. Doubled lines are enlarged by whole numbers only, so that they stay
    // even.
    Rect placeIn(PixelSize window) const;
};

// True for the file of an interlaced Smacker movie, which holds every second line only.
bool isLineDoubled(ByteView file);

}  // namespace vh
