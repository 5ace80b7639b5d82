/*
 * Checks which range rings a unit gets and when the sampling of a reclaim area hits a footprint.
 */
#include "client/frame/match_facts.h"
#include "client/overlays/range_stats.h"
#include "client/overlays/reclaimables.h"
#include "sim/types/unit_type.h"

#include <gtest/gtest.h>

namespace vh::client {
namespace {

TEST(RangeRings, DoubleSightAndHeightWidenSensorsAndEqualRangesMakeOneRing) {
    sim::UnitType type;
    type.sightDistance = 200;
    type.radarDistance = 600;
    type.radarDistanceJam = 100;
    type.weapons.resize(4);
    for (std::size_t i = 0; const int range : {300, 500, 300, 900}) type.weapons[i++].range = range;
    MatchFacts facts;
    facts.doubleSight = true;

    using enum RangeRing::Kind;
    // The ring already in the list is not merged with a new one of equal range, so 500 appears
    // twice. Radar comes to (600 + 40) * 2 = 1280, while sight doubles without the height. The
    // repeated 300 adds no ring, nor does the fourth weapon's 900.
    std::vector<RangeRing> rings{{500, Weapon}};
    appendRangeRings(rings, rangeRingStats(facts, type, 40, false));
    EXPECT_EQ(rings, (std::vector<RangeRing>{{500, Weapon},
                                             {400, Sight},
                                             {1280, Radar, 0, true},
                                             {100, RadarJammer, 0, true},
                                             {500, Weapon, 0},
                                             {300, Weapon, 1}}));

    // A sensor range of zero must give no ring, even though height and doubling would make radar
    // 80.
    type.radarDistance = type.sightDistance = type.radarDistanceJam = 0;
    for (sim::Weapon& weapon : type.weapons) {
        weapon.flags = 1U << unsigned(sim::WeaponFlag::Interceptor);
        weapon.coverage = 2000;
    }
    rings.clear();
    appendRangeRings(rings, rangeRingStats(facts, type, 40, true));
    EXPECT_EQ(rings, (std::vector<RangeRing>{{2000, Coverage}}));
}

// Cells 10 and 11 span 160 to 191. Samples start at the area's lower end: from 100 one lands on
// 164, but with a limit of 163 none hits, although the area overlaps the footprint.
TEST(Reclaimables, AnAreaHoldsAFootprintOnlyIfOneOfItsSamplesFallsOnIt) {
    EXPECT_TRUE(reclaimSampleHits(10, 2, 100, 164));
    EXPECT_FALSE(reclaimSampleHits(10, 2, 100, 163));
    EXPECT_TRUE(reclaimSampleHits(10, 2, 191, 300));
    EXPECT_FALSE(reclaimSampleHits(10, 2, 192, 300));
}

}  // namespace
}  // namespace vh::client
