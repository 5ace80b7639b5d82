#pragma once

#include "sim/core/shared_array.h"
#include "sim/search/path_goal.h"
#include "sim/search/path_host.h"

#include <vector>

namespace vh::sim {

// Says whether a search can reach its goal. The values are event bits, raised in the mission that asked for
// the route.
enum class PathOutcome : std::int32_t { None = 0, Reachable = 0x1000, Unreachable = 0x2000 };

struct PathTask {
    PathGoal goal;
    std::int32_t width = 0, height = 0;  // of the grid
    Standing standing = Standing::GoRound;
    bool wholeWay = false;  // a way that ends short of the goal is of no use
};

// One search, in two parts. A probe walks straight to the goal and along the walls that it meets, and tells
// how near the body can get at all. Then the cheapest way to such a place is looked for, in slices over as
// many ticks as it takes.
class RetailSearchAttempt {
  public:
    struct Slice {
        bool finished = false;
        PathOutcome outcome = PathOutcome::None;
        std::int32_t work = 0;
    };

    // The first slice, with the probe. `weight` in 1/65536: how much more the way still to go counts than the
    // way gone; above 1 finds a way sooner and not always the best.
    Slice begin(PathHost& host, std::int32_t unit, const PathTask& wanted, std::int32_t weight);
    Slice advance(PathHost& host, std::int32_t unit, std::int32_t budget);
    void clear();

    PathRoute route;  // once finished

  private:
    enum State : std::uint32_t { Unseen, Open, Closed, Blocked };
    struct SearchCell {
        std::uint32_t node : 24 = 0;      // while open; a map has at most 2^22 cells
        std::uint32_t direction : 3 = 0;  // of the step that leads here
        std::uint32_t state : 2 = Unseen;
        std::uint32_t goal : 1 = 0;
        std::uint32_t walked : 1 = 0;  // by the probe, so it can be passed
        bool operator==(const SearchCell&) const = default;
    };
    struct Node {
        std::uint32_t cell = 0;
        std::int32_t cost = 0;      // of the way here
        std::int32_t priority = 0;  // with the weighted rest
        std::uint32_t place = 0;    // in the heap
        std::int16_t cellCost = 0;
        std::int16_t straight = 0;  // steps since the last turn
    };

    bool inside(PathCell cell) const {
        return cell.x >= 0 && cell.z >= 0 && cell.x < task.width && cell.z < task.height;
    }
    std::uint32_t indexOf(PathCell cell) const {
        return static_cast<std::uint32_t>(cell.z * task.width + cell.x);
    }
    PathCell cellAt(std::uint32_t index) const {
        const auto at = static_cast<std::int32_t>(index);
        return {at % task.width, at / task.width};
    }
    SearchCell& touch(std::uint32_t index);

    PathCell markGoal();
    std::int32_t probe(PathHost& host, std::int32_t unit, PathCell target, std::int32_t& work);
    void expand(PathHost& host, std::int32_t unit);
    void rebuildRoute(std::uint32_t end);

    void rise(std::uint32_t place);
    void sink(std::uint32_t place);
    void put(std::uint32_t place, std::uint32_t node);
    void push(const Node& node);
    void remove(std::uint32_t place);

    PathTask task;
    PathCell start;
    std::int32_t restWeight = 0;
    std::int32_t reach = 0;  // how near the goal the probe got
    PackedWhenKept<SearchCell> cells;
    std::vector<std::uint32_t> touched;
    std::vector<Node> nodes;
    std::vector<std::uint32_t> freeNodes;
    std::vector<std::uint32_t> heap;
    bool first = false;
    // The node being expanded stays on top until a neighbour takes its place, which saves a removal.
    bool topIsCurrent = false;
};

}  // namespace vh::sim
