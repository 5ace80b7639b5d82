/*
 * Reads and writes TNT maps, reads .sct sections and translates planet names into folder names.
 * For a full load, readMap checks the bounds of each table before copying from it and hands the
 * tile graphics back as a view, so that each caller can copy, drop or move them. Map::loadPicture
 * instead fetches only the header and the small picture through a callback. Map::save lays the
 * tables out one behind the other and records their offsets in the header, where the reader looks
 * them up.
 */
#include "data/maps/tnt.h"

#include "base/ascii.h"
#include "base/files.h"
#include "platform/large_results.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>
#include <stdexcept>

namespace vh::tnt {

namespace {

constexpr std::uint32_t version = 0x2000;
constexpr std::size_t headerSize = 64;
constexpr std::size_t cellBytes = 4;
// Four bytes for the record's index and 128 for the name.
constexpr std::size_t featureRecordSize = 132;
constexpr std::size_t featureNameSize = 128;
// Counted in cells, two to a tile along each side.
constexpr std::int32_t maxSide = 8192;
// As many as a 16-bit entry of the tile map can tell apart.
constexpr std::uint32_t maxTiles = 65536;
constexpr std::uint32_t maxFeatures = 65535;

constexpr std::int32_t maxSectionSide = 256;  // tiles
constexpr std::uint32_t maxSectionTiles = 65535;

// Refusing zero and negative sides here is what makes the later casts to size_t sound.
bool within(std::int32_t value, std::int32_t max) { return value >= 1 && value <= max; }

// Being noreturn, it can close a function that must return a value, as in the catch blocks below.
[[noreturn]] void fail(std::string_view name, std::string_view reason) {
    throw std::runtime_error(std::string(name) + ": " + std::string(reason));
}

// Indexes of tiles that do not exist show the first tile, as they always have.
std::vector<std::uint16_t> readTileMap(ByteView bytes, std::uint64_t offset, std::size_t count,
                                       std::int32_t tileCount) {
    // The caller must have checked that count * 2 bytes lie at the offset. With 10 tiles an index
    // of 12 becomes 0; with no tiles at all the entries are 0 as well, although no tile 0 exists.
    std::vector<std::uint16_t> tiles(count);
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint16_t tile = u16At(bytes, offset + i * 2);
        tiles[i] = tile < tileCount ? tile : std::uint16_t{0};
    }
    return tiles;
}

Bytes copyOf(ByteView bytes, std::uint64_t offset, std::uint64_t length) {
    // subspan does not check its range, so callers prove it first with need or fits.
    const ByteView part = bytes.subspan(offset, length);
    Bytes copy;
    platform::reserveLarge(copy, part.size());  // tile graphics: 30 MB of a large map
    copy.assign(part.begin(), part.end());
    return copy;
}

// A cell takes four bytes: the height, two bytes of feature index and one extra byte. The three
// planes get the same length, so one cell index serves them all.
void readCells(Map& map, ByteView bytes, std::uint64_t offset, std::size_t count) {
    map.heights.resize(count);
    map.featureAt.resize(count);
    map.cellExtra.resize(count);
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint64_t cell = offset + i * cellBytes;
        map.heights[i] = bytes[cell];
        map.featureAt[i] = u16At(bytes, cell + 1);
        map.cellExtra[i] = bytes[cell + 3];
    }
}

// Expects the eight bytes of the two sides to be present. Sides of 0 x 0 mean no picture, while a
// single zero or a negative side is a fault. The fields of the map are set only after the pixels
// are known to be there.
void readMinimap(Map& map, ByteView bytes, std::uint64_t offset) {
    const std::int32_t width = i32At(bytes, offset);
    const std::int32_t height = i32At(bytes, offset + 4);
    if (width == 0 && height == 0) return;
    if (width <= 0 || height <= 0) throw std::runtime_error("minimap out of range");
    // Multiplied in 64 bits, where two positive 32-bit sides cannot overflow.
    const std::uint64_t size = static_cast<std::uint64_t>(width) * static_cast<std::uint64_t>(height);
    need(bytes, offset + 8, size, "minimap");
    map.minimapWidth = width;
    map.minimapHeight = height;
    map.minimap = copyOf(bytes, offset + 8, size);
}

// One planet with its folder of features and its folder of sections, all in lower case because the
// lookups lower the name they are given.
struct Planet {
    std::string_view name;
    std::string_view features;
    std::string_view sections;
};

// The first matching row decides, so rows that share a folder name have to agree, as the three for
// "moon" do.
constexpr std::array<Planet, 17> planets = {{
    {"green planet", "green", "greenworld"},
    {"red planet", "mars", "mars"},
    {"archipelago", "archi", "archipelago"},
    {"lunar", "moon", "moon"},
    {"lunar2", "moon", "moon"},
    {"moon", "moon", "moon"},
    {"metal", "metal", "metal"},
    {"lava", "lava", "lava"},
    {"wet desert", "wetdesert", "wetdesert"},
    {"water world", "water", "water"},
    {"desert", "desert", "desert"},
    {"ice", "ice", "ice"},
    {"lush", "lush", "lush"},
    {"slate", "slate", "slate"},
    {"acid", "acid", "acid"},
    {"crystal", "crystal", "crystal"},
    {"urban", "urban", "urban"},
}};

// The place of the small picture, or nothing for a map without one.
std::optional<std::uint32_t> readHeader(Map& map, ByteView header) {
    if (const std::uint32_t found = u32At(header, 0); found != version) {
        char reason[48];
        std::snprintf(reason, sizeof reason, "unsupported TNT version 0x%08x", found);
        throw std::runtime_error(reason);
    }
    map.width = i32At(header, 4);
    map.height = i32At(header, 8);
    // Checked before the sides are halved and multiplied; at most 8192 x 8192 cells follow.
    if (!within(map.width, maxSide) || !within(map.height, maxSide))
        throw std::runtime_error("bad TNT dimensions");
    // A tile covers 2 x 2 cells. An odd side loses its last column or row of cells here: 5 cells
    // make 2 tiles.
    map.tilesWide = map.width / 2;
    map.tilesHigh = map.height / 2;
    map.seaLevel = i32At(header, 36);
    const std::uint32_t minimap = u32At(header, 40);
    // A picture needs both an offset and the lowest bit of the flag word; save sets the two
    // together.
    return minimap != 0 && (u32At(header, 44) & 1) != 0 ? std::optional(minimap) : std::nullopt;
}

// All but the graphics, which it only finds.
Map readMap(ByteView bytes, std::string_view name, ByteView& graphics) try {
    // Must come first, since readHeader reads its fixed offsets unchecked.
    need(bytes, 0, headerSize, "TNT header");
    Map map;
    const std::optional<std::uint32_t> minimap = readHeader(map, bytes);

    const auto tiles = static_cast<std::size_t>(map.tilesWide) * static_cast<std::size_t>(map.tilesHigh);
    const auto cells = static_cast<std::size_t>(map.width) * static_cast<std::size_t>(map.height);
    const std::uint32_t tileMapOffset = u32At(bytes, 12);
    const std::uint32_t cellsOffset = u32At(bytes, 16);
    const std::uint32_t graphicsOffset = u32At(bytes, 20);
    const std::uint32_t tileCount = u32At(bytes, 24);
    // The helpers that copy these tables index without checks of their own, so each range is
    // proven before its use.
    need(bytes, tileMapOffset, tiles * 2, "tile map");
    need(bytes, cellsOffset, cells * cellBytes, "cell attributes");
    // Also keeps the conversion of the count to a signed number in range.
    if (tileCount > maxTiles) throw std::runtime_error("bad tile count");
    need(bytes, graphicsOffset, std::uint64_t{tileCount} * tilePixels, "tile graphics");
    map.tileCount = static_cast<std::int32_t>(tileCount);
    map.tileMap = readTileMap(bytes, tileMapOffset, tiles, map.tileCount);
    // Points into the caller's bytes and is valid only as long as they are.
    graphics = bytes.subspan(graphicsOffset, std::size_t{tileCount} * tilePixels);
    readCells(map, bytes, cellsOffset, cells);

    const std::uint32_t featureCount = u32At(bytes, 28);
    const std::uint32_t featuresOffset = u32At(bytes, 32);
    if (featureCount > maxFeatures) throw std::runtime_error("bad feature count");
    need(bytes, featuresOffset, std::uint64_t{featureCount} * featureRecordSize, "feature names");
    map.featureNames.reserve(featureCount);
    // The 4 skips the index in front of the name; the place in the list is what counts.
    for (std::size_t i = 0; i < featureCount; ++i)
        map.featureNames.push_back(
            textAt(bytes, featuresOffset + i * featureRecordSize + 4, featureNameSize));

    // A picture whose sides lie beyond the end of the file is passed over, but one that breaks off
    // within its pixels makes the load fail.
    if (minimap && fits(bytes, *minimap, 8)) readMinimap(map, bytes, *minimap);
    return map;
} catch (const std::runtime_error& fault) {
    fail(name, fault.what());  // most faults mean a file that was cut, and the player must know which
}

}  // namespace

Map Map::load(ByteView bytes, std::string_view name) {
    ByteView graphics;
    Map map = readMap(bytes, name, graphics);
    // The copy makes the map independent of the bytes it came from.
    map.tileGfx = copyOf(graphics, 0, graphics.size());
    return map;
}

Map Map::loadWithoutGraphics(ByteView bytes, std::string_view name) {
    // The view is dropped at the end: tileCount is set while tileGfx stays empty.
    ByteView graphics;
    return readMap(bytes, name, graphics);
}

Map Map::loadPicture(const ReadPart& read, std::string_view name) try {
    // Two reads are needed, because the amount of pixels is known only from the sides. The second
    // read begins at the sides again, so readMinimap can work from offset 0.
    constexpr std::uint64_t sizes = 8;  // in front of the pixels
    Map map;
    const std::optional<std::uint32_t> minimap = readHeader(map, read(0, headerSize));
    if (!minimap) return map;
    const Bytes head = read(*minimap, sizes);
    const std::uint64_t pixels = std::uint64_t{u32At(head, 0)} * u32At(head, 4);
    // A product of 0 leaves the map without a picture, even where one side alone is 0.
    if (pixels > 0) readMinimap(map, read(*minimap, sizes + pixels), 0);
    return map;
} catch (const std::runtime_error& fault) {
    fail(name, fault.what());
}

Map Map::load(Bytes&& bytes, std::string_view name) {
    ByteView graphics;
    Map map = readMap(bytes, name, graphics);
    // Reuses the file's own buffer for the graphics, which saves a second large allocation. The
    // place is worked out before anything is erased, while the view still fits the bytes.
    const auto first = bytes.begin() + (graphics.data() - bytes.data());
    // The tail goes first: that moves nothing and keeps first valid. Erasing the front then shifts
    // the graphics to the start of the buffer.
    bytes.erase(first + static_cast<std::ptrdiff_t>(graphics.size()), bytes.end());
    bytes.erase(bytes.begin(), first);
    map.tileGfx = std::move(bytes);
    return map;
}

Map Map::load(const std::filesystem::path& file) { return load(readFile(file), utf8(file)); }

Map Map::loadSct(ByteView bytes, std::string_view name) {
    // Anything shorter than the 28 bytes read below counts as format 0 and is refused.
    const std::uint32_t format = bytes.size() >= 28 ? u32At(bytes, 0) : 0;
    if (format != 2 && format != 3) fail(name, "not a v2/v3 .sct section");
    // Bytes for each cell. The height is the first byte in both formats, and the rest of the
    // record is not read.
    const std::size_t recordSize = format == 2 ? 8 : 4;

    const std::uint32_t tileCount = u32At(bytes, 8);
    const std::uint32_t graphicsOffset = u32At(bytes, 12);
    const std::uint32_t dataOffset = u32At(bytes, 24);
    Map map;
    map.tilesWide = i32At(bytes, 16);
    map.tilesHigh = i32At(bytes, 20);
    if (!within(map.tilesWide, maxSectionSide) || !within(map.tilesHigh, maxSectionSide) ||
        tileCount > maxSectionTiles)
        fail(name, "truncated .sct section");
    // The sides are limited by now, so these products stay small: at most 65536 tiles and 262144
    // cells.
    const auto tiles = static_cast<std::size_t>(map.tilesWide) * static_cast<std::size_t>(map.tilesHigh);
    const std::size_t cells = tiles * 4;
    if (!fits(bytes, graphicsOffset, std::uint64_t{tileCount} * tilePixels) ||
        !fits(bytes, dataOffset, tiles * 2 + cells * recordSize))
        fail(name, "truncated .sct section");

    map.width = map.tilesWide * 2;
    map.height = map.tilesHigh * 2;
    map.tileCount = static_cast<std::int32_t>(tileCount);
    map.tileGfx = copyOf(bytes, graphicsOffset, std::uint64_t{tileCount} * tilePixels);
    map.tileMap = readTileMap(bytes, dataOffset, tiles, map.tileCount);
    map.heights.resize(cells);
    // The cell records follow directly behind the tile map of two bytes for each tile.
    for (std::size_t i = 0; i < cells; ++i) map.heights[i] = bytes[dataOffset + tiles * 2 + i * recordSize];
    // No features are read from a section, but the planes get their full length like those of a
    // loaded map.
    map.featureAt.assign(cells, noFeature);
    map.cellExtra.assign(cells, 0);
    return map;
}

Bytes Map::save() const {
    // What the reader would refuse is refused here, where the map is still at hand.
    if (!within(width, maxSide) || !within(height, maxSide) || tilesWide != width / 2 ||
        tilesHigh != height / 2)
        throw std::runtime_error("cannot save a map of " + std::to_string(width) + " x " +
                                 std::to_string(height) + " cells");
    // The test for a negative count comes first, as the cast would turn it into a huge one.
    if (tileCount < 0 || static_cast<std::uint32_t>(tileCount) > maxTiles)
        throw std::runtime_error("cannot save a map with " + std::to_string(tileCount) + " tile graphics");
    if (featureNames.size() > maxFeatures)
        throw std::runtime_error("cannot save a map with " + std::to_string(featureNames.size()) +
                                 " kinds of features");

    const auto tiles = static_cast<std::size_t>(tilesWide) * static_cast<std::size_t>(tilesHigh);
    const auto cells = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    const bool hasMinimap = minimapWidth > 0 && minimapHeight > 0;
    const std::size_t minimapSize =
        hasMinimap ? static_cast<std::size_t>(minimapWidth) * static_cast<std::size_t>(minimapHeight) : 0;

    // Each offset is the end of the table before it. A map of 4 x 4 cells with one tile graphic
    // and one feature has its cells at 64 + 8 = 72, graphics at 136, features at 1160 and the
    // picture at 1292.
    const std::size_t cellsOffset = headerSize + tiles * 2;
    const std::size_t graphicsOffset = cellsOffset + cells * cellBytes;
    const std::size_t featuresOffset = graphicsOffset + static_cast<std::size_t>(tileCount) * tilePixels;
    const std::size_t minimapOffset = featuresOffset + featureNames.size() * featureRecordSize;

    // Planes that are shorter than the map are filled up with zeros, the feature plane with "none".
    Bytes out(minimapOffset + (hasMinimap ? 8 + minimapSize : 0));
    // The limit keeps a plane that is longer than its table from running into the next one.
    const auto put = [&out](std::size_t offset, const auto& from, std::size_t limit) {
        std::copy_n(from.begin(), std::min(from.size(), limit),
                    out.begin() + static_cast<std::ptrdiff_t>(offset));
    };

    for (std::size_t i = 0; i < std::min(tiles, tileMap.size()); ++i)
        setU16(out, headerSize + i * 2, tileMap[i]);
    for (std::size_t i = 0; i < cells; ++i) {
        const std::size_t cell = cellsOffset + i * cellBytes;
        if (i < heights.size()) out[cell] = heights[i];
        // Zero would name the first feature, so cells without an entry need an explicit value.
        setU16(out, cell + 1, i < featureAt.size() ? featureAt[i] : noFeature);
        if (i < cellExtra.size()) out[cell + 3] = cellExtra[i];
    }
    put(graphicsOffset, tileGfx, featuresOffset - graphicsOffset);
    for (std::size_t i = 0; i < featureNames.size(); ++i) {
        const std::size_t record = featuresOffset + i * featureRecordSize;
        setU32(out, record, static_cast<std::uint32_t>(i));
        const std::string& text = featureNames[i];
        // Cut at the first NUL or after 127 bytes, whichever is sooner, so a zero always ends the
        // name in its 128 bytes. Without a NUL, find gives npos and the 127 decides.
        put(record + 4, text, std::min(text.find('\0'), featureNameSize - 1));
    }
    if (hasMinimap) {
        setU32(out, minimapOffset, static_cast<std::uint32_t>(minimapWidth));
        setU32(out, minimapOffset + 4, static_cast<std::uint32_t>(minimapHeight));
        put(minimapOffset + 8, minimap, minimapSize);
    }

    const auto word = [](auto value) { return static_cast<std::uint32_t>(value); };
    // Twelve words in the order of the offsets that readHeader and readMap use, from 0 to 44; the
    // tile map begins right at headerSize. The remaining 16 bytes of the header stay zero. The
    // limits checked above keep every offset well within 32 bits.
    const std::uint32_t header[] = {version,
                                    word(width),
                                    word(height),
                                    word(headerSize),
                                    word(cellsOffset),
                                    word(graphicsOffset),
                                    word(tileCount),
                                    word(featureNames.size()),
                                    word(featuresOffset),
                                    word(seaLevel),
                                    hasMinimap ? word(minimapOffset) : 0,
                                    hasMinimap ? 1U : 0U};
    for (std::size_t i = 0; i < std::size(header); ++i) setU32(out, i * 4, header[i]);
    return out;
}

std::string vhFeatureFolder(std::string_view planet) {
    // Takes the planet's name or its section folder: "Green Planet" and "greenworld" both give
    // "green". A name that is in no row is itself taken for the folder, in lower case.
    const std::string name = lowered(planet);
    for (const Planet& row : planets)
        if (name == row.name || name == row.sections) return std::string(row.features);
    return name;
}

std::string vhSectionFolder(std::string_view planet) {
    // The counterpart for sections, which takes the planet's name or its feature folder: "archi"
    // gives "archipelago".
    const std::string name = lowered(planet);
    for (const Planet& row : planets)
        if (name == row.name || name == row.features) return std::string(row.sections);
    return name;
}

}  // namespace vh::tnt
