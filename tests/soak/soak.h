#pragma once

#include <chrono>
#include <cstdint>

namespace vh::soak {

// Keeps four games going on a real server, in rounds that each bring their own faults, until the time is over
// and every fault has happened. Prints what held. False when anything did not.
bool runSoak(std::chrono::minutes length, std::uint32_t seed);

}  // namespace vh::soak
