#pragma once

#include <string>

namespace vh::sim {

class World;

// The records of a World mirror each other: a body and the cells under it, a transport and those on board, a
// factory and what it makes. Returns the first rule between them that does not hold, with the id of the unit
// or player, or an empty text. It is slow, and meant for the time between two ticks.
std::string firstInconsistency(const World& world);

// Ends the match when there is one. Every World asks this once a second in a debug build, and in any program
// that runs with VH_CHECK in its environment.
void requireConsistent(const World& world);
bool checksItself();

}  // namespace vh::sim
