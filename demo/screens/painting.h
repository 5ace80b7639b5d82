#pragma once

#include "demo/art/canvas.h"
#include "demo/art/noise.h"
#include "demo/art/palette.h"

#include <span>
#include <string_view>

// Pictures in true colour, for backdrops. They come down to a palette only when they are written.
namespace vh::demo {

// Each part from 0 to 255; brighter is allowed until the picture is written.
struct Tint {
    double r = 0, g = 0, b = 0;
};
constexpr Tint operator+(Tint a, Tint b) { return {a.r + b.r, a.g + b.g, a.b + b.b}; }
constexpr Tint operator*(Tint a, double by) { return {a.r * by, a.g * by, a.b * by}; }
constexpr Tint mixed(Tint a, Tint b, double t) { return a * (1 - t) + b * t; }
// The colour at `t` of 0 to 1 along stops that are evenly spaced.
Tint along(std::span<const Tint> stops, double t);

struct Box {
    int x, y, width, height;
    constexpr Box grown(int by) const { return {x - by, y - by, width + 2 * by, height + 2 * by}; }
};

struct Painting {
    int width = 0, height = 0;
    std::vector<Tint> pixels;

    Painting() = default;
    Painting(int w, int h)
        : width(w), height(h), pixels(static_cast<std::size_t>(w) * static_cast<std::size_t>(h)) {}

    Tint& at(int x, int y) { return pixels[static_cast<std::size_t>(y) * width + x]; }
    Tint at(int x, int y) const { return pixels[static_cast<std::size_t>(y) * width + x]; }
    void blend(int x, int y, Tint tint, double cover) {
        if (x >= 0 && y >= 0 && x < width && y < height)
            at(x, y) = mixed(at(x, y), tint, clamped(cover, 0, 1));
    }
    void wash(Box box, Tint tint, double cover = 1);
    Painting cut(Box box) const;
    void paste(const Painting& other, int x, int y);
};

// A plate of smoked slate with a bevel and a rivet in each corner.
void paintPanel(Painting& painting, Box box);
// A dark hollow, for lists and pictures.
void paintWell(Painting& painting, Box box);
// Letters of cast brass, `size` pixels to a step of the alphabet's grid, centred on `x`.
void paintHeading(Painting& painting, std::string_view text, double x, double top, double size);
// Small letters that begin at `x`.
void paintCaption(Painting& painting, std::string_view text, int x, int top, Tint ink = {226, 192, 124});
int captionWidth(std::string_view text);

// A palette for some paintings. The entries that buttons and fonts use stay as in the game's palette, because
// a screen shows those in the palette of its backdrop; the others go to the colours that the paintings need
// most.
class Inks {
  public:
    explicit Inks(std::span<const Painting> paintings);

    const std::array<Rgb, 256>& colors() const { return entries; }
    Canvas print(const Painting& painting);
    std::uint8_t nearestTo(Tint tint);

  private:
    std::array<Rgb, 256> entries = palette();
    std::vector<std::int16_t> known = std::vector<std::int16_t>(64 * 64 * 64, -1);
};

}  // namespace vh::demo
