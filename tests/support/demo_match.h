#pragma once

#include "data/archives/vfs.h"
#include "sim/commands/group_spots.h"
#include "sim/types/type_registry.h"
#include "sim/world/world.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vh::test {

// A match on a map of the demo installation, three seconds old: units may look for their way. Everybody knows
// the whole map, as after a while of play, and all are friends: nobody shoots at who passes by.
struct DemoMatch {
    explicit DemoMatch(const std::string& map, int players = 2,
                       sim::PathfindingMode mode = sim::PathfindingMode::Retail);
    void begin(const std::string& map, int players);  // anew, in the same World

    // Complete units in rows from the north-western corner on, `gap` map units apart. A place stays
    // free where one cannot stand or has no way to the first.
    std::vector<std::int32_t> addRows(const std::string& type, int count, int columns, float x, float z,
                                      float gap, int owner = 0);

    // What a player's click makes of a group: each unit gets its own place about the point. Returns them.
    std::vector<sim::GroupSpot> send(std::span<const std::int32_t> ids, float x, float z);

    // Whether the unit has dry ground under it all the way to where that player's first unit stands now.
    bool onTheBankOf(int player, const sim::Unit& unit) const;

    sim::PathfindingMode pathfinding;
    hpi::Vfs data;
    sim::TypeRegistry types;
    sim::World world;
};

}  // namespace vh::test
