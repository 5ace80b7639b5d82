#pragma once

#include "client/art/model_textures.h"

namespace vh::client {

// The pictures of radar blips, side by side in one texture.
struct MiniLogos {
    struct Cell {
        SDL_Rect source{};
        SDL_FRect coordinates{};
    };

    Texture texture;  // empty when the driver refused it
    std::array<Cell, colourCount> logos;
    Cell hover;  // a white outline
};

// Without a logo strip the blips are squares of the player colours.
MiniLogos makeMiniLogos(Gpu& gpu, const ModelTexture* strip, std::span<const SDL_Color, colourCount> colours);

}  // namespace vh::client
