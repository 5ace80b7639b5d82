#pragma once

#include "sim/core/require.h"

#include <bit>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace vh::sim {

// A set of small ids, a bit for each. Walks go by ascending id and survive any insertion and removal, also
// that of the id they stand on.
class IdSet {
  public:
    static constexpr std::int32_t noId = -1;

    bool empty() const { return count == 0; }
    std::size_t size() const { return count; }
    // Any id may be asked for, a negative one too.
    bool contains(std::int32_t id) const {
        const auto index = static_cast<std::uint32_t>(id);
        return index / 64 < words.size() && (words[index / 64] & bitOf(index)) != 0;
    }

    void clear() {
        words.clear();
        filled.clear();
        count = 0;
    }

    // Both return false when they change nothing.
    bool insert(std::int32_t id) {
        require(id >= 0, "a set of ids takes no negative one");
        if (contains(id)) return false;
        const auto index = static_cast<std::size_t>(id);
        if (index / 64 >= words.size()) {
            filled.resize(index / 64 / 64 + 1);
            words.resize(filled.size() * 64);
        }
        words[index / 64] |= bitOf(index);
        filled[index / 64 / 64] |= bitOf(index / 64);
        ++count;
        return true;
    }
    bool erase(std::int32_t id) {
        if (!contains(id)) return false;
        const auto index = static_cast<std::size_t>(id);
        if ((words[index / 64] &= ~bitOf(index)) == 0) filled[index / 64 / 64] &= ~bitOf(index / 64);
        --count;
        return true;
    }

    // Returns the lowest id that is not below `from`, or noId.
    std::int32_t firstFrom(std::int32_t from) const {
        const auto index = static_cast<std::size_t>(from < 0 ? 0 : from);
        if (empty() || index / 64 >= words.size()) return noId;
        if (const std::uint64_t bits = words[index / 64] & bitsFrom(index)) return idOf(index / 64, bits);
        std::uint64_t wanted = bitsFrom(index / 64) << 1;
        for (std::size_t block = index / 64 / 64; block < filled.size();
             ++block, wanted = ~std::uint64_t{0}) {
            if (const std::uint64_t bits = filled[block] & wanted) {
                const auto word = static_cast<std::size_t>(idOf(block, bits));
                return idOf(word, words[word]);
            }
        }
        return noId;
    }

    struct Walk {
        const IdSet* set;
        std::int32_t id;

        std::int32_t operator*() const { return id; }
        void operator++() { id = set->firstFrom(id + 1); }
        bool operator==(const Walk& other) const { return id == other.id; }
    };
    Walk begin() const { return {this, firstFrom(0)}; }
    Walk end() const { return {this, noId}; }

  private:
    static std::uint64_t bitOf(std::size_t index) { return std::uint64_t{1} << index % 64; }
    static std::uint64_t bitsFrom(std::size_t index) { return ~std::uint64_t{0} << index % 64; }
    static std::int32_t idOf(std::size_t word, std::uint64_t bits) {
        return static_cast<std::int32_t>(word * 64) + std::countr_zero(bits);
    }

    std::vector<std::uint64_t> words;
    // A bit for each word that is not 0. Ids are not used again, so late in a match most words are.
    std::vector<std::uint64_t> filled;
    std::size_t count = 0;
};

}  // namespace vh::sim
