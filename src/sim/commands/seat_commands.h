#pragma once

namespace vh::net {
struct Command;
}

namespace vh::sim {

class World;

// Carries out a command that concerns a seat and is no order to a unit: sharing, power codes, dances and the
// like. It ignores all others.
void applyToSeat(World& world, const net::Command& command);

}  // namespace vh::sim
