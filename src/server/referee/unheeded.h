#pragma once

#include "net/wire/command.h"

#include <array>
#include <vector>

namespace vh::sim {
class World;
}

namespace vh::srv {

// Takes out the commands for units that the player never had, and says how many each seat sent. Nothing would
// come of them on any peer, but the log would keep them, and a stranger can send them without end.
//
// A selection order loses such members instead and keeps at least one, because its sender waits for its
// number to come back.
std::array<std::uint32_t, net::seatCount> dropUnheeded(const sim::World& world,
                                                       std::vector<net::Command>& commands);

}  // namespace vh::srv
