#include "client/art/game_palette.h"

#include "base/report.h"
#include "data/archives/vfs.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace vh::client {
namespace {

std::optional<gaf::Palette> readPalette(const hpi::Vfs& vfs, std::string_view path) {
    try {
        if (const auto bytes = vfs.tryRead(path)) return gaf::Palette::fromBytes(*bytes, path);
    } catch (const std::exception& error) {
        reportOnce(error.what());
    }
    return std::nullopt;
}

std::uint8_t nearestIndex(const gaf::Palette& palette, gaf::Color wanted) {
    const auto nearest = std::ranges::min_element(palette.colors, {}, [&](gaf::Color color) {
        return std::abs(color.red - wanted.red) + std::abs(color.green - wanted.green) +
               std::abs(color.blue - wanted.blue);
    });
    return static_cast<std::uint8_t>(nearest - palette.colors.begin());
}

}  // namespace

GamePalette loadGamePalette(const hpi::Vfs& vfs) {
    const auto game = readPalette(vfs, "palettes/palette.pal");
    if (!game) return {};
    const auto gui = readPalette(vfs, "palettes/guipal.pal");

    GamePalette palette{true, *game};
    for (std::size_t i = 0; i < game->colors.size(); ++i) {
        const gaf::Color color = game->colors[i];
        palette.rgba[i] = std::uint32_t{color.red} << 24 | color.green << 16 | color.blue << 8 | 0xFF;
        palette.guiToGame[i] = gui ? nearestIndex(*game, gui->colors[i]) : static_cast<std::uint8_t>(i);
    }
    return palette;
}

}  // namespace vh::client
