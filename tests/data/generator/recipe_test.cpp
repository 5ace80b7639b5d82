/*
 * Pins the text form of random-map recipes and the rules that bring a recipe into range. Ids are
 * encoded and parsed back, damaged ones must be refused, and edited recipes are compared with the
 * expected ones field by field. Many results depend on the recipe's version, so expected values
 * that leave it out mean the newest one.
 */
#include "data/generator/map_id.h"
#include "tests/support/fault.h"

#include <gtest/gtest.h>

namespace vh::mapgen {
namespace {

const std::string defaultId = "~gen1~1100010000000000000000000100010280608000808000";

TEST(MapIds, KeepTheirLayoutInBothForms) {
    const std::string oldest = "~gen1~0a00010000000000000000000100010280608000800000603040";
    EXPECT_EQ(encodeMapId({}), defaultId);
    EXPECT_EQ(encodeMapId({.version = 10}), oldest);
    // Six characters of prefix and two version digits make up the 8 that are cut off. Capital hex
    // digits are accepted, though a capital prefix is refused below.
    EXPECT_EQ(parseMapId("~gen1~0A" + oldest.substr(8)), Params{.version = 10});

    const Params full{
        16, 0xF1E2D3C4B5A69788, std::string(24, 'n'), worlds::water, 2048, 288, 9, 1, 2, 3, 4, 5, 6, 255};
    EXPECT_EQ(parseMapId(encodeMapId(full)), full);
}

TEST(MapIds, ThatAreDamagedOrTooNewAreRefused) {
    const std::string rest = defaultId.substr(8);
    // Versions are hexadecimal: 0a to 11, that is 10 to 17, are known, so 09 and 12 fail. The 50
    // extra digits stand for a name of 25 characters, one more than the longest that survives
    // above.
    for (const std::string& id :
         {std::string("~gen1~"), defaultId + "4", defaultId + "4g", "~gen1~09" + rest, "~gen1~12" + rest,
          "~gen1~0a" + rest + "0000", "~GEN1~11" + rest, defaultId.substr(0, defaultId.size() - 2),
          defaultId + std::string(50, '4')}) {
        EXPECT_TRUE(test::faultOf([&] { parseMapId(id); }).starts_with("unknown random-map recipe")) << id;
        // Decoding does not throw as parsing does, but falls back to the default recipe.
        EXPECT_EQ(decodeMapId(id), Params{});
    }
}

TEST(Recipes, AreBroughtIntoRange) {
    // The blanks before "late" use up the whole length of a name, so cutting comes before trimming
    // and nothing remains. World 7 is kept in the newest version, but version 12 does not know it.
    // A width of 300 goes down to 288, which is 9 * 32.
    const std::pair<Params, Params> cases[] = {
        {{.name = "  Fo!o/..\xC3\xA4-b_1  "}, {.name = "Foo-b_1"}},
        {{.name = "                        late"}, {}},
        {{.version = 18, .world = 7}, {.world = 7}},
        {{.version = 12, .world = 7}, {.version = 12}},
        {{.world = 200, .width = 0, .height = 65535, .players = 11}, {.height = 2048, .players = 10}},
        {{.width = 300, .players = 0}, {.width = 288}}};
    for (const auto& [asked, clean] : cases) EXPECT_EQ(sanitize(asked), clean) << encodeMapId(clean);
    // Sides are given in units of 32 cells: 2048 / 32 = 64.
    EXPECT_EQ(friendlyLabel({.world = worlds::water, .width = 2048, .players = 10}),
              "Random 64x8 10P Water World");
}

TEST(Recipes, TakeTheSeaOfANewWorldUnlessThePlayerHasSetIt) {
    Params untouched, moved{.version = 12, .water = 50};
    changeWorld(untouched, worlds::archipelago);
    changeWorld(moved, worlds::wetDesert);
    EXPECT_EQ(untouched, (Params{.world = worlds::archipelago, .water = 200, .islands = 160}));
    // A sea that the player has set stays at 50, but the recipe still moves from version 12 to the
    // newest.
    EXPECT_EQ(moved, (Params{.world = worlds::wetDesert, .water = 50}));
}

TEST(Sliders, OfIslandsNeedASea) {
    // Water World has a sea even with its slider at 0. For lava the answer changes with version
    // 12.
    const std::pair<Params, bool> cases[] = {{{}, false},
                                             {{.water = 1}, true},
                                             {{.world = worlds::water}, true},
                                             {{.version = 11, .world = worlds::lava, .water = 1}, true},
                                             {{.version = 12, .world = worlds::lava, .water = 1}, false}};
    for (const auto& [recipe, active] : cases)
        EXPECT_EQ(sliderActive(recipe, Slider::Islands), active) << encodeMapId(recipe);
}

}  // namespace
}  // namespace vh::mapgen
