#pragma once

#include <cstddef>

namespace vh::platform {

// From the C heap, at a multiple of `alignment`, which is a power of two. Null when there is no memory.
void* allocateAligned(std::size_t bytes, std::size_t alignment) noexcept;
void freeAligned(void* block) noexcept;

// What a block from malloc takes, which may be more than was asked for.
std::size_t heapBlockSize(void* block) noexcept;

}  // namespace vh::platform
