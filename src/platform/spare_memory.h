#pragma once

#include <cstdint>

namespace vh::platform {

// Gives the system back what this process has freed. The allocator otherwise keeps the gaps between blocks
// that are still in use. This can take milliseconds.
void releaseSpareMemory();

// What the program has allocated and not freed. Unlike the resident pages it does not depend on what the
// allocator keeps in reserve, so it shows a leak of a megabyte.
std::uint64_t memoryInUse();

// What the machine has, whoever uses it.
std::uint64_t machineMemory();

}  // namespace vh::platform
