#include "client/art/mini_logos.h"

#include <algorithm>
#include <cstring>

namespace vh::client {
namespace {

constexpr int plainSide = 12, largestSide = 64;
constexpr SDL_Color borderColour{16, 16, 20, 255};

SDL_Color sample(const ModelTextureFrame& logo, int x, int y, int side) {
    SDL_Color colour;
    const auto row = static_cast<std::size_t>(y * logo.height / side);
    std::memcpy(&colour, &logo.pixels[4 * (row * logo.width + x * logo.width / side)], 4);
    return colour;
}

}  // namespace

MiniLogos makeMiniLogos(Gpu& gpu, const ModelTexture* strip,
                        std::span<const SDL_Color, colourCount> colours) {
    if (strip && strip->frames.size() != colourCount) strip = nullptr;
    const int side = strip ? std::min(strip->frames[0].width, largestSide) : plainSide;
    const int stride = side + 1, width = stride * (colourCount + 1);
    const int border = std::max(side / plainSide, 1);

    std::vector<SDL_Color> pixels(static_cast<std::size_t>(width) * side);
    MiniLogos result;
    for (std::size_t cell = 0; cell <= colourCount; ++cell) {
        const int left = stride * static_cast<int>(cell);
        const bool isHover = cell == colourCount;
        const float across = width;
        (isHover ? result.hover : result.logos[cell]) = {{left, 0, side, side},
                                                         {left / across, 0, side / across, 1}};
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) {
                const bool onEdge = std::min({x, y, side - 1 - x, side - 1 - y}) < border;
                SDL_Color& pixel = pixels[y * width + left + x];
                if (isHover) pixel = withAlpha(pureWhite, onEdge ? 255 : 0);
                else if (strip) pixel = sample(strip->frames[cell], x, y, side);
                else pixel = onEdge ? borderColour : colours[cell];
            }
    }

    result.texture = gpu.create(width, side);
    if (result.texture && SDL_UpdateTexture(result.texture.get(), nullptr, pixels.data(), 4 * width) == 0)
        SDL_SetTextureBlendMode(result.texture.get(), SDL_BLENDMODE_BLEND);
    return result;
}

}  // namespace vh::client
