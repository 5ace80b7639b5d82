// test_generated_maps DEMO_FOLDER
//
// Makes maps of every version of the recipe on every world of the demo, and compares their digests with the
// expected ones. Eight threads do it at once, beginning on an empty cache. It needs nothing but vh_data, so
// that it is easy to build with another compiler or for another system.

#include "data/archives/fnv.h"
#include "data/archives/installation.h"
#include "data/archives/virtual_path.h"
#include "data/generator/generate.h"
#include "tests/support/expected_digests.h"

#include <cstdio>
#include <future>
#include <stdexcept>

namespace {

using namespace vh;
using namespace vh::mapgen;

// The harvested worlds come first, so that the threads meet at their libraries.
constexpr std::array demoWorlds{worlds::lush,        worlds::water, worlds::green, worlds::mars,
                                worlds::archipelago, worlds::metal, worlds::moon,  worlds::lava};

void add(hpi::Fnv& digest, const Result& made) {
    const tnt::Map& map = made.map;
    digest.addNumber(map.seaLevel);
    digest.add(map.heights);
    digest.add(map.tileGfx);
    for (const std::uint16_t tile : map.tileMap) digest.addNumber(tile);
    for (const std::uint16_t feature : map.featureAt) digest.addNumber(feature);
    for (const std::string& name : map.featureNames) digest.add(name);
    for (const Cell start : made.starts) digest.addNumber(indexOf(start, map.width));
}

std::vector<std::uint64_t> digestsOf(std::uint16_t version, const hpi::Vfs& data) {
    std::vector<std::uint64_t> digests;
    for (const std::uint8_t world : demoWorlds) {
        hpi::Fnv digest;
        add(digest, generate({.version = version, .seed = 3, .world = world}, data));
        add(digest, generate({.version = version,
                              .seed = 0xFEDCBA9876543210,
                              .world = world,
                              .width = 480,
                              .height = 352,
                              .players = 5,
                              .trees = 90,
                              .rocks = 200,
                              .metal = 170,
                              .water = 190,
                              .hills = 220,
                              .shoreline = 40,
                              .islands = 150},
                             data));
        digests.push_back(digest.value());
    }
    return digests;
}

}  // namespace

int main(int count, char** arguments) try {
    if (count != 2) throw std::runtime_error("usage: test_generated_maps DEMO_FOLDER");
    const hpi::Vfs data = hpi::mountRetailRoot(u8path(arguments[1]), {}, {});
    std::vector<std::future<std::vector<std::uint64_t>>> rows;
    for (std::uint16_t version = versions::oldest; version <= versions::current; ++version)
        rows.push_back(std::async(std::launch::async, digestsOf, version, std::cref(data)));

    int wrong = 0;
    for (std::size_t row = 0; row < rows.size(); ++row) {
        const std::vector<std::uint64_t> digests = rows[row].get();
        for (std::size_t column = 0; column < digests.size(); ++column) {
            if (digests[column] == test::expected::generatedMaps[row][column]) continue;
            std::printf("version %d, %s: 0x%s is not the expected digest\n", int(versions::oldest + row),
                        std::string(worldKey(demoWorlds[column])).c_str(),
                        hpi::hexDigits(digests[column]).c_str());
            ++wrong;
        }
    }
    if (wrong == 0) std::puts("all maps are as expected");
    return wrong > 0;
} catch (const std::exception& fault) {
    std::fprintf(stderr, "%s\n", fault.what());
    return 2;
}
