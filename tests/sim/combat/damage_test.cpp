/*
 * Checks how much health a blow takes from a unit with a given number of kills and with its armour
 * open or closed. Each case strikes a fresh unit once through vhDamageRecord.
 */
#include "sim/combat/hits.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/unit_facts.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::test {
namespace {

using namespace sim;

TEST(Damage, LessensWithExperienceAndArmourButNeverWhenItIsFatal) {
    struct Case {
        const char* what;
        std::int32_t amount;
        int kills;
        bool armored;
        std::int32_t left;  // of 32767
    };
    // Ten kills take 8 off a blow of 100, and 500 kills no more than 20. A blow of 1 then falls to
    // 0.8 and costs nothing.
    const Case cases[] = {
        {"recruit", 100, 0, false, 32667},
        {"four kills teach nothing yet", 100, 4, false, 32667},
        {"veteran", 100, 10, false, 32675},
        {"nobody learns to take less than four fifths", 100, 500, false, 32687},
        {"armour halves", 100, 0, true, 32717},
        {"less than a point", 1, 500, false, 32767},
        {"fatal for the toughest", combat::fatalDamage, 500, true, 0},
    };
    for (const Case& each : cases) {
        FlatWorld flat;
        UnitType& type = flat.scripted("tough", {.scripts = {{"Create", {cob::Opcode::Return}}}});
        type.maxDamage = 32767;
        // Raw 32768 is one half, the share that gets through armour.
        type.damageModifier = Fixed::fromRaw(32768);
        Unit& unit = flat.add(type, 100, 100);
        unit.hits.kills = static_cast<std::uint16_t>(each.kills);
        scriptOf(flat.world, unit).armored = each.armored;
        combat::vhDamageRecord(flat.world, nullptr, unit, each.amount, combat::damage_kind::selfDestruct);
        // A fatal blow may leave health below zero.
        EXPECT_EQ(std::max(unit.health.floorInt(), 0), each.left) << each.what;
    }
}

}  // namespace
}  // namespace vh::test
