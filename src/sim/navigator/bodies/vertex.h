#pragma once

#include "sim/world/navigator/basics.h"

#include <cstdint>
#include <vector>

// Measures how far down its field a unit could drive in a straight line. Only statistics and checks use it.
namespace vh::sim {
class World;
struct Unit;
}  // namespace vh::sim

namespace vh::sim::nav {

struct Field;
struct Group;
struct Member;
struct Plane;

struct Vertex {
    enum class Outcome : std::uint8_t {
        Whole,     // The unit can see the end of the chain.
        None,      // It cannot see any cell after its own.
        NearGoal,  // The last cell that it can see lies close to the goal.
        Corner,
    };
    std::vector<Cell> chain;  // The unit's cell, and up to 128 further ones down the field.
    std::size_t lastSeen = 0;
    Outcome outcome = Outcome::Whole;
};

// True when neither the ground nor a unit at rest keeps the unit from driving straight to the cell.
bool canSee(World& world, const Unit& unit, const Group& group, const Plane& plane, Cell cell);
// Finds the last cell in sight by bisection, which assumes that a chain once out of sight stays so.
Vertex vertexProbe(World& world, const Unit& unit, const Member& member, const Group& group,
                   const Plane& plane, const Field& field);
// Counts the outcome of such a probe in the statistics, unless the unit is close to its goal.
void vertexInstrument(World& world, const Unit& unit, const Member& member, const Group& group,
                      const Plane& plane, const Field& field);

}  // namespace vh::sim::nav
