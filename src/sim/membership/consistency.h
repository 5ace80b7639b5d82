#pragma once

#include <string>

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Members, groups, points, fields and their lists mirror each other. Returns the first place where they do
// not, or an empty text. It is slow, and meant for tests between two ticks.
std::string firstInconsistency(const World& world);

}  // namespace vh::sim::nav
