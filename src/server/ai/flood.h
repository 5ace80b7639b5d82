#pragma once

#include "server/ai/turn.h"

#include <optional>

// Whether units can get from a place into open country. Sites that have been ordered count as built over.
namespace vh::ai {

struct FloodQuery {
    const UnitType& walker;
    Point at;
    const UnitType* factory =
        nullptr;  // Its yard at the point is the start; without one the walker's own place is.
    std::optional<SiteBox> planned = {};  // One more building in the way.
    std::optional<std::int32_t> limit =
        {};                          // So many cells must be reached; by default enough for a small army.
    std::int32_t roomDistance = 0;   // Above 0, asks for a free point so many cells from the start.
    std::optional<Point> hint = {};  // Where in the yard the walker stands.
};

struct FloodResult {
    bool found = false;  // Also true when there is nothing to judge, as for a factory without an open yard.
    std::optional<sim::Cell> exit = {};  // The first cell that is well away from the start.
    std::optional<Point> room = {};
    WayOut way = {};  // from the start to the exit
};

FloodResult flood(Turn& turn, const FloodQuery& query);
// True when the flood is found, and its exit leads on into wide ground instead of a pocket.
// `way` then gets a way that stays one whatever is built beside it, if there is ground to spare.
bool leadsOut(Turn& turn, const FloodQuery& query, WayOut* way = nullptr);

// True when the open ground about the cell reaches far or is wide, and so is no pocket.
bool roomBeyond(Turn& turn, const FloodQuery& query, sim::Cell from);

enum class Reach : std::uint8_t { ReachesBase, CutOff, ShutIn };
Reach builderReach(Turn& turn, const Unit& builder);

}  // namespace vh::ai
