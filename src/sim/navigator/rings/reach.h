#pragma once

#include <cstdint>

// How near an attacker has to go.
namespace vh::sim {
struct Unit;
}

namespace vh::sim::nav {

// A guard is with its ward within this many map units.
constexpr std::int32_t guardReach = 70;

struct Reach {
    std::int32_t distance = 0;  // Map units from middle to middle. It is 0 for an unarmed unit.
    bool clearLine = false;     // A building or a wreck in between stops the shot.
};

// Returns the reach of the weapon that decides how near the unit goes to this target.
Reach reachPx(const Unit& unit, const Unit& target);

}  // namespace vh::sim::nav
