#include "platform/aligned_memory.h"

#include <malloc.h>

namespace vh::platform {

void* allocateAligned(std::size_t bytes, std::size_t alignment) noexcept {
    return _aligned_malloc(bytes, alignment);
}

void freeAligned(void* block) noexcept { _aligned_free(block); }

std::size_t heapBlockSize(void* block) noexcept { return _msize(block); }

}  // namespace vh::platform
