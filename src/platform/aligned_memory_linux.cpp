#include "platform/aligned_memory.h"

#include <algorithm>
#include <cstdlib>
#include <malloc.h>

namespace vh::platform {

void* allocateAligned(std::size_t bytes, std::size_t alignment) noexcept {
    void* block = nullptr;
    return posix_memalign(&block, std::max(alignment, sizeof(void*)), bytes) == 0 ? block : nullptr;
}

void freeAligned(void* block) noexcept { std::free(block); }

std::size_t heapBlockSize(void* block) noexcept { return malloc_usable_size(block); }

}  // namespace vh::platform
