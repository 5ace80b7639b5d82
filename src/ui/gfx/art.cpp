/*
 * Turns pixel pictures into blending textures. With smooth art on, a picture that is small enough
 * is doubled, has its clear pixels coloured and is uploaded for linear filtering; otherwise, or
 * when that fails, the source goes up as it is. The doubling compares each pixel with its four
 * direct neighbours.
 */
#include "ui/gfx/art.h"

#include <algorithm>
#include <cstring>

namespace vh {
namespace {

constexpr int largestSource = 1024;
// Limits the size before a further doubling, so with a larger `maxScale` a source of 1024 may
// still go from 2048 to 4096.
constexpr int largestToDoubleAgain = 2048;

SDL_Color pixelAt(ByteView pixels, std::size_t index) {
    SDL_Color pixel;
    std::memcpy(&pixel, &pixels[4 * index], 4);
    return pixel;
}

bool similar(SDL_Color a, SDL_Color b) {
    if (std::abs(a.a - b.a) > 24) return false;
    // Two nearly clear pixels match whatever their colours. Otherwise green weighs most: a
    // difference of 39 in green alone makes 117 and matches, 40 makes 120 and does not.
    return (a.a <= 7 && b.a <= 7) ||
           2 * std::abs(a.r - b.r) + 3 * std::abs(a.g - b.g) + std::abs(a.b - b.b) < 120;
}

SDL_Color mixed(SDL_Color a, SDL_Color centre, SDL_Color b) {
    const int alpha = (a.a + 2 * centre.a + b.a) / 4;
    // Alpha is the divisor below, so zero leaves here. It is rounded down, hence the cap: weights
    // that sum to 7 give alpha 1, and white would become 255 * 7 / 4 = 446.
    if (alpha == 0) return {};
    const auto channel = [&](Uint8 SDL_Color::*c) {
        return static_cast<Uint8>(
            std::min(255, (a.*c * a.a + 2 * (centre.*c) * centre.a + b.*c * b.a) / (4 * alpha)));
    };
    return {channel(&SDL_Color::r), channel(&SDL_Color::g), channel(&SDL_Color::b),
            static_cast<Uint8>(alpha)};
}

// One quarter of a doubled pixel, which lies between the neighbours `a` and `b`.
SDL_Color corner(SDL_Color a, SDL_Color centre, SDL_Color b) {
    return similar(a, b) && !similar(a, centre) ? mixed(a, centre, b) : centre;
}

Texture blendingTexture(Gpu& gpu, ByteView pixels, int width, int height) {
    Texture texture = gpu.create(width, height);
    if (!texture.upload(pixels)) return {};
    SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
    return texture;
}

Texture smoothTexture(Gpu& gpu, ByteView source, int width, int height, int maxScale) {
    Bytes pixels, doubled;
    int scale = 1;
    // The first doubling is unconditional. Each further one reads the last result, and the swap
    // keeps input and output apart. A `maxScale` of 3 ends at 4.
    do {
        art::upscale2x(scale == 1 ? source : ByteView(pixels), width * scale, height * scale, doubled);
        pixels.swap(doubled);
        scale *= 2;
    } while (scale < maxScale && std::max(width, height) * scale <= largestToDoubleAgain);
    bleedColours(pixels, width * scale);
    Texture texture = blendingTexture(gpu, pixels, width * scale, height * scale);
    if (texture) SDL_SetTextureScaleMode(texture.get(), SDL_ScaleModeLinear);
    return texture;
}

// A clear pixel that an earlier pass has coloured passes its colour on in the second pass.
void bleedOnce(Bytes& pixels, int width, int height, bool secondPass) {
    // Neighbours are read from a copy; otherwise colours filled in during this pass would spread
    // on in the direction of the scan.
    const Bytes before = pixels;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            std::uint8_t* const pixel = &pixels[4 * (std::size_t(y) * width + x)];
            if (pixel[3] != 0) continue;
            int red = 0, green = 0, blue = 0, count = 0;
            for (int row = std::max(0, y - 1); row <= std::min(height - 1, y + 1); ++row)
                for (int column = std::max(0, x - 1); column <= std::min(width - 1, x + 1); ++column) {
                    const SDL_Color other = pixelAt(before, std::size_t(row) * width + column);
                    if (other.a == 0 && !(secondPass && (other.r | other.g | other.b))) continue;
                    red += other.r, green += other.g, blue += other.b, ++count;
                }
            if (count == 0) continue;
            pixel[0] = static_cast<std::uint8_t>(red / count);
            pixel[1] = static_cast<std::uint8_t>(green / count);
            pixel[2] = static_cast<std::uint8_t>(blue / count);
        }
}

}  // namespace

void art::upscale2x(ByteView source, int width, int height, Bytes& out) {
    if (width <= 0 || height <= 0) return out.clear();
    out.resize(std::size_t{16} * width * height);
    const auto at = [&](int x, int y) { return pixelAt(source, std::size_t(y) * width + x); };
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const SDL_Color centre = at(x, y), up = at(x, std::max(y - 1, 0)),
                            down = at(x, std::min(y + 1, height - 1));
            const SDL_Color left = at(std::max(x - 1, 0), y), right = at(std::min(x + 1, width - 1), y);
            SDL_Color block[4] = {centre, centre, centre, centre};
            // A pixel whose neighbours match along either axis is in a flat area or on a straight
            // edge, and stays a plain block of four.
            if (!similar(up, down) && !similar(left, right)) {
                block[0] = corner(left, centre, up);
                block[1] = corner(up, centre, right);
                block[2] = corner(left, centre, down);
                block[3] = corner(down, centre, right);
            }
            // Each source row makes two output rows of 8 * width bytes. At width 10, pixel (3, 2)
            // starts at 320 + 24 = 344 and its lower half 80 bytes later.
            std::uint8_t* const top = &out[std::size_t{16} * y * width + 8 * x];
            std::memcpy(top, block, 8);
            std::memcpy(top + 8 * width, block + 2, 8);
        }
}

Texture art::makeTexture(Gpu& gpu, ByteView source, int width, int height, int* outScale, int maxScale) {
    if (outScale) *outScale = 1;
    // Dividing the size counts whole rows without a product that could overflow. A source with too
    // few is refused; extra bytes are allowed.
    if (width <= 0 || height <= 0 || source.size() / 4 / width < std::size_t(height)) return {};
    if (gpu.art.smoothArt && std::max(width, height) <= largestSource)
        if (Texture smooth = smoothTexture(gpu, source, width, height, maxScale)) {
            if (outScale) *outScale = smooth.width() / width;
            return smooth;
        }
    return blendingTexture(gpu, source, width, height);
}

void bleedColours(Bytes& pixels, int width) {
    std::size_t firstClear = 3;
    while (firstClear < pixels.size() && pixels[firstClear] != 0) firstClear += 4;
    if (width <= 0 || firstClear >= pixels.size()) return;  // spares a backdrop two copies of its megabytes
    const int height = static_cast<int>(pixels.size() / 4 / width);
    for (const bool secondPass : {false, true}) bleedOnce(pixels, width, height, secondPass);
}

// SDL fills the whole texture from the copy, so the texture must be `width` wide and the picture
// must have all its rows.
void premulUpload(SDL_Texture* texture, ByteView pixels, int width) {
    Bytes bled(pixels.begin(), pixels.end());
    bleedColours(bled, width);
    SDL_UpdateTexture(texture, nullptr, bled.data(), 4 * width);
    SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_BLEND);
}

}  // namespace vh
