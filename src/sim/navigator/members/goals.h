#pragma once

#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdint>
#include <vector>

// Turns the place that an order names into cells on which the unit can stand.
namespace vh::sim::nav {

struct Goal {
    CellIndex cell = noCell;
    bool cutOff = false;        // The cell is only the nearest that the unit can reach.
    CellIndex origin = noCell;  // Then this is the one that it cannot.
};

// Returns where a unit of this plane is when it stands on the cell.
inline Position middleOf(const Plane& plane, CellIndex index) {
    const Cell cell = plane.cellOf(index);
    return {centreOf(cell.x, plane.footprintX), centreOf(cell.z, plane.footprintZ)};
}

// When it goes, takes one registration and all searches made meanwhile off the tick's budget.
class RegistrationCharge {
  public:
    explicit RegistrationCharge(Navigator& n) : nav(n), workBefore(n.work.nearestWork) {}
    RegistrationCharge(const RegistrationCharge&) = delete;
    ~RegistrationCharge() {
        std::uint64_t& left = nav.core.registerBudget;
        left -= std::min(left, plainCost + nav.work.nearestWork - workBefore);
    }

  private:
    static constexpr std::uint64_t plainCost = 64;  // That allows 4,096 a tick.
    Navigator& nav;
    std::uint64_t workBefore;
};

// Finds goals for one unit as it stands now. Its searches are counted in `nearestWork`.
class GoalFinder {
  public:
    GoalFinder(World& world, const Unit& unit, MissionKind kind, const Plane& plane);

    // Returns the passable cell that stands in for the position.
    Goal snap(Position wanted) const;
    // Returns the cells that would content an order for an area, nearest first. An order for a point has
    // none.
    std::vector<CellIndex> areaCells() const;
    // Returns the first of these on which nobody else stands, else the first.
    CellIndex firstFree(const std::vector<CellIndex>& cells) const;

    Cell cellUnder(Position position) const;

  private:
    SnappedGoal& cached(Cell cell) const;
    bool isNearEnough(CellIndex goal, Position wanted) const;

    World& world;
    const Unit& unit;
    const MissionKind kind;
    const Plane& plane;
    std::uint64_t& work;
    std::int32_t label;  // Of the unit's component.
};

}  // namespace vh::sim::nav
