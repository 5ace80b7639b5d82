#include "sim/world/convoys.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

constexpr Fixed at(std::int32_t mapUnits) { return Fixed::fromInt(mapUnits); }

TEST(Convoys, DigestHoldsEveryJoin) {
    ConvoyTable table;
    EXPECT_EQ(table.checksum(), 0x842360170B01E222);
    table.join(2, ConvoyClass::Move, at(500), at(600), true, 40);
    EXPECT_EQ(table.checksum(), 0x9B3E12D1450F3CB2);
    table.join(2, ConvoyClass::Move, at(510), at(592), true, 44);
    EXPECT_EQ(table.checksum(), 0xA761259EDAC0F7B0);
}

// Two joins, the second some way off: whether it finds the first, whose identity is its tick.
TEST(Convoys, TakeWhoGoesToTheSamePlace) {
    const struct {
        const char* what;
        bool firstFine, secondFine;
        Fixed away;
        std::uint32_t later;
        bool together;
    } cases[] = {
        {"both precise", true, true, at(16), 9, true},
        {"a hair too far", true, true, at(16) + Fixed::fromRaw(1), 0, false},
        {"roughly to a place", true, false, at(-76), 0, true},
        {"too roughly", true, false, at(-77), 0, false},
        {"both roughly, into the next block", false, false, at(136), 0, true},
        {"both too roughly", false, false, at(137), 0, false},
        {"precise into a rough one", false, true, at(76), 0, true},
        {"too late", true, true, at(0), 10, false},
    };
    for (const auto& one : cases) {
        ConvoyTable table;
        const Fixed x = at(250), z = at(250);
        table.join(0, ConvoyClass::Move, x, z, one.firstFine, 100);
        EXPECT_NE(table.join(1, ConvoyClass::Move, x, z, one.secondFine, 100, 7), 100U);
        EXPECT_NE(table.join(0, ConvoyClass::Patrol, x, z, one.secondFine, 100, 7), 100U);
        const std::uint32_t joined =
            table.join(0, ConvoyClass::Move, x + one.away, z, one.secondFine, 100 + one.later, 8);
        EXPECT_EQ(joined == 100, one.together) << one.what;
    }
}

TEST(Convoys, ChooseTheNearestAndThenTheOldest) {
    ConvoyTable table;
    const auto make = [&](std::int32_t x, std::uint32_t identity) {
        return table.join(0, ConvoyClass::Move, at(x), at(0), true, 5, identity);
    };
    make(0, 1), make(100, 2), make(60, 3);
    const auto join = [&](std::int32_t x) {
        return table.join(0, ConvoyClass::Move, at(x), at(0), false, 5);
    };
    EXPECT_EQ(join(50), 3U);
    EXPECT_EQ(join(80), 2U) << "as near to the one made later";
}

TEST(Convoys, EndAfterASecondHoweverManyJoin) {
    ConvoyTable table;
    for (std::uint32_t tick = 1; tick <= 33; ++tick)
        EXPECT_EQ(table.join(0, ConvoyClass::Move, at(0), at(0), true, tick), 1U);
    EXPECT_EQ(table.join(0, ConvoyClass::Move, at(0), at(0), true, 34), 34U);
    table.prune(80);
    EXPECT_TRUE(table.empty());
}

TEST(Convoys, MembersOfOneCommandShareTheirs) {
    ConvoyTable table;
    std::optional<OrderContext> command =
        OrderContext{.orderNumber = 12, .player = 1, .grouped = true, .pointX = at(500), .pointZ = at(500)};
    const auto stamp = [&](std::int32_t unit, std::int32_t x) {
        return stampIdentity(table, command, {unit, 1, true}, ConvoyClass::Move, at(x), at(0), 60);
    };
    for (const std::int32_t unit : {3, 4, 5}) {
        command->memberId = unit;
        EXPECT_EQ(stamp(unit, unit * 1000), (OrderIdentity{0x8000000C, 12}));
    }
    EXPECT_EQ(stamp(99, 0), (OrderIdentity{60, 0})) << "ordered in passing, not by the command";
    command.reset();
    EXPECT_EQ(stamp(5, 0), (OrderIdentity{60, 0}));
}

}  // namespace
}  // namespace vh::sim
