#pragma once

#include "base/bytes.h"

#include <array>
#include <cstdint>
#include <filesystem>
#include <string_view>

namespace vh::gaf {

struct Color {
    std::uint8_t red = 0, green = 0, blue = 0, alpha = 0;
    bool operator==(const Color&) const = default;
};

struct Palette {
    std::array<Color, 256> colors;

    // Takes a raw palette file or a whole PCX picture.
    static Palette fromBytes(ByteView bytes, std::string_view name);
    static Palette load(const std::filesystem::path& file);
};

// Rows from the top without gaps, each pixel red, green, blue, alpha.
struct Image {
    std::int32_t width = 0;
    std::int32_t height = 0;
    Bytes pixels;
};

Image loadPcx(ByteView bytes, std::string_view name);

}  // namespace vh::gaf
