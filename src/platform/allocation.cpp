// Makes the ordinary heap count for platform::AllocCount, which tells what a replay's keyframe costs and ends
// a match that asks a server for too much. All forms are replaced: a block must go back the way it came,
// whichever form the library has chosen for it.

#include "platform/aligned_memory.h"
#include "platform/alloc_count.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <new>

namespace {

using std::align_val_t, std::nothrow_t, std::size_t;
using vh::platform::AllocCount;
using vh::platform::freeAligned;

template <class Allocate>
void* obtained(size_t size, Allocate allocate) {
    for (;;) {
        if (void* const block = allocate(std::max<size_t>(size, 1))) return block;
        const std::new_handler handler = std::get_new_handler();
        if (!handler) throw std::bad_alloc();
        handler();
    }
}

template <class... Alignment>
void* orNull(size_t size, Alignment... alignment) noexcept {
    try {
        return operator new(size, alignment...);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

}  // namespace

// Not every way to free a block tells its size, but the heap knows it.
void* operator new(size_t size) {
    std::unique_ptr<void, void (*)(void*)> block(
        obtained(size, [](size_t bytes) { return std::malloc(bytes); }), std::free);
    if (AllocCount::ofThisThread()) AllocCount::take(vh::platform::heapBlockSize(block.get()));
    return block.release();
}
void* operator new(size_t size, align_val_t alignment) {
    AllocCount::take(size);
    return obtained(size, [=](size_t bytes) {
        return vh::platform::allocateAligned(bytes, static_cast<size_t>(alignment));
    });
}
void* operator new[](size_t size) { return operator new(size); }
void* operator new[](size_t size, align_val_t alignment) { return operator new(size, alignment); }
void* operator new(size_t size, const nothrow_t&) noexcept { return orNull(size); }
void* operator new[](size_t size, const nothrow_t&) noexcept { return orNull(size); }
void* operator new(size_t size, align_val_t alignment, const nothrow_t&) noexcept {
    return orNull(size, alignment);
}
void* operator new[](size_t size, align_val_t alignment, const nothrow_t&) noexcept {
    return orNull(size, alignment);
}

void operator delete(void* block) noexcept {
    if (block && AllocCount::ofThisThread()) AllocCount::giveBack(vh::platform::heapBlockSize(block));
    std::free(block);
}
void operator delete[](void* block) noexcept { operator delete(block); }
void operator delete(void* block, size_t) noexcept { operator delete(block); }
void operator delete[](void* block, size_t) noexcept { operator delete(block); }
void operator delete(void* block, const nothrow_t&) noexcept { operator delete(block); }
void operator delete[](void* block, const nothrow_t&) noexcept { operator delete(block); }

// Of an aligned block the heap does not tell the size everywhere, but whoever frees one does.
void operator delete(void* block, size_t size, align_val_t) noexcept {
    if (block) AllocCount::giveBack(size);
    freeAligned(block);
}
void operator delete[](void* block, size_t size, align_val_t alignment) noexcept {
    operator delete(block, size, alignment);
}
void operator delete(void* block, align_val_t) noexcept { freeAligned(block); }
void operator delete[](void* block, align_val_t) noexcept { freeAligned(block); }
void operator delete(void* block, align_val_t, const nothrow_t&) noexcept { freeAligned(block); }
void operator delete[](void* block, align_val_t, const nothrow_t&) noexcept { freeAligned(block); }
