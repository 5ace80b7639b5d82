#pragma once

#include <cstddef>
#include <memory>

// Blocks of some kilobytes that a match holds by the thousand, and again in each of its copies. They lie
// together in large pages: a heap that grows by small ones spends most of a copy on page faults.
namespace vh::platform {

void* allocateBlock(std::size_t bytes);  // throws std::bad_alloc
void freeBlock(void* block, std::size_t bytes) noexcept;

struct FreeBlock {
    std::size_t bytes = 0;
    void operator()(std::byte* block) const noexcept { freeBlock(block, bytes); }
};
using Block = std::unique_ptr<std::byte[], FreeBlock>;

inline Block makeBlock(std::size_t bytes) {
    return {static_cast<std::byte*>(allocateBlock(bytes)), FreeBlock{bytes}};
}

}  // namespace vh::platform
