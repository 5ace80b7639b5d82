#pragma once

#include <cstdint>

// How near an attacker has to go.
namespace vh::sim {
class World;
struct Unit;
}  // namespace vh::sim

namespace vh::sim::nav {

struct Group;

// Returns the unit that a group attacks or guards, or null when that is dying or gone.
const Unit* targetOf(const World& world, const Group& group);

// A guard is with its ward within this many map units.
constexpr std::int32_t guardReach = 70;

struct Reach {
    std::int32_t distance = 0;  // Map units from middle to middle. It is 0 for an unarmed unit.
    bool clearLine = false;     // A building or a wreck in between stops the shot.
};

// Returns the reach of the weapon that decides how near the unit goes to this target.
Reach reachPx(const Unit& unit, const Unit& target);

}  // namespace vh::sim::nav
