#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace vh::tnt {

constexpr std::uint16_t noFeature = 0xFFFF;
constexpr int tilePixels = 32 * 32;

// The terrain of a map: cells of 16 map units with a height and a feature each, two by two under a graphic
// tile. All planes are row by row from the north-west.
struct Map {
    std::int32_t width = 0;  // cells
    std::int32_t height = 0;
    std::int32_t seaLevel = 0;
    std::int32_t tilesWide = 0;
    std::int32_t tilesHigh = 0;
    std::vector<std::uint8_t> heights;
    std::vector<std::uint16_t> featureAt;  // into featureNames, or a marker of 0xFFFB and above
    std::vector<std::uint16_t> tileMap;    // into tileGfx
    std::vector<std::uint8_t> tileGfx;     // tileCount x tilePixels palette indexes
    std::int32_t tileCount = 0;            // 0: the map has no graphics and every tile is blank
    std::vector<std::uint8_t> cellExtra;   // kept for whoever wrote it
    std::int32_t minimapWidth = 0;
    std::int32_t minimapHeight = 0;
    std::vector<std::uint8_t> minimap;
    std::vector<std::string> featureNames;

    static Map load(ByteView bytes, std::string_view name);
    static Map load(Bytes&& bytes, std::string_view name);  // without a copy of the graphics
    static Map load(const std::filesystem::path& file);
    // Checks the whole file as `load` does, but leaves `tileGfx` empty.
    static Map loadWithoutGraphics(ByteView bytes, std::string_view name);
    // Size and small picture alone, from the few kilobytes of the file that hold them.
    using ReadPart = std::function<Bytes(std::uint64_t offset, std::uint64_t length)>;
    static Map loadPicture(const ReadPart& read, std::string_view name);
    static Map loadSct(ByteView bytes, std::string_view name);  // a terrain section of the map generator
    Bytes save() const;
};

// Folder names for the "planet" of a scenario.
std::string vhFeatureFolder(std::string_view planet);
std::string vhSectionFolder(std::string_view planet);

}  // namespace vh::tnt
