#pragma once

#include "sim/world/navigator/basics.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>

// Whether a unit has room among the other bodies, and who is in its way. Landed flyers and unfinished
// units count as bodies.
namespace vh::sim {
class World;
struct Unit;
}  // namespace vh::sim

namespace vh::sim::nav {

// A few distinct unit ids, in the order in which they were met.
class Bodies {
  public:
    static constexpr std::size_t capacity = 16;

    void add(std::int32_t id) {
        if (contains(id)) return;
        if (count == capacity) {
            dropped = true;
        } else {
            ids[count++] = id;
        }
    }
    void sort() { std::sort(ids.begin(), ids.begin() + std::min(count, capacity)); }

    bool contains(std::int32_t id) const { return std::find(begin(), end(), id) != end(); }
    bool overflowed() const { return dropped; }  // More were met than the list holds.
    bool empty() const { return count == 0; }
    std::size_t size() const { return count; }
    std::int32_t operator[](std::size_t index) const { return ids[index]; }
    const std::int32_t* begin() const { return ids.data(); }
    const std::int32_t* end() const { return ids.data() + count; }

  private:
    std::array<std::int32_t, capacity> ids;
    std::size_t count = 0;
    bool dropped = false;
};

// Returns the other bodies that the unit's footprint would cover on the cell, row by row.
Bodies bodiesOn(const World& world, const Unit& unit, Cell cell);
// Returns those in the way of a step to a neighbouring cell. A diagonal step also needs the two cells beside
// it.
Bodies stepBodies(const World& world, const Unit& unit, Cell from, Cell to);

// True when the World would let the unit stand on the cell.
bool yieldFree(const World& world, const Unit& unit, Cell cell);
// The same for a step to a neighbouring cell, with the two cells beside a diagonal one.
bool yieldStepFree(const World& world, const Unit& unit, Cell from, Cell to);

// True when the World would let the unit stand on the cell, no flyer or site is there, and no mate that is
// nearer to the goal has claimed it for its next step.
bool bodiesFree(const World& world, const Unit& unit, Cell cell);
// The same for a step to a neighbouring cell, with the two cells beside a diagonal one. A unit may always
// stay.
bool stepFree(const World& world, const Unit& unit, Cell from, Cell to);

}  // namespace vh::sim::nav
