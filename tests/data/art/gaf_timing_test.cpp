/*
 * Builds small animation files in memory and checks how long features burn and die. Lists of
 * durations become frames, the written files are mounted as one data set, and the keys of a parsed
 * feature then choose the sequences whose durations are added up.
 */
#include "data/art/gaf.h"
#include "data/text/tdf.h"
#include "demo/writers/gaf.h"
#include "tests/support/data_set.h"

#include <gtest/gtest.h>

namespace vh {
namespace {

demo::GafSequence sequence(std::string name, const std::vector<std::uint32_t>& durations) {
    demo::GafSequence result{std::move(name), {}};
    for (const std::uint32_t duration : durations) {
        demo::GafFrame frame;
        frame.picture = demo::Canvas(2, 2, 1);
        frame.duration = duration;
        result.frames.push_back(frame);
    }
    return result;
}

TEST(FeatureBurnTiming, AddsUpWhatTheArtShows) {
    const hpi::Vfs data = test::dataSet({
        {"anims/trees.gaf", demo::writeGaf({sequence("ALDERBURN", {0, 5, 400}), sequence("alderdie", {7})})},
        {"anims/flame small.gaf",
         demo::writeGaf({sequence("flame small", {}), sequence("Flame Small", {0, 9})})},
        {"anims/broken.gaf", Bytes(5)},
    });
    // The first sequence of this name has no frames, so the timing comes from the second one,
    // whose different spelling does not matter.
    EXPECT_EQ(gaf::animationTiming(data, "flame small"), (std::vector<std::uint16_t>{0, 9}));
    EXPECT_TRUE(gaf::animationTiming(data, "broken").empty());
    EXPECT_TRUE(gaf::animationTiming(data, "absent").empty());

    // A duration of 0 counts as 1: AlderBurn lasts 1 + 5 + 400 = 406 and the flame 1 + 9 = 10. The
    // back flame replaces the burn length, an absent flame leaves it at 406, and a flame without
    // seqnameburn gives 0.
    const struct {
        std::string keys;
        std::uint32_t burn, death;
    } cases[] = {
        {"filename=Trees; seqnameburn=AlderBurn; seqnamedie=alderdie;", 406, 7},
        {"filename=trees; seqnameburn=alderburn; seqnamebackflame=Flame Small;", 10, 0},
        {"filename=trees; seqnameburn=alderburn; seqnamefrontflame=absent;", 406, 0},
        {"filename=trees; seqnamefrontflame=flame small;", 0, 0},
        {"filename=broken; seqnameburn=alderburn; seqnamedie=alderdie;", 0, 0},
        {"filename=absent; seqnameburn=alderburn;", 0, 0},
    };
    gaf::FeatureBurnTiming timing(data);
    for (const auto& c : cases) {
        const tdf::Node root = tdf::parseText(viewOf("[f] {" + c.keys + "}"), "features");
        EXPECT_EQ(timing.burn(*root.child("f")), c.burn) << c.keys;
        EXPECT_EQ(timing.body(*root.child("f"), "seqnamedie"), c.death) << c.keys;
    }
}

}  // namespace
}  // namespace vh
