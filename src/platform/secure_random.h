#pragma once

#include <cstdint>
#include <span>

namespace vh::platform {

// Fills `into` from the system's generator for keys. False when it has nothing to give.
[[nodiscard]] bool secureRandom(std::span<std::uint8_t> into);

}  // namespace vh::platform
