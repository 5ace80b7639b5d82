/*
 * Takes the figures from glibc's allocator and from sysconf. Large blocks that malloc maps on
 * their own are counted outside the heap, so memoryInUse adds both counts.
 */
#include "platform/spare_memory.h"

#include <malloc.h>
#include <unistd.h>

namespace vh::platform {

void releaseSpareMemory() { malloc_trim(0); }

std::uint64_t memoryInUse() {
    const struct mallinfo2 heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
}

std::uint64_t machineMemory() {
    return static_cast<std::uint64_t>(sysconf(_SC_PHYS_PAGES)) *
           static_cast<std::uint64_t>(sysconf(_SC_PAGESIZE));
}

}  // namespace vh::platform
