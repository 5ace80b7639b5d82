#pragma once

#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/id_map.h"

#include <cstdint>
#include <map>
#include <set>
#include <utility>
#include <vector>

// What members and resting units have agreed among themselves to get past each other. All maps are by unit
// id.
namespace vh::sim::nav {

// A unit on its way out of another's path. The navigator's tick moves it there, without any steering.
struct Yield {
    std::int32_t cell = -1;
    std::int32_t ticks = 0;  // Ticks for which it has been moved.
    bool inFile = false;     // Those in front of it move too, so it waits for them when it is blocked.
};

// How often a unit has made way under one order, and in which direction it last did. Nobody is asked for
// ever, and nobody is asked back to where he came from: two units could otherwise take turns without end.
struct Part {
    std::uint8_t count = 0;
    std::uint8_t shoves = 0;  // Counted apart, for a unit has no say in them.
    std::int8_t dirX = 0, dirZ = 0;
    std::uint64_t orderKey = 0;  // 0 for a unit without orders.
};

// A member that has stepped aside and waits there for another to go by.
struct Aside {
    std::int32_t forUnit = -1, forCell = -1;  // Who asked, and where he stood.
    std::uint16_t openingRef = 0;             // The passage in which they met, or 0.
    std::uint32_t expires = 0;
};

// An arrived unit that has left its place for a faster one, and goes back when that has passed.
struct Return {
    std::int32_t homeCell = -1;
    std::int32_t asker = 0;
    std::uint32_t expires = 0;
    std::int32_t homeX = 0, homeZ = 0;  // Whole map units.
};

// A unit whose steps fail at one place, under whatever orders. It is forgotten when none has failed for long.
struct Standstill {
    static constexpr Tick lapse = 600;

    std::int32_t x = 0, z = 0;  // The cell on which it began.
    Tick since = 0;
    Tick liveTick = 0;       // When the queue that the unit waits in last moved.
    Tick blockedTick = 0;    // When a step last failed.
    Tick tradeTick = never;  // When it last got on by trading places.
};

// The directions in which units are bound, for each block of 8 x 8 cells and each layer. Bit k of a mask is
// the sector from k x 22.5 degrees, counted from +x towards +z. They spare most members the look for
// oncoming bodies. Whoever enters a cell adds his, and now and then all are made anew.
struct PassMarks {
    static constexpr int blockShift = 3;
    // Each owner has a layer, and a second one for his units on an attack-move.
    static constexpr int owners = 11, layers = 2 * owners;

    std::int32_t columns = 0, rows = 0;
    std::vector<std::uint16_t> masks;    // (row * columns + column) * layers + layer
    std::vector<std::uint32_t> touched;  // Indices of the masks that are not 0.
};

struct Steering {
    // Pairs of cell and unit id: the cell that a held member is about to enter. Mates drive round it.
    std::set<std::pair<std::int32_t, std::int32_t>> reservations;
    std::map<std::int32_t, Yield> yields;
    std::map<std::int32_t, Part> parts;
    std::map<std::int32_t, Aside> asides;
    std::map<std::int32_t, Return> returns;
    IdMap<Standstill> standstills;
    std::map<std::int32_t, std::uint32_t> swapTicks;  // When each unit last swapped places with another.
    std::set<std::int32_t> watchMarks;                // Units whose records the next tick checks.

    PassMarks passMarks;
};

}  // namespace vh::sim::nav
