#include "platform/alloc_count.h"
#include "platform/plane_memory.h"

#include <cstdint>
#include <cstdlib>
#include <sys/mman.h>

namespace vh::platform {

namespace {
constexpr std::size_t largePage = std::size_t{2} << 20;
constexpr std::size_t cacheLine = 64;

constexpr std::size_t wholePages(std::size_t bytes) {
    return (bytes + largePage - 1) / largePage * largePage;
}

// The allocator takes a slow road for every aligned block, and a battle asks for thousands of small ones a
// second. So these are aligned here, and the byte before each says by how much.
void* allocateSmall(std::size_t bytes) {
    auto* const block = static_cast<unsigned char*>(::operator new(bytes + cacheLine));
    const std::size_t shift = cacheLine - reinterpret_cast<std::uintptr_t>(block) % cacheLine;
    block[shift - 1] = static_cast<unsigned char>(shift);
    return block + shift;
}

void freeSmall(void* aligned) {
    auto* const block = static_cast<unsigned char*>(aligned);
    ::operator delete(block - block[-1]);
}
}  // namespace

void* allocatePlane(std::size_t bytes) {
    if (bytes < largePage) return allocateSmall(bytes);
    if (bytes > std::numeric_limits<std::size_t>::max() - largePage) throw std::bad_alloc();
    const std::size_t whole = wholePages(bytes);
    AllocCount::take(whole);
    void* block = std::aligned_alloc(largePage, whole);
    if (!block) throw std::bad_alloc();
    // Only advice: a system without large pages gives small ones.
    ::madvise(block, whole, MADV_HUGEPAGE);
    return block;
}

void freePlane(void* block, std::size_t bytes) noexcept {
    if (bytes < largePage) {
        freeSmall(block);
    } else {
        AllocCount::giveBack(wholePages(bytes));
        std::free(block);
    }
}

}  // namespace vh::platform
