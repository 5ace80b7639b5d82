#pragma once

#include "data/generator/grid.h"

#include <cstdint>
#include <random>
#include <vector>

// All chance in a map comes from here. The standard fixes the numbers of the Mersenne twister, but not what
// its distributions and its shuffle make of them, so neither is used. For the same reason no expression holds
// two draws: compilers evaluate them in different orders.
namespace vh::mapgen {

// Each use of chance mixes its own number into the recipe's seed.
enum class Stream : std::uint64_t {
    Main = 0x7A9E1D5C,
    Hills = 0x48494C4C53,
    Metal = 0x4D4554414C,
    Vents = 0x56454E5453,
    Trees = 0x5452454553,
    Rocks = 0x524F434B53,
    Reefs = 0x52454546,
    DonorOrder = 0xD0D04EE5,
    DonorRegions = 0xD157C7,
    IslandSites = 0x151E75,
    IslandPieces = 0x15EC7105,
    BlockChoice = 0x5EC7105,
    HillBonus = 0x48111E55,
    LandShare = 0xC0A57,
    ShoreCrossing = 0x540E7A46,
    Thinning = 0xCA7713E5,
};

class Dice {
  public:
    Dice(std::uint64_t seed, Stream stream) : engine(seed ^ static_cast<std::uint64_t>(stream)) {}

    std::size_t index(std::size_t count) { return engine() % count; }
    int below(int count) { return static_cast<int>(index(static_cast<std::size_t>(count))); }
    int sixteenBits() { return static_cast<int>(engine() >> 48); }
    double unit() { return static_cast<double>(engine() >> 11) * 0x1p-53; }

    template <class T>
    const T& oneOf(const std::vector<T>& list) {
        return list[index(list.size())];
    }
    template <class T>
    void shuffle(std::vector<T>& list) {
        for (std::size_t left = list.size(); left > 1; --left) std::swap(list[left - 1], list[index(left)]);
    }
    // The column is drawn first.
    template <class At>
    At placeIn(const Area<At>& area) {
        const int x = below(area.width);
        return area.origin + Step{x, below(area.height)};
    }
    template <class At>
    At placeRowFirst(const Area<At>& area) {
        const int y = below(area.height);
        return area.origin + Step{below(area.width), y};
    }

  private:
    std::mt19937_64 engine;
};

// Chance that depends on a key alone, and not on how much has been drawn before.
std::uint64_t mix(std::uint64_t seed, Stream stream, std::uint64_t key);

constexpr std::uint64_t keyOf(int high, int low) {
    return static_cast<std::uint64_t>(high) << 32 | static_cast<std::uint64_t>(low);
}

// Returns the sine of an angle of which 65536 make a turn, in units of 1 / 16384.
int isin(int angle);
constexpr int quarterTurn = 0x4000, sineUnit = 16384;
Step stepAt(int angle, int length);

// Gives each place of the area a value from `draw`, and blurs them twice, so that neighbours are alike.
template <class Draw>
auto smoothNoise(const Area<Block>& area, Draw draw) {
    using Value = decltype(draw());
    Grid<Block, Value> noise(area);
    for (Value& value : noise.values) value = draw();
    for (int pass = 0; pass < 2; ++pass) {
        const Grid<Block, Value> before = noise;
        for (const Block at : area) {
            const Area<Block> neighbours = Area<Block>::around(at, 1).within(area);
            Value sum = 0;
            for (const Block neighbour : neighbours) sum += before[neighbour];
            noise[at] = sum / neighbours.count();
        }
    }
    return noise;
}

// Marks so many blocks of the area, in clumps.
Marks<Block> clumps(const Area<Block>& area, int count, Dice dice);

}  // namespace vh::mapgen
