/*
 * Checks the list of campaigns made from the files in camps/, and the rewriting of a mission's
 * text so that it is won or lost after a set time.
 */
#include "data/scenarios/campaign.h"

#include "tests/support/data_set.h"

#include <gtest/gtest.h>

namespace vh {
namespace {

TEST(Campaigns, AreListedByStemAndOneBrokenFileHidesNoOther) {
    const char* const missions =
        "[MISSION0]{missionfile=dir/First "
        "One.ota;}[MISSION1]{}[MISSION2]{missionname=Last;}[MISSION4]{missionname=Lost;}";
    const std::vector<Campaign> all =
        loadCampaigns(test::dataSet({{"camps/the end of the road.tdf", missions},
                                     {"camps/broken.tdf", "missionname=x;"},
                                     {"camps/late.tdf", "[MISSION1]{missionname=x;}"},
                                     {"camps/old/deep.tdf", missions},
                                     {"camps/the.tdf", missions}}));
    // Left out are the file without a section, the one that does not start at MISSION0, and the
    // one in a subfolder. Sorted by stem, "the" comes before the longer name; with the extension,
    // the blank would sort before the dot.
    ASSERT_EQ(all.size(), 2U);
    EXPECT_EQ(all[1].title, "The End of the Road");
}

TEST(Campaigns, AForcedOutcomeReplacesOnlyItsOwnConditions) {
    const std::string text = "[globalHeader]{KillUnitType =a;x=KillUnitType;DeathTimerRunsOut=9;}";
    EXPECT_EQ(forceMissionOutcome(text, true, 60),
              "[globalHeader]{\n\tVictoryTimerRunsOut=60;ForcedKillUnitType "
              "=a;x=KillUnitType;DeathTimerRunsOut=9;}");
    // The old timer gets a new key, so the 5 does not compete with the 9. The word after x= is a
    // value and stays.
    EXPECT_EQ(
        forceMissionOutcome(text, false, 5),
        "[globalHeader]{\n\tDeathTimerRunsOut=5;KillUnitType =a;x=KillUnitType;ForcedDeathTimerRunsOut=9;}");
    EXPECT_EQ(forceMissionOutcome("[other]{}", true, 1), "[other]{}");
}

}  // namespace
}  // namespace vh
