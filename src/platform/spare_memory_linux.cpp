#include "platform/spare_memory.h"

#include <malloc.h>

namespace vh::platform {

void releaseSpareMemory() { malloc_trim(0); }

std::uint64_t memoryInUse() {
    const struct mallinfo2 heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
}

}  // namespace vh::platform
