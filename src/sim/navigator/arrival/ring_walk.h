#pragma once

#include "sim/navigator/arrival/claimant.h"
#include "sim/navigator/rings/shots.h"

#include <cstdint>
#include <span>
#include <vector>

namespace vh::sim::nav {

// A breadth-first walk of one member's footprint over the ground round its group's ring, past all bodies that
// will not move on. Several walks of one object share what they learn about the cells.
class RingWalk {
  public:
    // A unit stops where it can first fire, so a way that leads through such a place is of little use.
    enum class Firing : std::uint8_t { EndsTheWay, IsPassed };

    // A cell that the walk is to reach within so many steps. It ends as soon as that is decided.
    struct Goal {
        CellIndex cell = noCell;
        std::int32_t limit = 0;
    };

    // The ground reaches at least `reach` map units from the target.
    RingWalk(const Claimant& claimant, std::int64_t reach);

    // Walks from the cell, never overlapping a footprint at `avoid`. Returns false when the cell is too far
    // from the ring.
    bool run(Cell start, Firing firing, CellIndex avoid = noCell, std::span<const Goal> goals = {});

    // Returns the number of steps to the cell in the last walk, or -1 when that did not get there.
    std::int32_t stepsTo(CellIndex cell) const;
    // Returns the cells of the way to a reached cell, without the start.
    std::vector<CellIndex> wayTo(CellIndex cell) const;

  private:
    enum class Ground : std::uint8_t { NotYet, Blocked, Free, Firing };

    Ground groundAt(Cell cell);
    bool mayStep(Cell from, Cell to, Firing firing);

    Claimant walker;
    std::int32_t label;
    RingShots shots;
    Box box;
    std::vector<Ground> ground;
    std::vector<std::int32_t> steps;
    std::vector<Cell> previous, queue;
};

}  // namespace vh::sim::nav
