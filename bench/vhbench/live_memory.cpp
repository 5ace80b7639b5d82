/*
 * Replaces the global new and delete to keep a running count of the bytes asked for, without the
 * room added here. Array forms are counted too, since by default they call these.
 */
#include "bench/vhbench/live_memory.h"

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <new>

namespace {

// Threads allocate at the same time, so the count is atomic. Relaxed order is enough, as no other
// data depends on it.
std::atomic<std::int64_t> live = 0;

// Each block remembers its size and where it really begins, in the two words before it.
struct Head {
    void* block;
    std::size_t size;
};

void* take(std::size_t size, std::size_t alignment) {
    const std::size_t room = sizeof(Head) + alignment;
    void* const block = std::malloc(size + room);
    if (!block) throw std::bad_alloc();
    const auto first = reinterpret_cast<std::uintptr_t>(block) + room;
    // Rounding down loses less than one alignment, so a Head still fits in front. With a 16-byte
    // Head, alignment 64 and a block at 1040, 1120 becomes 1088.
    void* const start = reinterpret_cast<void*>(first - first % alignment);
    const Head head{block, size};
    std::memcpy(static_cast<std::byte*>(start) - sizeof(Head), &head, sizeof(Head));
    live.fetch_add(static_cast<std::int64_t>(size), std::memory_order_relaxed);
    return start;
}

void giveBack(void* start) {
    if (!start) return;
    Head head;
    std::memcpy(&head, static_cast<std::byte*>(start) - sizeof(Head), sizeof(Head));
    // Takes the size from the Head, so every form of delete can come here.
    live.fetch_sub(static_cast<std::int64_t>(head.size), std::memory_order_relaxed);
    std::free(head.block);
}

}  // namespace

std::int64_t vh::bench::liveBytes() { return live.load(std::memory_order_relaxed); }

void* operator new(std::size_t size) { return take(size, alignof(std::max_align_t)); }
void* operator new(std::size_t size, std::align_val_t alignment) {
    return take(size, std::max(alignof(std::max_align_t), static_cast<std::size_t>(alignment)));
}
void operator delete(void* start) noexcept { giveBack(start); }
void operator delete(void* start, std::size_t) noexcept { giveBack(start); }
void operator delete(void* start, std::align_val_t) noexcept { giveBack(start); }
void operator delete(void* start, std::size_t, std::align_val_t) noexcept { giveBack(start); }
