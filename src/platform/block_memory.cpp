#include "platform/block_memory.h"

#include "platform/alloc_count.h"
#include "platform/plane_memory.h"

#include <memory_resource>
#include <mutex>

namespace vh::platform {
namespace {

class Planes : public std::pmr::memory_resource {
    void* do_allocate(std::size_t bytes, std::size_t) override { return allocatePlane(bytes); }
    void do_deallocate(void* block, std::size_t bytes, std::size_t) override { freePlane(block, bytes); }
    bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }
};

struct Pool {
    std::mutex mutex;
    Planes planes;
    std::pmr::unsynchronized_pool_resource blocks{
        {.max_blocks_per_chunk = 4096, .largest_required_pool_block = std::size_t{16} << 10}, &planes};
    std::size_t blocksInUse = 0;
};

// Lives on after main: blocks may be freed by whatever is destroyed last.
Pool& pool() {
    static Pool& only = *new Pool;
    return only;
}

}  // namespace

void* allocateBlock(std::size_t bytes) {
    AllocCount::take(bytes);
    const AllocCount::Scope refill(nullptr);  // What the pool takes for later blocks is not this one's cost.
    const std::lock_guard lock(pool().mutex);
    void* const block = pool().blocks.allocate(bytes);
    ++pool().blocksInUse;
    return block;
}

void freeBlock(void* block, std::size_t bytes) noexcept {
    AllocCount::giveBack(bytes);
    const AllocCount::Scope release(nullptr);  // Nor does it get back what the pool gives back.
    const std::lock_guard lock(pool().mutex);
    pool().blocks.deallocate(block, bytes);
    // Emptied chunks stay with the pool, which would hold the largest battle so far until the program ends.
    if (--pool().blocksInUse == 0) pool().blocks.release();
}

}  // namespace vh::platform
