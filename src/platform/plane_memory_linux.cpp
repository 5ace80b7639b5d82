#include "platform/alloc_count.h"
#include "platform/plane_memory.h"

#include <cstdlib>
#include <sys/mman.h>

namespace vh::platform {

namespace {
constexpr std::size_t largePage = std::size_t{2} << 20;
constexpr std::align_val_t cacheLine{64};
}  // namespace

void* allocatePlane(std::size_t bytes) {
    if (bytes < largePage) return ::operator new(bytes, cacheLine);
    if (bytes > std::numeric_limits<std::size_t>::max() - largePage) throw std::bad_alloc();
    const std::size_t whole = (bytes + largePage - 1) / largePage * largePage;
    void* block = std::aligned_alloc(largePage, whole);
    if (!block) throw std::bad_alloc();
    AllocCount::note(whole);
    // Only advice: a system without large pages gives small ones.
    ::madvise(block, whole, MADV_HUGEPAGE);
    return block;
}

void freePlane(void* block, std::size_t bytes) noexcept {
    if (bytes < largePage) {
        ::operator delete(block, cacheLine);
    } else {
        std::free(block);
    }
}

}  // namespace vh::platform
