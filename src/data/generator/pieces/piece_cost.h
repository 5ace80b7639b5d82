#pragma once

#include "data/generator/pieces/piece_facts.h"

namespace vh::mapgen {

// What a block is meant to be, besides land or water.
enum class Role : std::uint8_t { Plain, Hill, Reef };

// Says how badly a piece would fit a block as the map stands now. The lowest cost wins; it may be negative.
class PieceCost {
  public:
    PieceCost(const Quilt& laid, const Survey& measured);

    // Weighs repetition, the block's role, the course of the shore and the four seams.
    int placementCost(std::size_t patch, Block block, Role role) const;
    // The cost of old recipes, which looks at the four seams alone.
    int edgeScore(std::size_t patch, Block block) const;

    // The map is divided into regions, and each prefers one donor, so that neighbours tend to look alike.
    int donorOf(Block block) const { return blockDonor[block]; }

  private:
    int repetitionCost(std::size_t patch, Block block) const;
    int roleBonus(std::size_t patch, Role role) const;
    int kindCost(std::size_t patch, Block block) const;
    int shoreCost(std::size_t patch, Block block) const;
    int seamCost(std::size_t patch, Side side, std::size_t neighbour) const;
    int openSideCost(std::size_t patch, Side side, Block neighbour) const;

    const Quilt& quilt;
    const Draft& draft;
    const Survey& survey;
    Grid<Block, int> blockDonor;
};

}  // namespace vh::mapgen
