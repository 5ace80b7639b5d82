#pragma once

#include <cstdint>

namespace vh::sim {

constexpr std::int32_t ticksPerSecond = 30;  // at normal speed

}  // namespace vh::sim
