#pragma once

#include "base/bytes.h"
#include "base/stop_token.h"

#include <cstdint>
#include <utility>

namespace vh::hpi {
class Vfs;
}
namespace vh::gaf {
struct Palette;
}
namespace vh::tnt {
struct Map;
}

// The radar picture that a map carries: 252 x 252 palette indexes, with the whole map in the top-left corner,
// its longer side 252 pixels long.
namespace vh::terrain {

constexpr std::int32_t minimapSide = 252;

struct MinimapPicture {
    std::int32_t width = minimapSide;
    std::int32_t height = minimapSide;
    std::int32_t contentWidth = minimapSide;  // the part that the map covers
    std::int32_t contentHeight = minimapSide;
    Bytes pixels;  // RGBA; empty when the map has no graphics or the work was cancelled
};

// Returns the palette in palettes/palette.pal, or a ramp of greys when that file is missing or damaged.
gaf::Palette loadGamePalette(const hpi::Vfs& data);

// Returns the width and height in pixels of a map of these proportions, scaled so that its longer side is
// minimapSide.
std::pair<std::int32_t, std::int32_t> vhMinimapFit(std::int32_t columns, std::int32_t rows);

// The part of the stored minimap that the map covers.
std::pair<std::int32_t, std::int32_t> minimapContent(const tnt::Map& map);

MinimapPicture minimapPreview(const tnt::Map& map, const gaf::Palette& palette, const StopToken& cancel);

// Gives the map its minimap; a map without tile graphics stays as it is. Throws "Save cancelled".
void generateMinimap(tnt::Map& map, const gaf::Palette& palette, const StopToken& cancel);

}  // namespace vh::terrain
