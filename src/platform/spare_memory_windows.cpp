/*
 * Gets its figures from the C runtime's heap and from Windows. memoryInUse visits the heap block
 * by block, so its cost grows with the number of blocks.
 */
#include "platform/spare_memory.h"
#include "platform/windows_api.h"

#include <malloc.h>

namespace vh::platform {

void releaseSpareMemory() { _heapmin(); }

std::uint64_t memoryInUse() {
    std::uint64_t bytes = 0;
    _HEAPINFO entry{};
    while (_heapwalk(&entry) == _HEAPOK)
        if (entry._useflag == _USEDENTRY) bytes += entry._size;
    return bytes;
}

std::uint64_t machineMemory() {
    MEMORYSTATUSEX memory{};
    // Windows refuses the call unless the size is filled in first.
    memory.dwLength = sizeof memory;
    GlobalMemoryStatusEx(&memory);
    return memory.ullTotalPhys;
}

}  // namespace vh::platform
