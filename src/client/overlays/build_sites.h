#pragma once

#include "client/view/control.h"
#include "client/view/moment.h"

#include <vector>

// The places where buildings are about to stand: under the pointer, and in the queues of builders.
namespace vh::client {

class Placement;

struct Ghost {
    WorldPoint at;  // The middle of its footprint.
    bool fits = true;
};

// Whether the extractors' drag has become a box.
bool draggingMetalBox(const Moment& m, const Control& control, const Pointer& pointer);
// Fills `ghosts` with the places on which a click, or the release of the drag, would put the armed building.
// `appends` says that the click would leave the builder its other orders.
void findGhosts(const Moment& m, const Control& control, const Pointer& pointer, bool appends,
                Placement& placement, std::vector<Ghost>& ghosts);

inline WorldPoint toWorld(std::int32_t fixedX, std::int32_t fixedZ) {
    return {sim::Fixed::fromRaw(fixedX).toFloat(), sim::Fixed::fromRaw(fixedZ).toFloat()};
}

WorldPoint queuedBuildSpot(const RenderOrder& order);
// Whether the builder's first order already shows as a nanoframe.
bool firstOrderIsBegun(const Frame& frame, const UnitR& builder);

// Calls `visit(type, point)` for each building that the player's units have queued and not begun.
void forEachQueuedBuild(const Frame& frame, int player, const auto& visit) {
    for (const std::int32_t entry : frame.buildEntries) {
        const UnitR& builder = *frame.liveUnits[entry];
        if (!builder.alive() || builder.owner != player) continue;
        for (std::size_t i = firstOrderIsBegun(frame, builder) ? 1 : 0; i < builder.orders.size(); ++i)
            if (const RenderOrder& order = builder.orders[i]; order.buildType)
                visit(*order.buildType, queuedBuildSpot(order));
    }
}

}  // namespace vh::client
