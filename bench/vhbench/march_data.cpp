/*
 * Makes the data sets for both benchmarks in memory. Each starts from the files of the demo, drops
 * the units it does not need and adds a side, a kind of tree, a computed map and a scenario with
 * ten start positions. The land is worked out cell by cell from the coordinates alone. The march
 * puts its homes on a circle, the battle in two facing rows, where units also get more hit points
 * and mortars fire faster.
 */
#include "bench/vhbench/march_data.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/maps/tnt.h"
#include "demo/installation.h"
#include "sim/core/trig.h"
#include "sim/world/unit_facts.h"
#include "tests/support/data_set.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

namespace vh::bench {
namespace {

// Every number of the land comes from its place, so that no order of drawing matters.
std::uint32_t noise(int x, int z, std::uint32_t about) {
    std::uint32_t value = static_cast<std::uint32_t>(x) * 0x9E3779B1 ^
                          static_cast<std::uint32_t>(z) * 0x85EBCA77 ^ about * 0xC2B2AE3D;
    value = (value ^ value >> 15) * 0x2C1B3C6D;
    value = (value ^ value >> 12) * 0x297A2D39;
    return value ^ value >> 15;
}
// Gives 0 to most - 1, so `most` has to be positive.
int noiseBelow(int most, int x, int z, std::uint32_t about) {
    return static_cast<int>(noise(x, z, about) % static_cast<std::uint32_t>(most));
}

constexpr int lowest = 30, highest = 90, seaLevel = 60;

// Hills between 62 and 90.
int landHeight(int x, int z) {
    constexpr int step = 32, least = seaLevel + 2;
    const int column = x / step, row = z / step, right = x % step, down = z % step;
    // The + 1 lets the highest value occur: 62 plus 0 to 28.
    const auto hill = [&](int c, int r) { return least + noiseBelow(highest - least + 1, c, r, 1); };
    // Blends the four hills around the cell by distance, which leaves no steps between squares.
    // With 62 on the left, 90 on the right and `right` = 8, the row gives (62 * 24 + 90 * 8) / 32
    // = 69.
    const int back = hill(column, row) * (step - right) + hill(column + 1, row) * right;
    const int front = hill(column, row + 1) * (step - right) + hill(column + 1, row + 1) * right;
    return (back * (step - down) + front * down) / (step * step);
}

// One in each block of 64 cells, too deep in its middle for tanks. Together they cover a tenth of the land.
int pondHeight(int x, int z) {
    // The margin of 16 puts the middle of a pond at 16 to 47 within its block, so that its water
    // never crosses into the next one.
    constexpr int block = 64, radius = 11, margin = radius + 5;
    const int column = x / block, row = z / block;
    const int dx = x % block - margin - noiseBelow(block - 2 * margin, column, row, 2);
    const int dz = z % block - margin - noiseBelow(block - 2 * margin, column, row, 3);
    // A bowl: 30 in the middle and 60, the level of the sea, at 11 cells. Further out it rises
    // above the hills, where the land takes over.
    return lowest + (dx * dx + dz * dz) * (seaLevel - lowest) / (radius * radius);
}

// Picks one cell in every square of ten by ten, with its column and its row drawn separately.
bool treeGrows(int x, int z) {
    constexpr int each = 10;
    return x % each == noiseBelow(each, x / each, z / each, 4) &&
           z % each == noiseBelow(each, x / each, z / each, 5);
}

Bytes land(int tiles) {
    tnt::Map map;
    map.width = map.height = marchCells;
    map.tilesWide = map.tilesHigh = marchCells / 2;
    map.seaLevel = seaLevel;
    map.tileMap.resize(static_cast<std::size_t>(map.tilesWide * map.tilesHigh));
    map.tileCount = tiles;
    map.tileGfx.resize(static_cast<std::size_t>(tiles) * tnt::tilePixels);
    map.featureNames = {"marchtree"};
    for (int z = 0; z < marchCells; ++z)
        for (int x = 0; x < marchCells; ++x) {
            // The lower of the two digs the ponds into the hills. It also keeps the height at 90
            // or less, which fits the byte below.
            const int height = std::min(landHeight(x, z), pondHeight(x, z));
            map.heights.push_back(static_cast<std::uint8_t>(height));
            // 0 is the index of marchtree in featureNames. Trees grow above the water only.
            map.featureAt.push_back(height > seaLevel && treeGrows(x, z) ? 0 : tnt::noFeature);
        }
    return map.save();
}

struct Place {
    int x, z;  // map units
};
// Half the width of the map, as a cell has 16 map units.
constexpr int middle = marchCells * 8;

Place onCircle(int seat) {
    constexpr int radius = 300 * 16;
    // A tenth of the circle for each seat. Seat 0 has direction 0 and so lies 4,800 units from the
    // middle towards greater z.
    const auto direction = static_cast<sim::Bam>(seat * 65536 / 10);
    return {middle + sim::sinTable(direction) * radius / 8192,
            middle + sim::cosTable(direction) * radius / 8192};
}

Place inTwoRows(int seat, int apart) {
    // Seats 0 to 4 form the row with the smaller z and 5 to 9 the other, and seats five apart
    // share a column. The rows are `apart` from each other: seat 7 is at the middle column, half
    // of `apart` beyond the middle.
    return {middle + (seat % 5 - 2) * apart, middle + (seat / 5 * 2 - 1) * apart / 2};
}

std::string scenario(const auto& placeOf) {
    std::string places;
    for (int seat = 0; seat < 10; ++seat) {
        const Place place = placeOf(seat);
        // The sections count from 0 but the start positions from 1: seat 0 becomes special0 with
        // StartPos1.
        places += "[special" + std::to_string(seat) + "]{specialwhat=StartPos" + std::to_string(seat + 1) +
                  ";xpos=" + std::to_string(place.x) + ";zpos=" + std::to_string(place.z) + ";}";
    }
    return "[GlobalHeader]{numplayers=10;[Schema 0]{Type=Network 1;[specials]{" + places + "}}}";
}

void addLand(std::vector<test::DataFile>& files, const char* leader, const auto& placeOf, int tiles) {
    files.emplace_back("gamedata/sidedata.tdf",
                       formatted("[SIDE0]{name=TARN;prefix=tar;commander=%s;}", leader));
    files.emplace_back("features/march.tdf", "[marchtree]{footprintx=1;footprintz=1;height=30;blocking=1;}");
    files.emplace_back(marchMap, land(tiles));
    files.emplace_back("maps/march.ota", scenario(placeOf));
}

// Changes the first place where `before` stands. The text is lowered first, so `before` must be in
// lower case; if it is missing, replace throws. Putting a 9 after "maxdamage=" turns 850 into
// 9850.
Bytes with(const Bytes& text, std::string_view before, std::string_view after) {
    std::string changed = lowered(std::string(text.begin(), text.end()));
    changed.replace(changed.find(before), before.size(), after);
    return {changed.begin(), changed.end()};
}

// The game's balance changes, so a weapon's time is found by name and not by its present value.
Bytes withReloadTime(const Bytes& text, std::string_view section, std::string_view seconds) {
    constexpr std::string_view key = "reloadtime=";
    std::string changed = lowered(std::string(text.begin(), text.end()));
    // Looks for the key from the section's name onwards, then replaces everything up to the
    // semicolon. The section has to exist and have the key itself, as the search does not stop at
    // its end.
    const std::size_t value = changed.find(key, changed.find(section)) + key.size();
    changed.replace(value, changed.find(';', value) - value, seconds);
    return {changed.begin(), changed.end()};
}

}  // namespace

hpi::Vfs marchData(int tiles) {
    std::vector<test::DataFile> files;
    const demo::Files made = demo::makeFiles("text,units");
    // The tank is the only unit kept. It is the leader as well, which matchOf in march.cpp counts
    // on.
    for (const auto& [path, bytes] : made)
        if (!path.starts_with("units/") || path == "units/tartnk.fbi") files.emplace_back(path, bytes);
    addLand(files, "tartnk", onCircle, tiles);
    return test::dataSet(files);
}

hpi::Vfs battleData(int cellsApart) {
    std::vector<test::DataFile> files;
    const demo::Files made = demo::makeFiles("text,units");
    for (const auto& [path, bytes] : made)
        // Nine thousand hit points more: with those of the game most of an army is gone before the clock
        // starts.
        if (path == "units/tartnk.fbi" || path == "units/tarart.fbi" || path == "units/tareng.fbi")
            files.emplace_back(path, with(bytes, "maxdamage=", "maxdamage=9"));
        // Mortars fire every second, to fill the air.
        else if (path == "weapons/arms.tdf") files.emplace_back(path, withReloadTime(bytes, "[mortar]", "1"));
        else if (!path.starts_with("units/")) files.emplace_back(path, bytes);
    // The distance comes in cells and the places are in map units.
    const auto homeOf = [&](int seat) { return inTwoRows(seat, cellsApart * 16); };
    addLand(files, "tareng", homeOf, 0);
    return test::dataSet(files);
}

}  // namespace vh::bench
