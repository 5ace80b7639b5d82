#pragma once

#include "net/wire/room.h"
#include "sim/setup/match_config.h"

#include <array>
#include <cstdint>

namespace vh::net {

// The one way from a room to its match, so that server and clients start from the same World. A mission
// brings its own rules of sight. The caller adds data set and map.
sim::MatchConfig matchConfigFor(const GameOptions& options, const std::array<SlotInfo, seatCount>& seats,
                                std::uint32_t seed, bool mission);

}  // namespace vh::net
