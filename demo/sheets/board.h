#pragma once

#include "demo/art/palette.h"
#include "demo/writers/gaf.h"

#include <filesystem>
#include <vector>

namespace vh::demo {

// A picture in true colour on which art is laid out to be looked at.
class Board {
  public:
    Board(int w, int h, std::uint8_t ground);
    void fill(int x, int y, int w, int h, std::uint8_t index);
    void draw(const GafFrame& frame, int x, int y);  // with its anchor at the place
    void shade(const GafFrame& shadow, int x, int y);
    Rgb& at(int x, int y) { return pixels[static_cast<std::size_t>(y) * width + x]; }
    Rgb at(int x, int y) const { return pixels[static_cast<std::size_t>(y) * width + x]; }
    Board halved() const;  // each pixel the mean of four
    void save(const std::filesystem::path& file) const;

    const int width, height;

  private:
    template <typename Change>
    void each(const GafFrame& frame, int x, int y, Change change);
    std::vector<Rgb> pixels;
};

}  // namespace vh::demo
