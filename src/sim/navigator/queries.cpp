#include "sim/navigator/navigator.h"
#include "sim/navigator/steering/course.h"
#include "sim/types/unit_type.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::nav {
namespace {

const Member* memberOf(const World& world, std::int32_t id) {
    return world.navigator ? world.navigator->core.members.find(id) : nullptr;
}
const Anchor* anchorOf(const World& world, std::int32_t id) {
    return world.navigator ? world.navigator->core.anchors.find(id) : nullptr;
}
bool isPending(const World& world, std::int32_t id) {
    return world.navigator && world.navigator->core.isPending(id);
}

std::optional<Position> standingOn(const World& world, std::int32_t id, CellIndex index) {
    const Unit* const unit = world.unit(id);
    if (!unit || index < 0) return std::nullopt;
    const Cell cell = cellOf(index, world.terrain.mapWidth);
    return Position{centreOf(cell.x, unit->type->footprintX), centreOf(cell.z, unit->type->footprintZ)};
}

}  // namespace

bool isUnderWay(const World& world, std::int32_t id) {
    const Member* const member = memberOf(world, id);
    return isPending(world, id) || (member && member->state != MemberState::Fresh);
}

bool advancing(const World& world, std::int32_t id, Tick ticks) {
    const Member* const member = memberOf(world, id);
    return isPending(world, id) ||
           (member && (member->state == MemberState::Moving || member->state == MemberState::Waiting) &&
            world.clock.tick - member->progressTick <= ticks);
}

Tick stillTicks(const World& world, std::int32_t id) {
    const Member* const member = memberOf(world, id);
    if (!member) return 0;
    return std::max(heldFor(*member, world.clock.tick),
                    member->stillSince == never ? 0 : member->windowTick - member->stillSince);
}

std::optional<Position> goalPoint(const World& world, std::int32_t id) {
    const Member* const member = memberOf(world, id);
    return member ? standingOn(world, id, member->goalCell) : std::nullopt;
}

std::optional<Position> destinationOf(const World& world, std::int32_t id) {
    const Member* const member = memberOf(world, id);
    if (!member || !policy(member->missionKind).shares || member->state == MemberState::Held)
        return std::nullopt;
    return standingOn(world, id, member->goalCell);
}

std::optional<Position> anchorGoal(const World& world, std::int32_t id) {
    const Anchor* const anchor = anchorOf(world, id);
    return anchor ? standingOn(world, id, anchor->homeCell) : std::nullopt;
}

std::optional<Cell> arrivalPoint(const World& world, std::int32_t id) {
    const Anchor* const anchor = anchorOf(world, id);
    if (!anchor) return std::nullopt;
    return cellAt(anchor->commandKey.x, anchor->commandKey.z);
}

Bam course(const World& world, const Unit& unit) {
    const Member* const member = memberOf(world, unit.id);
    return member ? courseOf(unit, *member) : static_cast<Bam>(unit.heading);
}

std::int32_t courseTurnCorrection(const World& world, std::int32_t id) {
    const Member* const member = memberOf(world, id);
    return member && member->turnTick == world.clock.tick ? member->turnTotal : 0;
}

Tick swapTick(const World& world, std::int32_t id) {
    if (!world.navigator) return never;
    const auto& swaps = world.navigator->steering.swapTicks;
    const auto found = swaps.find(id);
    return found == swaps.end() ? never : found->second;
}

SlotShape slotShape(const World& world, std::int32_t id) {
    const Member* const member = memberOf(world, id);
    return member ? world.navigator->core.points[member->point].shape : SlotShape{};
}

SlotShape lastSlotShape(const World& world) {
    return world.navigator ? world.navigator->arrival.lastShape : SlotShape{};
}

void noteFlyerEvent(World& world, FlyerEvent event) {
    if (world.navigator) ++world.navigator->stats.flyerEvents[static_cast<std::size_t>(event)];
}

}  // namespace vh::sim::nav
