#pragma once

#include "sim/core/shared_array.h"

#include <array>
#include <bit>
#include <cstddef>
#include <utility>

namespace vh::sim::nav {

// A list that only grows, and whose records never move. Each block is twice as long as the one before, so
// that thousands of records lie side by side in a few large pages. A deque would give each its own
// allocation.
template <class T>
class StableList {
  public:
    StableList() = default;
    StableList(const StableList& other) {
        for (std::size_t i = 0; i < other.count; ++i) append(other[i]);
    }
    StableList(StableList&& other) noexcept
        : blocks(std::move(other.blocks)), count(std::exchange(other.count, 0)) {}
    StableList& operator=(StableList other) noexcept {
        blocks.swap(other.blocks);
        std::swap(count, other.count);
        return *this;
    }

    std::size_t size() const { return count; }
    T& operator[](std::size_t index) { return blocks[blockOf(index)][index - firstOf(blockOf(index))]; }
    const T& operator[](std::size_t index) const {
        return blocks[blockOf(index)][index - firstOf(blockOf(index))];
    }

    template <class... Args>
    T& append(Args&&... args) {
        const std::size_t block = blockOf(count);
        blocks[block].reserve(firstLength << block);
        T& added = blocks[block].emplace_back(std::forward<Args>(args)...);
        ++count;
        return added;
    }

  private:
    static constexpr std::size_t firstLength = 16;

    static std::size_t blockOf(std::size_t index) {
        return static_cast<std::size_t>(std::bit_width(index / firstLength + 1)) - 1;
    }
    static std::size_t firstOf(std::size_t block) { return (firstLength << block) - firstLength; }

    std::array<PlaneVector<T>, 28> blocks;  // Enough for any 32-bit index.
    std::size_t count = 0;
};

}  // namespace vh::sim::nav
