#pragma once

#include "base/bytes.h"
#include "data/text/tdf.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vh::hpi {
class Vfs;
}

namespace vh::mapgen {

// The installed game as the generator sees it: without mods, packages and the player's own maps, which differ
// from machine to machine and from the lobby to the match.
class GameFiles {
  public:
    explicit GameFiles(const hpi::Vfs& dataSet);

    // Returns name keys in ascending order, so that the spelling of a file changes no map.
    std::vector<std::string> list(std::string_view folder, std::string_view extension) const;
    std::optional<Bytes> tryRead(std::string_view path) const;
    std::optional<std::uint64_t> sizeOf(std::string_view path) const;
    // Returns the file name of the archive that holds the file, in lower case.
    std::string archiveOf(std::string_view path) const;
    // True when the file comes from an archive of the game itself, and not from one that a player has added.
    bool isShipped(std::string_view path) const;
    // True when no archive of maps is known by its name. The game's own are then told by their kind.
    bool guessesShipped() const { return namesUnknown; }
    // A file that is missing or damaged has no sections.
    tdf::Node readText(std::string_view path) const;

  private:
    const hpi::Vfs& data;
    bool namesUnknown = false;
};

constexpr std::string_view palettePath = "palettes/palette.pal";

// The game's palette. Without one, every index stands for the grey of that brightness.
class Colours {
  public:
    using Rgb = std::array<int, 3>;

    explicit Colours(const GameFiles& files);

    bool arePresent() const { return present; }
    const Rgb& operator[](std::uint8_t index) const { return table[index]; }
    // Returns ten times the brightness, which runs from 0 to 255.
    int luminance(std::uint8_t index) const {
        return 3 * table[index][0] + 6 * table[index][1] + table[index][2];
    }
    // Returns the mean brightness of a tile.
    std::uint8_t shadeOf(ByteView pixels) const;

  private:
    std::array<Rgb, 256> table;
    bool present = false;
};

// Returns the pixels of one of the tiles that lie back to back in `tileGfx`.
ByteView pixelsOf(ByteView tileGfx, std::size_t tile);

// The start value of all the generator's FNV digests.
constexpr std::uint64_t digestStart = 0x14650fb0739d0383;
std::uint64_t digestOf(ByteView bytes);

}  // namespace vh::mapgen
