#pragma once

#include "base/bytes.h"

#include <utility>

namespace vh::net {

// Bytes that enter at the back and leave at the front, in one block. The used front is cut off only once it
// is the larger half, so the cost of moving stays in proportion to the traffic.
class ByteQueue {
  public:
    ByteQueue() = default;
    ByteQueue(ByteQueue&& other) noexcept { *this = std::move(other); }
    ByteQueue& operator=(ByteQueue&& other) noexcept {
        block = std::exchange(other.block, {});
        used = std::exchange(other.used, 0);
        return *this;
    }

    ByteView view() const { return ByteView(block).subspan(used); }
    std::size_t size() const { return block.size() - used; }
    bool empty() const { return size() == 0; }

    void push(ByteView bytes) { block.insert(block.end(), bytes.begin(), bytes.end()); }
    void pop(std::size_t count) {
        used += count;
        if (!empty() && (used < worthMoving || used < size())) return;
        block.erase(block.begin(), block.begin() + static_cast<std::ptrdiff_t>(used));
        used = 0;
    }

  private:
    static constexpr std::size_t worthMoving = 64 * 1024;

    Bytes block;
    std::size_t used = 0;
};

}  // namespace vh::net
