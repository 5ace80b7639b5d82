/*
 * Runs planCapacity on small tables of seats and compares the moves and removals it plans when a
 * room changes size.
 */
#include "net/wire/seat_plan.h"

#include <gtest/gtest.h>

namespace vh::net {
namespace {

TEST(SeatPlan, HumansTakeOpenThenClosedThenComputerSeats) {
    const struct {
        // In the second case the humans on 4, 5 and 6 go to open 2, closed 1 and computer seat 3.
        // Computer 3 is removed to make way, and 7 because it lies beyond the capacity of 4.
        std::string_view seats;  // open, human, AI, closed
        int capacity;
        bool ok;
        std::vector<SeatMove> moves;
        std::vector<int> removals;
    } cases[] = {
        {"hahooocccc", 2, true, {{2, 1}}, {1}}, {"acoahhhaoo", 4, true, {{4, 2}, {5, 1}, {6, 3}}, {3, 7}},
        {"hoaaoooooo", 2, true, {}, {2, 3}},    {"ooooooooah", 12, true, {}, {}},
        {"hhhaoooooo", 2, false, {}, {}},       {"hooooooooo", -3, false, {}, {}},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.seats);
        std::array<SlotInfo, seatCount> seats;
        // The position in "ohac" is the value of the SeatKind, so the letters must keep the enum's
        // order.
        for (std::size_t i = 0; i < seatCount; ++i)
            seats[i].kind = static_cast<SeatKind>(std::string_view("ohac").find(expected.seats[i]));
        const SeatPlan plan = planCapacity(seats, expected.capacity);
        EXPECT_EQ(plan.ok, expected.ok);
        EXPECT_EQ(plan.moves, expected.moves);
        EXPECT_EQ(plan.removals, expected.removals);
    }
}

}  // namespace
}  // namespace vh::net
