#pragma once

#include "sim/core/shared_array.h"
#include "sim/world/navigator/basics.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>

namespace vh::sim::nav {

// A bit for each cell of the rows, or of the columns, of a map. The length of a run of set bits is read from
// a few words, so it needs no cache, which every new wreck of a battle would empty.
class BitLines {
  public:
    static constexpr std::int32_t longestRun = 96;

    // Makes so many lines of this length, with every bit set.
    void fill(std::int32_t lineCount, std::int32_t lineLength) {
        lines = lineCount;
        length = lineLength;
        wordsOfLine = (length + 2 * margin) / 64 + 2;
        words.assign(at(lines * wordsOfLine), 0);
        if (lines == 0) return;
        for (std::int32_t position = 0; position < length; ++position) set(0, position, true);
        std::uint64_t* const first = words.edit();
        for (std::int32_t line = 1; line < lines; ++line)
            std::copy_n(first, wordsOfLine, first + line * wordsOfLine);
    }

    void set(std::int32_t line, std::int32_t position, bool value) {
        std::uint64_t& word = words.edit()[wordOf(line, position)];
        const std::uint64_t bit = std::uint64_t{1} << (position & 63);
        word = value ? word | bit : word & ~bit;
    }

    // Both count the set bits that follow each other right beside a place, up to `longestRun`. The place may
    // lie off the map, where no bit is set.
    std::int32_t runBefore(std::int32_t line, std::int32_t position) const {
        if (!touches(line, position)) return 0;
        const std::int32_t run = std::countl_one(bitsFrom(line, position - 64));
        return run < 64 ? run : std::min(64 + std::countl_one(bitsFrom(line, position - 128)), longestRun);
    }
    std::int32_t runAfter(std::int32_t line, std::int32_t position) const {
        if (!touches(line, position)) return 0;
        const std::int32_t run = std::countr_one(bitsFrom(line, position + 1));
        return run < 64 ? run : std::min(64 + std::countr_one(bitsFrom(line, position + 65)), longestRun);
    }

    bool operator==(const BitLines& other) const { return std::ranges::equal(words, other.words); }

  private:
    static constexpr std::int32_t margin = 128;  // Clear bits at both ends of a line, so that runs end there.

    bool touches(std::int32_t line, std::int32_t position) const {
        return line >= 0 && line < lines && position >= -1 && position <= length;
    }
    std::size_t wordOf(std::int32_t line, std::int32_t position) const {
        return at(line * wordsOfLine + ((position + margin) >> 6));
    }
    // Returns 64 bits, of which that of the position is the lowest.
    std::uint64_t bitsFrom(std::int32_t line, std::int32_t position) const {
        const std::size_t word = wordOf(line, position);
        return words[word] >> (position & 63) | words[word + 1] << 1 << (63 - (position & 63));
    }

    SharedArray<std::uint64_t> words;
    std::int32_t lines = 0, length = 0, wordsOfLine = 0;
};

}  // namespace vh::sim::nav
