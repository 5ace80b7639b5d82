#include "platform/plane_memory.h"

namespace vh::platform {

// Large pages need a privilege here that players do not have, and they cannot be paged out; the usual heap
// hands back memory that is already mapped often enough.
void* allocatePlane(std::size_t bytes) { return ::operator new(bytes); }

void freePlane(void* block, std::size_t) noexcept { ::operator delete(block); }

}  // namespace vh::platform
