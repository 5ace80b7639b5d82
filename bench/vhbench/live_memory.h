#pragma once

#include <cstdint>

namespace vh::bench {

// Bytes that this program holds of what it got from `new`.
std::int64_t liveBytes();

}  // namespace vh::bench
