/*
 * Tests what setup makes of a map's surroundings: the features that stand on it, the metal under
 * them, the chains of what a feature turns into, the digest of a map and the tables for sight.
 * Most inputs are tiny data sets written in the test, and flatMap gives a level map without
 * features to change. Registration writes into the world of a FlatWorld and returns a report, and
 * the tests compare both. Several inputs are absurdly large or broken and must end quickly, in a
 * fallback or a clear fault.
 */
#include "sim/setup/map_features.h"

#include "sim/economy/metal.h"
#include "sim/planes/terrain.h"
#include "sim/setup/map_digest.h"
#include "sim/setup/sight_data.h"
#include "sim/types/type_registry.h"
#include "tests/support/data_set.h"
#include "tests/support/fault.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

// Cells are stored row by row, so cell (x, z) is at z * side + x; the tests below write to
// featureAt by that rule.
tnt::Map flatMap(std::int32_t side) {
    tnt::Map map;
    map.width = map.height = side;
    map.heights.assign(static_cast<std::size_t>(side * side), 50);
    map.featureAt.assign(map.heights.size(), tnt::noFeature);
    return map;
}

hpi::Vfs oreData(int size) {
    const std::string side = std::to_string(size);
    return test::dataSet({{"features/ore.tdf", "[Ore] { indestructible=1; metal=63; footprintx=" + side +
                                                   "; footprintz=" + side + "; }"}});
}

TEST(MapFeatures, OfASchemaStandWhereTheyFindRoom) {
    const hpi::Vfs data = test::dataSet(
        {{"features/green.tdf", "[Tree] { footprintx=2; footprintz=2; blocking=1; reclaimable=1; }"}});
    test::FlatWorld flat;
    const tnt::Map map = flatMap(64);
    const MapFeatureReport report = registerMapFeatures(
        flat.world, map, data, nullptr,
        {{"tree", 2, 2}, {"TREE", 2, 2}, {"nobody knows it", 9, 9}, {"tree", 64, 0}, {"tree", -1, -1}});
    // All five entries are counted. Two trees are placed, as names match in any case, but only one
    // is left standing; the unknown name and the places at 64 and -1 on a map of 64 give none.
    EXPECT_EQ(report.schemaCount, 5);
    EXPECT_EQ(report.standing, 1);
    EXPECT_EQ(report.placed, 2) << "the second takes the place of the first";
    ASSERT_EQ(flat.world.terrain.features.size(), 1U);
    // The tree is set at (2,2), and its 2 by 2 footprint reaches (3,3).
    EXPECT_TRUE(flat.world.terrain.landNav.blocked(flat.world.terrain.landNav.indexOf({3, 3})));

    // The same plane has to come out without a world and from a single tree, so the four other
    // entries must have left no trace in it.
    const InstalledFeaturePlane seen = installedMapFeaturePlane(map, data, {{"tree", 2, 2}});
    EXPECT_TRUE(std::ranges::equal(seen.plane, flat.world.terrain.mapFeaturePlane));
    EXPECT_EQ(seen.names, std::vector<std::string>{"tree"});
}

TEST(MapFeatures, SayWhyOneOfTheSchemaIsMissing) {
    test::FlatWorld flat;
    tnt::Map map = flatMap(64);
    map.featureNames = {"ore", "Palm", "never placed"};
    // Numbers in featureAt are indices into featureNames: an ore at (5,5) and a Palm at (9,9).
    map.featureAt[5 * 64 + 5] = 0;
    map.featureAt[9 * 64 + 9] = 1;
    const MapFeatureReport report = registerMapFeatures(
        flat.world, map, oreData(1), nullptr, {{"Ore", 5, 5}, {"ore", 64, 0}, {"ore", 6, 5}, {"Rock", 7, 7}});
    // Undefined names are gathered in small letters from the map and the schema alike. "never
    // placed" is not among them, since no cell refers to it.
    EXPECT_EQ(report.undefined, (std::set<std::string>{"palm", "rock"}));
    EXPECT_EQ(report.notes, (std::vector<std::string>{"Ore at (5,5): on an indestructible feature",
                                                      "ore at (64,0): past the map edge"}));
    // Three of the four schema entries name the known ore, and only the one at (6,5) finds room.
    EXPECT_EQ(report.known, 3);
    EXPECT_EQ(report.standing, 1);
}

// Placing them must not take minutes, whatever a package asks for.
TEST(MapFeatures, OfASchemaMayNotOverlapWithoutEnd) {
    test::FlatWorld flat(2, 256);
    // Each covers 255 * 255 = 65025 cells, so 300 of them would ask for 19507500 on a map that has
    // 65536.
    const std::vector<SchemaFeature> heap(300, {"ore", 0, 0});
    EXPECT_EQ(
        test::faultOf([&] { registerMapFeatures(flat.world, flatMap(256), oreData(255), nullptr, heap); }),
        "the map's features overlap too much");
}

TEST(MapFeatures, KeepTheMetalUnderThem) {
    const hpi::Vfs data = oreData(1);
    test::FlatWorld flat;
    tnt::Map map = flatMap(64);
    map.featureNames = {"ore"};
    for (const std::size_t cell : {10 * 64 + 10, 10 * 64 + 11, 40 * 64 + 40}) map.featureAt[cell] = 0;
    flat.world.economy.defaultMetal = 5;
    registerMapFeatures(flat.world, map, data, nullptr, {});
    // Cells are 16 wide. The ores in cells 10 and 11 have their centres at 168 and 184 and become
    // one deposit at 176; the lone one lies at 40 * 16 + 8 = 648.
    EXPECT_EQ(flat.world.economy.depositSpots,
              (std::vector<std::pair<float, float>>{{176, 168}, {648, 648}}));
    EXPECT_EQ(cellMetal(flat.world, {40, 40}), 63);
    // A cell without a feature has the default metal, and one past the edge has none.
    EXPECT_EQ(cellMetal(flat.world, {41, 40}), 5);
    EXPECT_EQ(cellMetal(flat.world, {64, 40}), 0);
}

// A package that somebody uploads may chain as many features as fit into it.
TEST(FeatureDefs, ChainsMayBeAsLongAsAFile) {
    constexpr int links = 100000;
    FeatDefs defs;
    for (int i = 0; i < links; ++i) {
        FeatDef& def = defs["f" + std::to_string(i)];
        def.type.name = "f" + std::to_string(i);
        // The last link leads back to f0, so the chain is a ring. Asking for f5 must bring in all
        // 100000 without a nested call for each, and f4, the last, points to number 0 again.
        def.featureDead = "f" + std::to_string((i + 1) % links);
    }
    FeatTypeInterner interner(defs);
    EXPECT_EQ(interner.intern("f5"), 0);
    ASSERT_EQ(interner.types.size(), std::size_t{links});
    EXPECT_EQ(interner.types[1].name, "f6");
    EXPECT_EQ(interner.types[links - 1].deadType, 0) << "and it may bite its own tail";
}

TEST(FeatureDefs, NothingIsClearedThatLeavesARuinForEver) {
    const FeatDefs defs = loadFeatureDefs(test::dataSet({{"features/a.tdf", R"(
        [hut] { featuredead=rubble; } [rubble] { featureburnt=rock; } [rock] { indestructible=1; blocking=1; }
        [bush] { featuredead=twigs; } [twigs] { })"}}));
    const auto clearable = [&](const char* name) { return defs.at(name).type.clearable; };
    // The hut is spoilt by what comes two steps later, and over two kinds of link: it dies into
    // rubble, which burns into a rock that blocks and cannot be destroyed.
    EXPECT_FALSE(clearable("hut") || clearable("rubble") || clearable("rock"));
    EXPECT_TRUE(clearable("bush") && clearable("twigs"));
}

TEST(MapDigest, TellsMapsApart) {
    const tnt::Map map = flatMap(8);
    tnt::Map hill = map, tree = map, sea = map;
    hill.heights[9] = 51;
    tree.featureAt[9] = 0;
    sea.seaLevel = 1;
    const std::vector<std::int32_t> rules{1, 2}, otherRules{2, 1};
    const Bytes text{'a'};
    std::vector<std::uint64_t> digests{mapDigest(map, {}, {}, rules),   mapDigest(hill, {}, {}, rules),
                                       mapDigest(tree, {}, {}, rules),  mapDigest(sea, {}, {}, rules),
                                       mapDigest(map, text, {}, rules), mapDigest(map, {}, {}, otherRules)};
    std::ranges::sort(digests);
    // unique only finds equal neighbours, hence the sort; it reaches the end only if all six
    // digests differ. The rules differ in their order alone.
    EXPECT_EQ(std::ranges::unique(digests).begin(), digests.end());
    // Equal maps in separate objects must agree, so no address may enter the digest.
    EXPECT_EQ(mapDigest(map, {}, {}, rules), mapDigest(flatMap(8), {}, {}, rules));
}

TEST(SightData, LeavesNobodyBlind) {
    const hpi::Vfs data = test::dataSet({{"gamedata/los.tdf", "[TABLEINFO] { NUMTABLES=0; }"}});
    EXPECT_FALSE(loadSightTables(data)->rayTables.empty());
}

TEST(SightData, TakesNoSizeOnTrust) {
    // The size is put in three places in turn: the count of tables, the count of lines and a
    // number within a line. Two billion still fits into 32 bits, so reading the number does not
    // stop it.
    for (const std::string_view hostile :
         {"[TABLEINFO] { NUMTABLES=2000000000; }",
          "[TABLEINFO] { NUMTABLES=1; } [TABLE1] { NUMLINES=2000000000; }",
          "[TABLEINFO] { NUMTABLES=1; } [TABLE1] { NUMLINES=1; LINE1=2000000000,1,1; }"}) {
        const hpi::Vfs data = test::dataSet({{"gamedata/los.tdf", hostile}});
        EXPECT_FALSE(loadSightTables(data)->rayTables.empty()) << "and no match is refused for it";
    }
}

}  // namespace
}  // namespace vh::sim
