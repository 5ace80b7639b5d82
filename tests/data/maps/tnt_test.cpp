/*
 * Saves a small map, loads it again and compares each plane, then damages single fields of the
 * saved bytes to see which error each one brings. Besides whole maps it covers loading the picture
 * alone, terrain sections, and the folder names that belong to planets. The expected errors also
 * fix the order of the checks in the loader: a value just inside one limit must get as far as the
 * next check.
 */
#include "data/maps/tnt.h"

#include <functional>
#include <gtest/gtest.h>
#include <numeric>

namespace vh::tnt {
namespace {

// 5 x 4 cells (2 x 2 tiles), two tile graphics, two kinds of features and a minimap of 3 x 2.
Map smallMap() {
    Map map;
    // A tile covers 2 x 2 cells, so the fifth column lies outside the two tiles; an odd width has
    // to survive saving as well.
    map.width = 5;
    map.height = 4;
    map.tilesWide = map.tilesHigh = 2;
    map.seaLevel = 30;
    map.heights.resize(20);
    std::iota(map.heights.begin(), map.heights.end(), std::uint8_t{10});
    map.featureAt.assign(20, noFeature);
    // Cell 7 is column 2 of row 1, and it holds feature 1, the Rock.
    map.featureAt[7] = 1;
    map.cellExtra.assign(20, 9);
    map.tileMap = {0, 1, 1, 0};
    map.tileCount = 2;
    map.tileGfx.assign(2 * tilePixels, 5);
    // A last pixel unlike the others shows up a copy that stops short.
    map.tileGfx.back() = 6;
    map.featureNames = {"Tree", "Rock"};
    map.minimapWidth = 3;
    map.minimapHeight = 2;
    map.minimap = {1, 2, 3, 4, 5, 6};
    return map;
}

void expectSame(const Map& a, const Map& b) {
    EXPECT_EQ(std::tie(a.width, a.height, a.seaLevel, a.tilesWide, a.tilesHigh, a.tileCount),
              std::tie(b.width, b.height, b.seaLevel, b.tilesWide, b.tilesHigh, b.tileCount));
    EXPECT_EQ(std::tie(a.minimapWidth, a.minimapHeight), std::tie(b.minimapWidth, b.minimapHeight));
    EXPECT_EQ(a.heights, b.heights);
    EXPECT_EQ(a.featureAt, b.featureAt);
    EXPECT_EQ(a.cellExtra, b.cellExtra);
    EXPECT_EQ(a.tileMap, b.tileMap);
    EXPECT_EQ(a.tileGfx, b.tileGfx);
    EXPECT_EQ(a.minimap, b.minimap);
    EXPECT_EQ(a.featureNames, b.featureNames);
}

std::string errorOf(const std::function<void()>& work) {
    try {
        work();
    } catch (const std::runtime_error& error) {
        return error.what();
    }
    return "no error";
}

TEST(Tnt, AMapComesBackAsItWasSaved) {
    const Map map = smallMap();
    expectSame(Map::load(map.save(), "m"), map);
}

TEST(Tnt, ThePictureNeedsOnlyItsOwnBytes) {
    const Map map = smallMap();
    const Bytes file = map.save();
    std::uint64_t taken = 0;
    const Map picture = Map::loadPicture(
        [&](std::uint64_t offset, std::uint64_t length) {
            // Throws when a request reaches outside the file, so the copy below stays within its
            // bounds.
            need(file, offset, length, "part");
            taken += length;
            return Bytes(file.begin() + std::ptrdiff_t(offset),
                         file.begin() + std::ptrdiff_t(offset + length));
        },
        "m");
    EXPECT_EQ(std::tie(picture.width, picture.height, picture.minimapWidth, picture.minimap),
              std::tie(map.width, map.height, map.minimapWidth, map.minimap));
    // The header takes 64 bytes, the minimap's two sides 8 and its pixels 3 * 2 = 6, 78 in all.
    // The tile graphics alone would break the limit.
    EXPECT_LT(taken, 100U);
}

TEST(Tnt, MissingPlanesAreSavedBlank) {
    Map map;
    map.width = map.height = 4;
    map.tilesWide = map.tilesHigh = 2;
    const Bytes file = map.save();
    EXPECT_EQ(u32At(file, 40), 0U);  // no minimap
    const Map read = Map::load(file, "m");
    // A plane left empty is filled up to 4 * 4 = 16 cells: no feature, height 0.
    EXPECT_EQ(read.featureAt, std::vector<std::uint16_t>(16, noFeature));
    EXPECT_EQ(read.heights, std::vector<std::uint8_t>(16, 0));
}

// Header fields by their offset, changed in a good file.
TEST(Tnt, DamagedFilesAreRefused) {
    struct Case {
        std::size_t offset;
        std::uint32_t value;
        const char* error;
    };
    const Bytes good = smallMap().save();
    const std::uint32_t minimap = u32At(good, 40);
    // Several cases come in pairs around a limit. A height of 8193 is a bad dimension, while a
    // width of 8192 passes that check and fails only because the file has no tile map that large.
    // Tile counts split likewise at 65536, feature counts at 65535. A minimap 4 wide needs 4 * 2 =
    // 8 bytes, more than the file has left for it.
    const Case cases[] = {
        {0, 0x1000, "m: unsupported TNT version 0x00001000"},
        {4, 0, "m: bad TNT dimensions"},
        {8, 8193, "m: bad TNT dimensions"},
        {4, 8192, "m: tile map out of range"},
        {12, 0xFFFFFFFF, "m: tile map out of range"},
        {16, 0xFFFFFFF0, "m: cell attributes out of range"},
        {24, 65537, "m: bad tile count"},
        {24, 65536, "m: tile graphics out of range"},
        {28, 65536, "m: bad feature count"},
        {28, 65535, "m: feature names out of range"},
        {minimap, 0xFFFFFFFF, "m: minimap out of range"},
        {minimap, 0, "m: minimap out of range"},
        {minimap, 4, "m: minimap out of range"},
        {44, 0, "no error"},  // the flag for "has a minimap"
    };
    for (const Case& c : cases) {
        Bytes file = good;
        // Each case starts from a fresh copy, so the faults never add up.
        setU32(file, c.offset, c.value);
        EXPECT_EQ(errorOf([&] { Map::load(file, "m"); }), c.error) << c.offset << " = " << c.value;
    }
    // Both negative: the product is small and positive. Both huge: in 32 bits the product is 0.
    for (const std::uint32_t side : {0xFFFFFFFFU, 65536U}) {
        Bytes file = good;
        setU32(file, minimap, side);
        setU32(file, minimap + 4, side);
        EXPECT_EQ(errorOf([&] { Map::load(file, "m"); }), "m: minimap out of range");
    }
    EXPECT_EQ(errorOf([&] { Map::load(ByteView(good).first(63), "m"); }), "m: TNT header out of range");
}

TEST(Tnt, TilesThatDoNotExistShowTheFirst) {
    Map map = smallMap();
    // With two graphics, 2 is the first number that does not exist and 0xFFFF the highest there
    // can be. Loading turns both into 0.
    map.tileMap = {2, 1, 0xFFFF, 1};
    EXPECT_EQ(Map::load(map.save(), "m").tileMap, (std::vector<std::uint16_t>{0, 1, 0, 1}));
}

TEST(Tnt, WhatTheReaderRefusesIsNotSaved) {
    Map map = smallMap();
    // One more than the 65535 names the loader accepts. Saving throws instead of writing a file
    // that could not be opened again.
    map.featureNames.resize(65536);
    EXPECT_EQ(errorOf([&] { map.save(); }), "cannot save a map with 65536 kinds of features");
    map = smallMap();
    map.width = 8194;
    EXPECT_EQ(errorOf([&] { map.save(); }), "cannot save a map of 8194 x 4 cells");
}

// 2 x 1 tiles with one graphic; the height of a cell is its number.
Bytes section(std::uint32_t version) {
    // A cell takes 8 bytes in version 2 and 4 in the others; the height is its first byte in both.
    const std::size_t record = version == 2 ? 8 : 4;
    Bytes file(28 + tilePixels + 4 + 8 * record);
    const std::uint32_t header[] = {version, 0, 1, 28, 2, 1, 28 + tilePixels};
    for (std::size_t i = 0; i < 7; ++i) setU32(file, i * 4, header[i]);
    // The only graphic is number 0, so this 1 names a missing one, which the test expects to be
    // read as 0.
    setU16(file, 28 + tilePixels, 1);
    for (std::size_t i = 0; i < 8; ++i) file[28 + tilePixels + 4 + i * record] = static_cast<std::uint8_t>(i);
    return file;
}

TEST(Tnt, ReadsTerrainSectionsOfBothVersions) {
    for (const std::uint32_t version : {2U, 3U}) {
        Bytes file = section(version);
        const Map map = Map::loadSct(file, "s");
        EXPECT_EQ(map.width, 4);
        EXPECT_EQ(map.height, 2);
        EXPECT_EQ(map.heights, (std::vector<std::uint8_t>{0, 1, 2, 3, 4, 5, 6, 7}));
        EXPECT_EQ(map.tileMap, (std::vector<std::uint16_t>{0, 0}));
        // The byte removed is not a height, but the last record must still be whole.
        file.pop_back();
        EXPECT_EQ(errorOf([&] { Map::loadSct(file, "s"); }), "s: truncated .sct section");
    }
    EXPECT_EQ(errorOf([] { Map::loadSct(section(4), "s"); }), "s: not a v2/v3 .sct section");
}

TEST(Tnt, PlanetsNameTheirFolders) {
    EXPECT_EQ(vhFeatureFolder("Green Planet"), "green");
    EXPECT_EQ(vhFeatureFolder("GreenWorld"), "green");
    EXPECT_EQ(vhSectionFolder("archi"), "archipelago");
    // An unknown planet gives its own name in lower case.
    EXPECT_EQ(vhFeatureFolder("Somewhere"), "somewhere");
}

}  // namespace
}  // namespace vh::tnt
