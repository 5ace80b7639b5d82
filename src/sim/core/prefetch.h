#pragma once

#include <cstddef>

namespace vh::sim {

constexpr std::size_t cacheLine = 64;

// Has the processor begin to load these bytes. It changes no result and never faults. A pass over thousands
// of scattered records otherwise spends most of its time waiting for one after the other.
template <std::size_t Bytes = cacheLine>
inline void prefetch(const void* first) {
#pragma GCC unroll 16
    for (std::size_t offset = 0; offset < Bytes; offset += cacheLine)
        __builtin_prefetch(static_cast<const char*>(first) + offset);
    // The compiler takes a function that only prefetches for one without effect, and drops its calls.
    asm volatile("");
}

}  // namespace vh::sim
