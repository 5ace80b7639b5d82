/*
 * Reads the game's palette through the virtual file system, with a computed ramp of greys to fall
 * back on.
 */
#include "data/archives/optional_file.h"
#include "data/art/palette.h"
#include "data/maps/minimap.h"

namespace vh::terrain {

gaf::Palette loadGamePalette(const hpi::Vfs& data) {
    constexpr std::string_view path = "palettes/palette.pal";
    if (const auto palette = hpi::readOptional(
            data, path, [&](const Bytes& file) { return gaf::Palette::fromBytes(file, path); },
            hpi::IfMissing::Reported))
        return *palette;
    // Each index becomes the opaque grey of its own level: 200 gives {200, 200, 200, 255}.
    gaf::Palette greys;
    for (std::size_t i = 0; i < greys.colors.size(); ++i) {
        const auto level = static_cast<std::uint8_t>(i);
        greys.colors[i] = {level, level, level, 255};
    }
    return greys;
}

}  // namespace vh::terrain
