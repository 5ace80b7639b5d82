#pragma once

#include "sim/core/cells.h"

#include <functional>
#include <vector>

namespace vh::client {

// Plans where a builder stands for each building of a line, so that it keeps to one side of the line and
// never walls itself in. A cell is always the first cell of the builder's footprint.
class LineWalk {
  public:
    struct Builder {
        sim::Cell cell;
        int width = 1, depth = 1;
        std::function<bool(sim::Cell)> isOpen;  // Whether the builder can drive on this one cell of the map.
    };

    // `line` holds every building of the line. `reserved` holds those that have been ordered, and may grow
    // between two calls of `approach`. Both must outlive the walk.
    LineWalk(Builder builder, const std::vector<sim::CellRect>& line,
             const std::vector<sim::CellRect>& reserved);

    // The cells to drive through before building on `site`. None when the builder gets there by itself, and
    // none when no way is found.
    std::vector<sim::Cell> approach(const sim::CellRect& site);

    sim::Cell plannedCell() const { return builder.cell; }

  private:
    using Way = std::vector<sim::Cell>;

    bool touches(sim::Cell cell, const std::vector<sim::CellRect>& footprints) const;
    bool canStand(sim::Cell cell) const;
    bool canWalk(sim::Cell from, sim::Cell to) const;
    int sideOf(sim::Cell cell) const;
    bool isGoodPlace(sim::Cell cell, int wantedSide) const;
    std::vector<sim::Cell> ringAround(const sim::CellRect& site) const;
    Way simpleWay(const sim::CellRect& site, int wantedSide) const;
    Way searchedWay(const sim::CellRect& site);
    Way straightened(const Way& cells) const;

    Builder builder;
    const std::vector<sim::CellRect>& line;
    const std::vector<sim::CellRect>& reserved;
    int side = 1;
};

}  // namespace vh::client
