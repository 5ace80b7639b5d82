#pragma once

#include "data/generator/features/feature_lists.h"
#include "data/generator/features/verdict.h"

namespace vh::mapgen {

struct Quilt;

// Puts features on finished terrain. Its steps are called in this order, and each keeps clear of what the
// ones before it have placed. A spot that does not fit is dropped, so every step ends after a fixed number of
// tries.
class Dressing {
  public:
    Dressing(Draft& map, const FeatureLists& features);

    // Every start gets the same number of deposits; more are scattered over the whole map.
    void placeMetal();
    void placeVents();
    // Brings along what stood on the pieces in their donors. Those trees and rocks count towards the sliders.
    void carryOver(const Quilt& quilt);
    void placeTrees();
    void placeRocks();

    const Obstacles& obstacles() const { return blocked; }

  private:
    enum class Use : std::uint8_t { Free, Taken, Reserved };  // Around a start, only its own ore may lie.
    enum class Floor : std::uint8_t { Land, Seabed };

    struct Field {
        Cell middle;
        int deposits;
        Floor floor;
        bool ofStart;
    };

    bool isInside(const Area<Cell>& footprint) const;
    bool isFree(const Area<Cell>& footprint) const;
    bool isDry(const Area<Cell>& footprint) const;
    bool isUntaken(const Area<Cell>& cells) const;
    void placeFeat(const Feat& feat, Cell origin, Obstacle obstacle = Obstacle::Placed);
    // Returns where a scattered thing may begin: not within `before` cells of the top and left, nor within
    // `after` cells of the bottom and right.
    Area<Cell> inset(int before, int after) const;
    int share(int amount, int cellsEach) const;

    Cell oreFieldOf(Cell start);
    void scatterFeats(const Field& field);
    bool tryDeposit(const Feat& ore, Cell origin, const Field& field);
    bool tryVent(const Feat& vent, Cell origin);
    bool liesAsInDonor(const Quilt& quilt, const Area<Cell>& footprint) const;
    void tryCarry(const Quilt& quilt, const Carry& carry, Cell origin);
    std::pair<const Feat*, Cell> drawFeat(const std::vector<Feat>& list, const Area<Cell>& origins);

    Draft& draft;
    const FeatureLists& lists;
    Grid<Cell, Use> occupancy;
    Obstacles blocked;
    Marks<Cell> nearDeposit;
    std::vector<Cell> vents;
    int carriedTrees = 0, carriedRocks = 0;
};

}  // namespace vh::mapgen
