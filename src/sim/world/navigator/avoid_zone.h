#pragma once

#include <cstdint>

namespace vh::sim::nav {

// Ground that a group's field and its straight lines keep out of. All lengths are in whole map units.
//
// A zone that is not `moving` is a capsule round the line from a to b. A moving one is the band along which
// another crowd crosses the group's way: a cell in it is shunned only if the crowd will be there when the
// group arrives.
struct AvoidZone {
    std::int64_t ax = 0, az = 0;  // Of a band: the crowd's rear.
    std::int64_t bx = 0, bz = 0;  // Of a band: where the group's middle was.
    std::int64_t radius = 0;      // Of a band: half its width.
    bool moving = false;
    std::int64_t dirX = 0, dirZ = 0, dirLen = 1;  // How far the crowd gets in 30 ticks.
    std::int64_t span = 0;                        // The band's length.
    std::int64_t speed = 0;                       // The group's pace, in 1/65536 map units a tick.
    std::int64_t lead = 0;                        // How far the group's front is ahead of its middle.
    bool operator==(const AvoidZone&) const = default;
};

// A crowd that a group makes way for. Entry i of a group's `aware` belongs to zone i of its `avoidZones`.
struct AwareEntry {
    enum class Kind : std::uint8_t { HeadOn, Crossing };

    std::uint64_t key = 0;  // The crowd's player and command, in the form of a group's `softKey`.
    std::uint8_t age = 0;   // 1 when the last look did not find the crowd. The next such look drops it.
    Kind kind = Kind::HeadOn;
    std::int8_t side = 0;    // The side of a crossing crowd's line on which the group waits: 1 or -1.
    std::uint32_t tick = 0;  // When a crossing crowd's band was last drawn.
};

}  // namespace vh::sim::nav
