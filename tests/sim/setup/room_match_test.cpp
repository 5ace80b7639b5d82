/*
 * Fills seat tables and game options by hand, passes them through matchConfigFor and compares the
 * match configuration that comes back. The seats decide how many slots there are and what income
 * and manners an AI gets, while the last argument decides whether the options of the room or the
 * fixed rules of a mission apply. No world is created, so a result depends only on the arguments
 * of its one call.
 */
#include "sim/setup/room_match.h"

#include "sim/units/slots.h"

#include <gtest/gtest.h>

namespace vh::net {
namespace {

using Seats = std::array<SlotInfo, seatCount>;

SlotInfo ai(int level) { return {SeatKind::Ai, 0, 0, 0, 0, static_cast<AiLevel>(level), ""}; }

TEST(RoomMatch, SlotsAreSeatsUpToTheLastPlayer) {
    const auto slotCount = [](std::initializer_list<std::pair<std::size_t, SeatKind>> kinds) {
        Seats seats;
        for (const auto& [seat, kind] : kinds) seats[seat].kind = kind;
        return matchConfigFor({}, seats, 0, false).slots.size();
    };
    EXPECT_EQ(slotCount({}), 1U);
    // A closed seat does not stretch the match: with seat 9 closed, the last player sits in seat 0
    // and one slot is left.
    EXPECT_EQ(slotCount({{0, SeatKind::Human}, {9, SeatKind::Closed}}), 1U);
    // Seat 1 is empty but keeps its slot, so the last player in seat 2 gives 2 + 1 = 3 slots.
    EXPECT_EQ(slotCount({{0, SeatKind::Human}, {2, SeatKind::Ai}}), 3U);
    EXPECT_EQ(slotCount({{9, SeatKind::Ai}}), 10U);
}

TEST(RoomMatch, AiLevelsGiveIncomeAndManners) {
    struct Case {
        int level;
        float income;
        bool defensive, safeNukes;
    };
    for (const Case& c : {Case{0, 0.8F, true, true}, Case{5, 2.0F, true, true}, Case{8, 0.5F, false, false},
                          Case{12, 0.8F, false, true}}) {
        Seats seats;
        seats[0] = ai(c.level);
        const sim::MatchSlot slot = matchConfigFor({}, seats, 0, false).slots[0];
        EXPECT_TRUE(slot.isAi);
        EXPECT_EQ(slot.resourceMultiplier, c.income) << c.level;
        EXPECT_EQ(std::pair(slot.defensive, slot.safeNukes), std::pair(c.defensive, c.safeNukes)) << c.level;
    }
    Seats seats;
    seats[0] = ai(5);
    // Only the kind changes. The level that gave an income of 2.0 above is still in the seat and
    // must not count for a human.
    seats[0].kind = SeatKind::Human;
    EXPECT_EQ(matchConfigFor({}, seats, 0, false).slots[0].resourceMultiplier, 1);
}

TEST(RoomMatch, AMissionKeepsItsOwnRules) {
    GameOptions options;
    options.pathfindingMode = net::PathfindingMode::Rirozo;
    options.doubleSight = options.mapScenario = options.cheatCodes = 1;
    options.fog = 2;
    options.losTrue = 0;
    options.startMetal = 255;
    const sim::MatchConfig room = matchConfigFor(options, {}, 5, false);
    EXPECT_EQ(room.pathfinding, sim::PathfindingMode::Rirozo);
    EXPECT_TRUE(room.doubleSight && room.mapScenario && room.cheatCodesExplored && room.fullVision);
    EXPECT_FALSE(room.trueLineOfSight);
    // The option counts in hundreds: 255 * 100 = 25500.
    EXPECT_EQ(room.startMetal, 25500);

    const sim::MatchConfig mission = matchConfigFor(options, {}, 5, true);
    EXPECT_EQ(mission.pathfinding, sim::PathfindingMode::Retail);
    EXPECT_FALSE(mission.doubleSight || mission.mapScenario || mission.cheatCodes ||
                 mission.cheatCodesExplored || mission.mapExplored || mission.fullVision);
    EXPECT_TRUE(mission.trueLineOfSight);
    // The seed is no rule of the room, so a mission takes it from the caller as well.
    EXPECT_EQ(mission.seed, 5U);
}

}  // namespace
}  // namespace vh::net
