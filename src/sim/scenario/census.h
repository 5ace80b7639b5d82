#pragma once

#include "sim/scenario/program.h"
#include "sim/world/unit.h"

#include <array>
#include <cstdint>
#include <vector>

namespace vh::sim {

class World;

namespace scenario {

// Returns the first cell of the unit's footprint, which is where rules and missions take it to be.
Cell cellOf(const Unit& unit);

// Who owns what where, for one evaluation of the rules. A unit's record takes many cache lines and a rule
// asks for three of its fields, so they are copied into short lists when the first rule asks.
class Census {
  public:
    struct Entry {
        const UnitType* type = nullptr;
        Cell cell;
        std::int32_t id = 0;
        bool controlled = false;  // It is finished and has health left.
    };

    explicit Census(const World& counted) : world(counted) {}

    // Both take the type and the region that the rule names.
    int countControlled(int player, const Operands& rule);
    // Returns the player's living units, by ascending id.
    std::vector<Entry> unitsOf(int player, const Operands& rule);

    // Call after anything that creates, kills or hands over a unit.
    void outdate() { current = false; }

  private:
    const std::vector<Entry>& listOf(int player);

    const World& world;
    std::array<std::vector<Entry>, playerSlots> lists;
    bool current = false;
};

}  // namespace scenario
}  // namespace vh::sim
