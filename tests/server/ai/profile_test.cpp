#include "server/ai/classic_profile.h"
#include "server/ai/profile_script.h"
#include "server/ai/type_table.h"
#include "sim/setup/registry_setup.h"
#include "tests/support/data_set.h"

#include <cmath>
#include <gtest/gtest.h>

namespace vh::ai {
namespace {

TEST(AiProfile, ReadsNumbersAsFarAsTheyGo) {
    const std::pair<const char*, double> reals[] = {{"2.5d1", 25},       {" -.5", -0.5},       {"7e", 7},
                                                    {"1.0x", 1},         {"nan", 0},           {"e9", 0},
                                                    {"1e999", HUGE_VAL}, {"1e-99999999999", 0}};
    for (const auto& [text, value] : reals) EXPECT_EQ(classicAtof(text), value) << text;
    EXPECT_EQ(classicAtoi(" -12x"), -12);
    EXPECT_EQ(classicAtoi("99999999999"), 2147483647);
}

TEST(AiProfile, IsLookedForInModsMapAndBaseDataAndThenAsTheDefault) {
    using enum ClassicProfileLayer;
    const hpi::Vfs base = test::dataSet({{"ai/default.txt", "base default"}, {"ai/sea.txt", "base sea"}});
    hpi::Vfs data;
    data.base = &base;
    const auto file = [](std::size_t size) { return PackageFiles{{"ai/sea.txt", Bytes(size, 'x')}}; };
    const PackageFiles fits = file(262144), tooLarge = file(262145), small = file(1),
                       onlyDefault{{"ai/default.txt", {}}};
    const struct {
        const char* name;
        const PackageFiles *mods, *map;
        const char* path;
        ClassicProfileLayer layer;
    } cases[] = {{"Sea.pro", &fits, &small, "ai/Sea.txt", GameMods},
                 {"sea", &tooLarge, &small, "ai/sea.txt", MapPackage},
                 {"sea", &onlyDefault, nullptr, "ai/sea.txt", BaseData},
                 {"sea.old/x", nullptr, &onlyDefault, "ai/default.txt", MapPackage},
                 {"", &small, nullptr, "ai/default.txt", BaseData}};
    for (const auto& c : cases) {
        ClassicProfileLayer layer = None;
        EXPECT_EQ(classicProfileScript(data, c.name, c.mods, c.map, &layer).name, c.path);
        EXPECT_EQ(layer, c.layer) << c.name;
    }
    const hpi::Vfs overlaid = test::dataSet({{"ai/sea.txt", Bytes(262145, 'x')}});
    EXPECT_EQ(classicProfileScript(overlaid, "sea", &tooLarge).name, "")
        << "a refused file must not come back through the data set";
}

TEST(AiProfile, IsNamedByTheMapUnlessItsFileIsBroken) {
    const hpi::Vfs data = test::dataSet(
        {{"maps/old.ota", "[GlobalHeader]{[Map Data]{aiprofile=sea;}}"}, {"maps/bad.ota", "[GlobalHeader"}});
    EXPECT_EQ(classicMapAiProfile(data, "maps/old.tnt", 2), "sea");
    EXPECT_EQ(classicMapAiProfile(data, "maps/bad.tnt", 2), "");
    EXPECT_EQ(classicMapAiProfile(data, "maps/none.tnt", 2), "");
}

TEST(AiProfile, FollowsPlansPinsNamedTypesAndCompoundsGroups) {
    sim::TypeRegistry registry;
    sim::setupRegistry(
        registry,
        test::dataSet({{"units/a.fbi", "[UNITINFO]{unitname=a;category=ALL TANK;}"},
                       {"units/b.fbi", "[UNITINFO]{unitname=b;category=TANK;ai_weight=weight b 0.5;}"},
                       {"units/c.fbi", "[UNITINFO]{unitname=c;category=SHIP;ai_weight=weight c 0;}"}}));
    TypeTable table(registry);
    table.useProfile(
        "plan hard\nweight all 0\nplan easy MEDIUM\nWeight C 0.7#0\nlimit a 3\nplan\nlimit b 9\nplan any\n"
        "weight all 0.5\n//weight all 0\nweight tank 0.5\nlimit tank\n",
        "medium");
    const auto tasteOf = [&](const char* name) {
        return std::pair<int, int>(table.find(name)->taste.weight, table.find(name)->taste.limit);
    };
    EXPECT_EQ(tasteOf("a"), std::pair(25, 3));
    EXPECT_EQ(tasteOf("b"), std::pair(12, 0));
    EXPECT_EQ(tasteOf("c"), std::pair(70, -1));
}

// A port makes ships that make yards that make seaplanes, and each comes before what it makes.
TEST(AiTypes, KnowWhatTheirMenusLeadTo) {
    sim::TypeRegistry registry;
    sim::setupRegistry(
        registry,
        test::dataSet({{"units/a.fbi", "[UNITINFO]{unitname=a;builder=1;minwaterdepth=9;}"},
                       {"units/b.fbi", "[UNITINFO]{unitname=b;builder=1;minwaterdepth=9;maxvelocity=1;}"},
                       {"units/c.fbi", "[UNITINFO]{unitname=c;builder=1;minwaterdepth=9;}"},
                       {"units/d.fbi", "[UNITINFO]{unitname=d;canfly=1;maxvelocity=1;}"},
                       {"canbuild/all.tdf", "[a]{1=b;}[b]{1=a;2=b;3=c;}[c]{1=d;}"}}));
    const TypeTable table(registry);
    const auto factsOf = [&](const char* name) {
        const TypeFacts& facts = table.find(name)->facts;
        return std::array{facts.yardMakesSeaplaneMaker, facts.makesSeaplaneYard, facts.seaplaneYard};
    };
    EXPECT_EQ(factsOf("a"), (std::array{true, false, false}));
    EXPECT_EQ(factsOf("b"), (std::array{false, true, false}));
    EXPECT_EQ(factsOf("c"), (std::array{false, false, true}));
}

TEST(AiProfile, CanBeEvaluatedWithoutABrain) {
    const auto catalogue = ClassicCatalogue::synthetic({{"Zed", {}}, {"abe", {"Tank", "#", "ship"}}});
    ClassicProfile profile;
    for (int twice = 0; twice < 2; ++twice)
        profile.execute("plan never\nweight tank 0.5\nweight ship 0\nlimit zed 2\nlimit all 7", catalogue);
    ASSERT_EQ(profile.tastes.size(), 3U);
    EXPECT_EQ(profile.tastes[1].weight, 25);
    EXPECT_EQ(profile.tastes[1].limit, 7);
    EXPECT_EQ(profile.tastes[2].limit, 2);
}

}  // namespace
}  // namespace vh::ai
