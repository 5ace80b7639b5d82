#include "data/archives/vfs.h"
#include "data/art/palette.h"
#include "data/maps/minimap.h"

namespace vh::terrain {

gaf::Palette loadGamePalette(const hpi::Vfs& data) {
    try {
        return gaf::Palette::fromBytes(data.read("palettes/palette.pal"), "palette.pal");
    } catch (const std::exception&) {
        gaf::Palette greys;
        for (std::size_t i = 0; i < greys.colors.size(); ++i) {
            const auto level = static_cast<std::uint8_t>(i);
            greys.colors[i] = {level, level, level, 255};
        }
        return greys;
    }
}

}  // namespace vh::terrain
