#pragma once

#include "data/maps/tnt.h"

#include <cstdint>
#include <span>
#include <utility>

namespace vh::sim {

// Catches peers that would play different maps before the first tick. Never 0.
std::uint64_t mapDigest(const tnt::Map& map, ByteView scenario,
                        std::span<const std::pair<float, float>> starts, std::span<const std::int32_t> rules);

}  // namespace vh::sim
