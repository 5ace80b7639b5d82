#include "sim/membership/membership.h"

#include "sim/membership/kinds.h"
#include "sim/membership/leaving.h"
#include "sim/membership/stamps.h"

namespace vh::sim::nav {

// This asks for the mode and not for the navigator, so that orders given before the first tick do not go to
// the path service.
bool supports(const World& world, const Unit& unit) {
    return world.rules.pathfindingMode == PathfindingMode::Rirozo && kindOf(unit) != MissionKind::None;
}

std::optional<std::int32_t> wayLeft(const World& world, const Unit& unit) {
    const Member* const member = world.navigator ? world.navigator->core.members.find(unit.id) : nullptr;
    if (!member) return std::nullopt;
    const Navigator& nav = *world.navigator;
    const Field* const field = nav.routes.field(nav.core.groups[member->groupId].field);
    const std::uint32_t cost = field ? field->known(cellOf(unit)) : unreached;
    if (cost == unreached) return std::nullopt;
    return static_cast<std::int32_t>(cost / straightCost * cellSize);
}

void cancel(World& world, std::int32_t id) {
    if (!world.navigator) return;
    Navigator& nav = *world.navigator;
    const Member* const member = nav.core.members.find(id);
    const Unit* const unit = world.unit(id);
    if (member && unit && policy(member->missionKind).follows && member->orderKey == orderKeyOf(*unit))
        return;
    withdraw(nav, id);
    leave(world, id);
}

void forget(World& world, std::int32_t id) {
    Movement& movement = world.movement;
    movement.rirozoFormationSlots.erase(id);
    if (at(id) < movement.rirozoCourseHeadways.size()) {
        movement.rirozoCourseHeadways[at(id)] = {};
        movement.rirozoStillHeadways[at(id)] = {};
    }
    if (!world.navigator) return;
    Navigator& nav = *world.navigator;
    withdraw(nav, id);
    leave(world, id);
    unstamp(nav.soft, id);
    dropRecords(nav, id);
}

}  // namespace vh::sim::nav
