#pragma once

#include <cstdint>

// A unit on its way to another one, to fight it or to work on it. The other may go on for ever, so whoever
// comes no nearer loses patience.
namespace vh::sim {

class World;
struct Unit;

// Call it when the chase begins, and whenever the unit has done something to the other one.
void beginChase(Unit& unit);
// Call it in each turn that is spent on the way. Returns in how many the unit has come no nearer.
std::int32_t turnsInVain(const World& world, Unit& unit, const Unit& target);

}  // namespace vh::sim
