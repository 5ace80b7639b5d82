#pragma once

#include "sim/core/require.h"
#include "sim/world/navigator/basics.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace vh::sim::nav {

// The open cells of a search whose keys never fall below the last one taken. Of equal keys the newest comes
// out first, which lets a guided search run straight down a plateau.
//
// A step raises a key by little, so nearly all cells lie in a ring of lists, one for each key. The toll of a
// crowded opening can be thousands of times a step; such cells wait in a heap until the ring reaches them.
class BucketQueue {
  public:
    bool empty() const { return size() == 0; }
    std::size_t size() const { return inRing + distant.size(); }

    void push(std::uint32_t key, Cell cell) {
        require(key >= base, "a search turns back to a lower key");
        if (key - base < ringSize) return link(key, cell);
        distant.push_back({key, ++distantCount, cell});
        std::ranges::push_heap(distant, later);
    }

    std::uint32_t lowestKey() const {
        require(!empty(), "a search without open cells is asked for its next one");
        if (inRing == 0) return distant.front().key;
        const std::uint32_t from = base % ringSize, word = from / 64, bit = from % 64;
        if (const std::uint64_t rest = filled[word] >> bit) return base + lowestBit(rest);
        if (const std::uint64_t other = filled[word ^ 1]) return base + 64 - bit + lowestBit(other);
        return base + ringSize - bit + lowestBit(filled[word]);
    }

    // Promises that no key is, or will be, below this one.
    void raiseTo(std::uint32_t key) {
        base = key;
        while (!distant.empty() && distant.front().key - base < ringSize) {
            std::ranges::pop_heap(distant, later);
            link(distant.back().key, distant.back().cell);
            distant.pop_back();
        }
    }

    // Takes out a cell whose key is the one last given to `raiseTo`.
    Cell pop() {
        const std::uint32_t bucket = base % ringSize, taken = heads[bucket];
        require(taken != none, "a search takes a cell of a key that no open cell has");
        Link& entry = links[taken - 1];
        heads[bucket] = entry.next;
        if (entry.next == none) filled[bucket / 64] &= ~(std::uint64_t{1} << bucket % 64);
        entry.next = unused;
        unused = taken;
        --inRing;
        return entry.cell;
    }

  private:
    static constexpr std::uint32_t ringSize = 128;
    static constexpr std::uint32_t none = 0;  // Links are numbered from 1.

    struct Link {
        Cell cell;
        std::uint32_t next = none;
    };
    struct Distant {
        std::uint32_t key = 0, arrival = 0;
        Cell cell;
    };

    static bool later(const Distant& a, const Distant& b) {
        return a.key != b.key ? a.key > b.key : a.arrival > b.arrival;
    }
    static std::uint32_t lowestBit(std::uint64_t bits) {
        return static_cast<std::uint32_t>(std::countr_zero(bits));
    }

    void link(std::uint32_t key, Cell cell) {
        if (unused == none) {
            links.emplace_back();
            unused = static_cast<std::uint32_t>(links.size());
        }
        const std::uint32_t bucket = key % ringSize, fresh = unused;
        unused = links[fresh - 1].next;
        links[fresh - 1] = {cell, heads[bucket]};
        heads[bucket] = fresh;
        filled[bucket / 64] |= std::uint64_t{1} << bucket % 64;
        ++inRing;
    }

    std::uint32_t base = 0;
    std::uint32_t unused = none;
    std::size_t inRing = 0;
    std::array<std::uint64_t, ringSize / 64> filled{};
    std::array<std::uint32_t, ringSize> heads{};
    std::vector<Link> links;
    std::vector<Distant> distant;
    std::uint32_t distantCount = 0;
};

}  // namespace vh::sim::nav
