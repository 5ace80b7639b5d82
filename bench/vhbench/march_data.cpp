#include "bench/vhbench/march_data.h"

#include "data/maps/tnt.h"
#include "demo/installation.h"
#include "sim/core/trig.h"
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
int noiseBelow(int most, int x, int z, std::uint32_t about) {
    return static_cast<int>(noise(x, z, about) % static_cast<std::uint32_t>(most));
}

constexpr int lowest = 30, highest = 90, seaLevel = 60;

// Hills between 62 and 90.
int landHeight(int x, int z) {
    constexpr int step = 32, least = seaLevel + 2;
    const int column = x / step, row = z / step, right = x % step, down = z % step;
    const auto hill = [&](int c, int r) { return least + noiseBelow(highest - least + 1, c, r, 1); };
    const int back = hill(column, row) * (step - right) + hill(column + 1, row) * right;
    const int front = hill(column, row + 1) * (step - right) + hill(column + 1, row + 1) * right;
    return (back * (step - down) + front * down) / (step * step);
}

// One in each block of 64 cells, too deep in its middle for tanks. Together they cover a tenth of the land.
int pondHeight(int x, int z) {
    constexpr int block = 64, radius = 11, margin = radius + 5;
    const int column = x / block, row = z / block;
    const int dx = x % block - margin - noiseBelow(block - 2 * margin, column, row, 2);
    const int dz = z % block - margin - noiseBelow(block - 2 * margin, column, row, 3);
    return lowest + (dx * dx + dz * dz) * (seaLevel - lowest) / (radius * radius);
}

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
            const int height = std::min(landHeight(x, z), pondHeight(x, z));
            map.heights.push_back(static_cast<std::uint8_t>(height));
            map.featureAt.push_back(height > seaLevel && treeGrows(x, z) ? 0 : tnt::noFeature);
        }
    return map.save();
}

// Ten starting places on a circle.
std::string scenario() {
    constexpr int middle = marchCells * 8, radius = 300 * 16;
    std::string places;
    for (int i = 0; i < 10; ++i) {
        const std::string number = std::to_string(i + 1);
        const auto direction = static_cast<sim::Bam>(i * 65536 / 10);
        places += "[special" + std::to_string(i) + "]{specialwhat=StartPos" + number +
                  ";xpos=" + std::to_string(middle + sim::sinTable(direction) * radius / 8192) +
                  ";zpos=" + std::to_string(middle + sim::cosTable(direction) * radius / 8192) + ";}";
    }
    return "[GlobalHeader]{numplayers=10;[Schema 0]{Type=Network 1;[specials]{" + places + "}}}";
}

}  // namespace

hpi::Vfs marchData(int tiles) {
    std::vector<test::DataFile> files;
    const demo::Files made = demo::makeFiles("text,units");
    for (const auto& [path, bytes] : made)
        if (!path.starts_with("units/") || path == "units/tartnk.fbi") files.emplace_back(path, bytes);
    files.emplace_back("gamedata/sidedata.tdf", "[SIDE0]{name=TARN;prefix=tar;commander=tartnk;}");
    files.emplace_back("features/march.tdf", "[marchtree]{footprintx=1;footprintz=1;height=30;blocking=1;}");
    files.emplace_back(marchMap, land(tiles));
    files.emplace_back("maps/march.ota", scenario());
    return test::dataSet(files);
}

}  // namespace vh::bench
