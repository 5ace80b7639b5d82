#include "tests/support/data_set.h"
#include "tests/support/duels.h"

#include <cmath>
#include <gtest/gtest.h>
#include <utility>

namespace vh::test {
namespace {

// Raiders beat guns, towers beat raiders, guns beat towers: a set in which one unit beats all is no game. Nor
// is one in which an army of one kind beats a mixed one.
TEST(Demo, EveryArmyHasItsPrey) {
    Duels duels(demoInstallation());
    constexpr std::pair<const char*, const char*> wins[] = {
        {"tnk", "sct"},         {"tnk", "art"},         {"lit", "tnk"},     {"tnk", "hvy"},
        {"art", "lit"},         {"art", "hvy"},         {"tnk*4", "cmd*1"}, {"cmd*1", "tnk*3"},
        {"tnk tnk wlk", "tnk"}, {"tnk tnk art", "tnk"}, {"tnk art", "lit"}, {"aac", "bmr"},
        {"aat", "bmr"},         {"ftr", "bmr"},         {"sub", "shp"},
    };
    for (const auto& [winner, loser] : wins)
        EXPECT_GT(duels.fight(winner, loser), 0.1) << winner << " against " << loser;
}

TEST(Demo, NeitherSideIsTheStronger) {
    Duels duels(demoInstallation());
    for (const char* const army : {"tnk", "hov", "art", "shp", "tnk tnk wlk"})
        EXPECT_LT(std::abs(duels.leadOfFirstSide(army)), 0.25) << army;
}

}  // namespace
}  // namespace vh::test
