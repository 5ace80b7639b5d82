#pragma once

#include <ostream>

namespace vh::sim {
class World;
}

// What two runs of a match are compared by: every random draw and, now and then, the state, part by part, a
// line each. The first line that differs is where they parted, or soon after. docs/determinism.md tells how
// to use it.
namespace vh::test {

void logDraws(sim::World& world, std::ostream& log);  // from now on; the log outlives the World
void logState(const sim::World& world, std::ostream& log);

}  // namespace vh::test
