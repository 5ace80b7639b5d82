#pragma once

#include "net/wire/command.h"

#include <cstdint>
#include <vector>

namespace vh::net {

// Says where the player clicked, and which commands of that click may spread their units around the point.
struct ClickShape {
    bool formation = false;  // its moves may take their places around the point
    float x = 0, z = 0;      // the clicked point
    bool spread = false;     // so may its moves, attack moves and patrols
};

// Folds the commands of one click, one for each unit, into selection orders. Those that cannot be folded stay
// where they are. Each order takes the next number of `orderCounter`.
std::vector<Command> packClick(const std::vector<Command>& commands, const ClickShape& shape,
                               std::uint32_t& orderCounter);

}  // namespace vh::net
