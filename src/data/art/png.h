#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <filesystem>

// Both throw std::runtime_error and leave no file behind that holds only a part of the picture.
namespace vh::png {

// Screen-sized pictures: red, green, blue, alpha.
void write(const std::filesystem::path& file, std::int32_t width, std::int32_t height, ByteView rgba);

// Pictures of any size, such as posters of whole maps: red, green, blue. Needs memory for one row.
void writeRgb(const std::filesystem::path& file, std::int32_t width, std::int32_t height, ByteView rgb);

}  // namespace vh::png
