#include "sim/navigator/members/accepts.h"

#include "sim/orders/current_order.h"
#include "sim/orders/paths.h"
#include "sim/planes/footprint.h"

namespace vh::sim::nav {

bool accepts(const World& world, const Unit& unit, const Order& order, MissionKind kind) {
    if (groundMissionAccepts(unit, order)) return true;
    // The cargo itself keeps a transport off the point that it was sent to.
    const Unit* const other = kind == MissionKind::Load ? world.unit(order.targetId) : nullptr;
    return other && boxOf(footprintOf(unit)).grown(1).meets(boxOf(footprintOf(*other)));
}

bool hasArrived(const Order& order) {
    return (pathMission(const_cast<Order&>(order)).pending & legOver) != 0;
}

}  // namespace vh::sim::nav
