#pragma once

namespace vh::platform {

// Gives the system back what this process has freed. The allocator otherwise keeps the gaps between blocks
// that are still in use. This can take milliseconds.
void releaseSpareMemory();

}  // namespace vh::platform
