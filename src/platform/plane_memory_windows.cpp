#include "platform/plane_memory.h"

namespace vh::platform {

namespace {
constexpr std::align_val_t cacheLine{64};
}

// Large pages need a privilege here that players do not have, and they cannot be paged out; the usual heap
// hands back memory that is already mapped often enough.
void* allocatePlane(std::size_t bytes) { return ::operator new(bytes, cacheLine); }

void freePlane(void* block, std::size_t bytes) noexcept { ::operator delete(block, bytes, cacheLine); }

}  // namespace vh::platform
