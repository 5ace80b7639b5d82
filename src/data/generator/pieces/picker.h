#pragma once

#include "data/generator/pieces/piece_cost.h"

#include <optional>

namespace vh::mapgen {

// What a block asks for.
struct Wish {
    const Choices* list = nullptr;  // Not empty. It must live as long as the picker.
    Role role = Role::Plain;
    bool fromPool = false;  // Whether any piece of the pool may come too, if it continues a neighbour.
};

// Chooses the piece for each block, and stamps it. It draws no random numbers.
class Picker {
  public:
    Picker(Quilt& laid, const FeatureLists& features);

    void fill(Block block, const Wish& wish);

    // The first blocks were filled when they had few neighbours. This weighs each again, now that it has all.
    void pickAgain();

    // Returns the cost of the block's piece. Returns nothing for a block whose piece is no matter of seams:
    // an island, a hill, or plain water.
    std::optional<int> exchangeableCost(Block block) const;
    // Fills the block with a piece that it has not been rid of before.
    void exchange(Block block);

  private:
    Choices candidatesFor(Block block, const Wish& wish) const;
    void addContinuations(Block block, const Wish& wish, Choices& candidates) const;
    std::size_t pickPiece(Block block, std::optional<std::size_t> prefer = std::nullopt) const;
    bool isOpenToChange(Block block) const;

    Quilt& quilt;
    const Draft& draft;
    const Survey survey;
    const PieceCost cost{quilt, survey};
    Choices reefPieces;  // The most striking pieces of open water.
    Grid<Block, Wish> wishes;
    Grid<Block, Choices> tabu;
};

}  // namespace vh::mapgen
