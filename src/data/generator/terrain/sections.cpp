/*
 * Loads the sections of a world and sorts them by their heights into the roles that the terrain
 * needs. `loadSections` reads the files and picks the pool, which also settles the base level.
 * `sortCoasts` then takes the sections of a block's size and files each under the pattern of its
 * land and water corners, with islands kept apart for newer recipes. Its limits for land, sea and
 * deep water derive from the base level, so the pool must be chosen first.
 */
#include "data/generator/terrain/sections.h"

#include <algorithm>
#include <cstdlib>
#include <set>
#include <stdexcept>

namespace vh::mapgen {

namespace {

// Takes the commonest height of the border as its level, and the lowest of them on a tie. One cell
// more than 6 away spoils the whole border: at level 80, heights from 74 to 86 pass.
std::optional<int> edgeLevelOf(const Heights& heights) {
    std::array<int, 256> counts{};
    for (const Side side : sides)
        for (const Cell cell : heights.area().edge(side)) ++counts[heights[cell]];
    const int level = static_cast<int>(std::ranges::max_element(counts) - counts.begin());
    for (const Side side : sides)
        if (!heights.all(heights.area().edge(side),
                         [level](int height) { return std::abs(height - level) <= 6; }))
            return std::nullopt;
    return level;
}

// Later code takes the first tile and looks up graphics and heights without further tests, so the
// sizes must agree, with four heights to a tile, and no entry may point past the graphics.
bool isUsable(const tnt::Map& map) {
    const int tiles = map.tilesWide * map.tilesHigh;
    return map.tileCount >= 1 && map.tileCount <= 4096 && tiles >= 1 && map.tilesWide <= 64 &&
           map.tilesHigh <= 64 && std::ssize(map.tileMap) == tiles && std::ssize(map.heights) == 4 * tiles &&
           std::ssize(map.tileGfx) == map.tileCount * tnt::tilePixels &&
           std::ranges::max(map.tileMap) < map.tileCount;
}

// A file that cannot be read is parsed as empty bytes. A runtime error on the way costs only this
// section; other exceptions pass through.
std::optional<Sct> loadSection(const std::string& path, const GameFiles& files, const Colours& colours) try {
    tnt::Map map = tnt::Map::loadSct(files.tryRead(path).value_or(Bytes{}), path);
    if (!isUsable(map)) return std::nullopt;
    Sct section;
    // Must come before the moves below, which empty the graphics and the tile map. Steps of 24
    // group similar tiles: 100 gives 4 and 95 gives 3.
    section.shade = colours.shadeOf(pixelsOf(map.tileGfx, map.tileMap.front())) / 24;
    section.tileGfx = std::move(map.tileGfx);
    section.tileMap = {map.tilesWide, map.tilesHigh, std::move(map.tileMap)};
    section.heights = {map.tilesWide * tileCells, map.tilesHigh * tileCells, std::move(map.heights)};
    section.range = rangeOf(section.heights, section.heights.area());
    section.edgeLevel = edgeLevelOf(section.heights);
    return section;
} catch (const std::runtime_error&) {
    return std::nullopt;
}

void choosePool(Stock& stock, int lowestLevel) {
    std::set<std::pair<int, int>> kinds;
    // An empty optional compares as less than any number, so a section without a level border
    // drops out here and the dereference has a value.
    for (const Sct& section : stock.sections)
        if (section.edgeLevel >= lowestLevel) kinds.emplace(*section.edgeLevel, section.shade);
    for (const auto& [level, shade] : kinds) {
        Choices group;
        for (std::size_t i = 0; i < stock.sections.size(); ++i) {
            const Sct& section = stock.sections[i];
            // The limit for `lowestLevel` holds for the group's own level, not for its members: a
            // group at 16 also takes a border of 13.
            if (section.edgeLevel && section.shade == shade && std::abs(level - *section.edgeLevel) <= 3)
                group.push_back(i);
        }
        // Only a larger group replaces the last one. The set is in ascending order, so a tie goes
        // to the lower level, then to the darker shade.
        if (group.size() <= stock.pool.size()) continue;
        stock.pool = std::move(group);
        stock.baseLevel = level;
    }
}

bool fillsBlock(const Sct& section) {
    return section.tileMap.width == blockTiles && section.tileMap.height == blockTiles;
}

// Returns nothing for a section whose border would not meet that of its neighbours.
std::optional<CornerMask> coastMaskOf(const Heights& heights, int waterCut, int lowestLand) {
    // Each corner on land sets its own bit, so land at corners 0 and 2 gives 1 + 4 = 5. A corner
    // between the two limits is neither land nor deep water and rules the section out.
    CornerMask mask = allWater;
    for (int corner = 0; corner < 4; ++corner) {
        const int height = heights[cornerCell(corner)];
        if (height >= lowestLand) mask |= CornerMask{1} << corner;
        else if (height > waterCut) return std::nullopt;
    }
    // A side with both ends on land must be land throughout, and one with both ends in water must
    // be deep throughout. A side with one of each may have any heights between.
    for (const Side side : sides) {
        const HeightRange edge = rangeOf(heights, heights.area().edge(side));
        const CornerMask ends = mask & cornersOn(side);
        if ((ends == cornersOn(side) && edge.low < lowestLand) || (ends == allWater && edge.high > waterCut))
            return std::nullopt;
    }
    return mask;
}

void findIslands(const Stock& stock, int waterCut, int seaLevel, Coasts& coasts) {
    const auto risesAboveSea = [&](std::size_t i) { return stock.sections[i].range.high > seaLevel; };
    // Copies the islands out of the all-water set before the next line erases them there. That
    // keeps them from being stamped as plain sea.
    std::ranges::copy_if(coasts.sets[allWater], std::back_inserter(coasts.islandPieces), risesAboveSea);
    std::erase_if(coasts.sets[allWater], risesAboveSea);
    for (std::size_t i = 0; i < stock.sections.size(); ++i) {
        const Sct& section = stock.sections[i];
        const auto isDeep = [&](Side side) {
            return rangeOf(section.heights, section.heights.area().edge(side)).high <= waterCut;
        };
        // Pieces of other sizes may come from outside the pool, but all four sides must be deep,
        // so that they meet the water around them.
        if (!fillsBlock(section) && std::max(section.tileMap.width, section.tileMap.height) <= 48 &&
            risesAboveSea(i) && std::ranges::all_of(sides, isDeep))
            coasts.islandPieces.push_back(i);
    }
}

}  // namespace

std::vector<std::string> sectionPaths(std::uint8_t world, const GameFiles& files) {
    return files.list("sections/" + std::string(worldKey(world)), ".sct");
}

std::string noSectionsFor(std::uint8_t world) {
    return "no tileable VH sections for " + std::string(worldKey(world));
}

Stock loadSections(std::uint8_t world, const GameFiles& files, const Colours& colours) {
    Stock stock;
    for (const std::string& path : sectionPaths(world, files))
        if (std::optional<Sct> section = loadSection(path, files, colours))
            stock.sections.push_back(std::move(*section));
    // A level border that lies lower than this is more likely the sea floor than the land.
    constexpr int lowestLikelyLand = 16;
    choosePool(stock, lowestLikelyLand);
    // With nothing at 16 or above, any level border will do.
    if (stock.pool.empty()) choosePool(stock, 0);
    if (stock.pool.empty()) throw std::runtime_error(noSectionsFor(world));
    return stock;
}

// Example: a base level of 80 and 89 percent give a sea level of 71 and a cut of 31. Old recipes
// use 12 throughout.
int waterCutOf(const Draft& draft, const Stock& stock) {
    constexpr int least = 12;
    return draft.has(versions::integers) ? std::max(least, seaLevelOver(0, draft, stock) - 40) : least;
}

// Example: a floor of 10, a base level of 80 and 62 percent give 10 + 43 = 53.
int seaLevelOver(int floor, const Draft& draft, const Stock& stock) {
    return floor + (stock.baseLevel - floor) * worldRow(draft.recipe.world).levelPercent / 100;
}

Coasts sortCoasts(const Draft& draft, const Stock& stock) {
    const int waterCut = waterCutOf(draft, stock);
    Coasts coasts;
    for (std::size_t i = 0; i < stock.sections.size(); ++i) {
        const Sct& section = stock.sections[i];
        if (!fillsBlock(section)) continue;
        const std::optional<CornerMask> mask = coastMaskOf(section.heights, waterCut, stock.baseLevel - 10);
        if (!mask || mask == allLand) continue;
        coasts.sets[*mask].push_back(i);
        coasts.minLevel = std::min(coasts.minLevel, section.range.low);
    }
    // Waits until the loop is done, because the sea level rests on the final `minLevel`.
    if (draft.has(versions::integers))
        findIslands(stock, waterCut, seaLevelOver(coasts.minLevel, draft, stock), coasts);
    // The test for all straight coasts must come before the set's first section is taken. That
    // section has land along its top, so its first height must lie within 4 of the carpet's.
    coasts.waterOn =
        draft.amounts.water > 0 && coasts.hasAll(straightCoasts) &&
        std::abs(stock.sections[coasts.sets[cornersOn(Top)].front()].heights[{}] - stock.baseLevel) <= 4;
    return coasts;
}

}  // namespace vh::mapgen
