/*
 * Checks how groupSpots gives the members of a group their own places around one target. A close
 * group is moved as a formation, a scattered one is packed around the target, and whoever finds no
 * room is sent to the target itself. A footprint cell is 16 map units wide, so a tank of size 2
 * reaches 16 to either side of its spot.
 */
#include "sim/commands/group_spots.h"

#include <gtest/gtest.h>

namespace vh::sim {

// Stands outside the unnamed namespace because GoogleTest finds it by argument-dependent lookup in
// the namespace of GroupSpot.
void PrintTo(const GroupSpot& spot, std::ostream* out) {
    *out << '(' << spot.x.toDouble() << ',' << spot.z.toDouble() << ')';
}

namespace {

constexpr Fixed at(std::int32_t mapUnits) { return Fixed::fromInt(mapUnits); }
GroupSpotMember tank(std::int32_t x, std::int32_t z, std::int32_t size = 2) {
    return {.x = at(x), .z = at(z), .footprintX = size, .footprintZ = size, .spread = true};
}

TEST(GroupSpots, MoveAFormationAsAWhole) {
    // The mean place is (120, 111), so the first tank, at (-20, -11) from it, goes to (980, 489).
    const std::vector<GroupSpot> spots =
        groupSpots({tank(100, 100), tank(140, 100), tank(120, 133)}, at(1000), at(500), 2000, 2000);
    EXPECT_EQ(spots, (std::vector<GroupSpot>{{at(980), at(489)}, {at(1020), at(489)}, {at(1000), at(522)}}));
}

TEST(GroupSpots, GiveStragglersTheNearestFreeGround) {
    // Their middle is far from both. The second is nearer to the target.
    const std::vector<GroupSpot> spots =
        groupSpots({tank(4000, 0), tank(1200, 500)}, at(1000) + Fixed::fromRaw(9), at(500), 0, 0);
    // The second tank gets the nearer spot, and the first stands 32 beside it, which is the width
    // of one tank.
    EXPECT_EQ(spots, (std::vector<GroupSpot>{{at(1024), at(492)}, {at(992), at(492)}}));
}

TEST(GroupSpots, KeepInsideTheMapAndApart) {
    std::vector<GroupSpotMember> members;
    for (std::int32_t i = 0; i < 300; ++i) members.push_back(tank(i * 37 % 900, i * 101 % 900, 1 + i % 3));
    members.push_back({.x = at(0), .z = at(0), .footprintX = 3, .footprintZ = 3, .rirozoGround = true});
    members.push_back({.x = at(0), .z = at(0)});
    const std::vector<GroupSpot> spots = groupSpots(members, at(5), at(895), 900, 900);
    const GroupSpot target{at(5), at(895)};
    EXPECT_EQ(spots[300], target);
    EXPECT_EQ(spots[301], target);
    for (std::size_t i = 0; i < 300; ++i) {
        const Fixed half = at(8 * members[i].footprintX);
        EXPECT_GE(std::min(spots[i].x, spots[i].z), half);
        EXPECT_LE(std::max(spots[i].x, spots[i].z), at(900) - half);
        EXPECT_FALSE(spots[i].x - half < at(5 + 24) && spots[i].z + half > at(895 - 24))
            << "room for the group";
        for (std::size_t j = 0; j < i; ++j) {
            const std::int32_t reach = 8 * (members[i].footprintX + members[j].footprintX);
            const auto apart = [](Fixed a, Fixed b) { return std::abs(a.raw() - b.raw()); };
            // Two squares are clear of each other once either axis separates them: sizes 1 and 3
            // need 8 * 4 = 32.
            ASSERT_GE(std::max(apart(spots[i].x, spots[j].x), apart(spots[i].z, spots[j].z)),
                      at(reach).raw());
        }
    }
}

TEST(GroupSpots, SendToTheTargetWhoFindsNoRoom) {
    // Centres must stay between 16 and 32 on this map, so no second tank fits 32 away from one at
    // 16.
    const std::vector<GroupSpot> spots = groupSpots({tank(0, 0), tank(3000, 0)}, at(24), at(24), 48, 48);
    EXPECT_EQ(spots[0], (GroupSpot{at(16), at(16)}));
    EXPECT_EQ(spots[1], (GroupSpot{at(24), at(24)}));
}

}  // namespace
}  // namespace vh::sim
