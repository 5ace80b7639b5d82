#pragma once

#include "data/art/palette.h"

#include <SDL_pixels.h>
#include <array>
#include <cstdint>

namespace vh::hpi {
class Vfs;
}

namespace vh::client {

// The colours of the data set in the forms that drawing wants. Without a palette file all are transparent
// black and `ready` is false.
struct GamePalette {
    bool ready = false;
    gaf::Palette source{};
    std::array<std::uint32_t, 256> rgba{};      // red in the top byte, alpha in the lowest
    std::array<std::uint8_t, 256> guiToGame{};  // the nearest game colour to each colour of the interface

    SDL_Color color(std::uint8_t index) const {
        const gaf::Color& entry = source.colors[index];
        return {entry.red, entry.green, entry.blue, 255};
    }
};

GamePalette loadGamePalette(const hpi::Vfs& vfs);

}  // namespace vh::client
