#include "sim/membership/warming.h"

#include "sim/core/prefetch.h"
#include "sim/membership/kinds.h"

#include <algorithm>
#include <cstddef>

namespace vh::sim::nav {
namespace {

// Each record begins with what is read most.
constexpr std::size_t unitHead = 2 * cacheLine, memberHead = 3 * cacheLine, groupHead = 3 * cacheLine;
constexpr std::size_t pointHead = 2 * cacheLine, fieldHead = sizeof(RouteGrid) + sizeof(FieldId);
constexpr std::size_t memberStep = offsetof(Member, cornerMemo);

// Returns the tile of the field under the cell, or null.
const RouteGrid::Tile* tileUnder(const Field* field, Cell cell) {
    return field && field->window.contains(cell) ? &field->tiles[field->tileOf(cell)] : nullptr;
}

// The bodies up to two cells round the unit, the traffic there, and the ground on its own cell and on its
// goal.
void warmSurroundings(const World& world, const Member& member, const Group& group, Cell cell) {
    const Navigator& nav = *world.navigator;
    const Plane& plane = nav.ground.planes[at(group.plane)];
    if (!plane.ready() || !plane.contains(cell) || member.goalCell == noCell) return;
    for (std::int32_t z = std::max(cell.z - 2, 0); z < std::min(cell.z + plane.footprintZ + 2, plane.height);
         ++z)
        prefetch(&world.movement.groundCells[at(plane.indexOf({cell.x, z}))]);
    if (const PassMarks& marks = nav.steering.passMarks; !marks.masks.empty()) {
        const Cell block{cell.x >> PassMarks::blockShift, cell.z >> PassMarks::blockShift};
        prefetch<2 * cacheLine>(&marks.masks[at(indexOf(block, marks.columns) * PassMarks::layers)]);
    }
    for (const CellIndex index : {plane.indexOf(cell), member.goalCell}) {
        prefetch(&plane.fits[at(index)]);
        if (group.field == noField && !member.lineOpen) prefetch(&plane.labels[at(index)]);
    }
}

}  // namespace

void warmMembersAfter(const World& world, std::int32_t id) {
    if (const Member* const member = world.navigator->core.members.find(id + 8)) {
        prefetch<memberHead>(member);
        if (const Unit* const unit = world.unit(id + 8)) prefetch<unitHead>(unit);
    }
    if (!world.navigator->core.members.contains(id + 4)) return;
    if (const Unit* const unit = world.unit(id + 4); unit && !unit->orders.empty())
        prefetch<sizeof(Order)>(unit->orders.data());
}

void warmStepsAfter(const World& world, std::size_t place) {
    const Navigator& nav = *world.navigator;
    const auto& units = world.roster.units;
    if (nav.core.members.empty() || place + 5 >= units.size()) return;
    const auto memberAt = [&](std::size_t ahead) { return nav.core.members.find(units[place + ahead].id); };

    prefetch<unitHead>(&units[place + 5]);
    if (const Member* const member = memberAt(4)) prefetch(member);
    if (const Member* const member = memberAt(3)) prefetch<groupHead>(&nav.core.groups[member->groupId]);
    if (const Member* const member = memberAt(2)) {
        prefetch<memberStep>(member);
        if (const Field* const field = nav.routes.field(nav.core.groups[member->groupId].field))
            prefetch<fieldHead>(field);
    }
    if (const Member* const member = memberAt(1)) {
        prefetch<pointHead>(&nav.core.points[member->point]);
        const Field* const field = nav.routes.field(nav.core.groups[member->groupId].field);
        if (const RouteGrid::Tile* const tile = tileUnder(field, cellOf(units[place + 1]))) prefetch(tile);
    }
    // The first part of this unit's own turn takes about as long as a load.
    if (const Member* const member = memberAt(0)) {
        const Group& group = nav.core.groups[member->groupId];
        const Field* const field = nav.routes.field(group.field);
        const Cell cell = cellOf(units[place]);
        if (const RouteGrid::Tile* const tile = tileUnder(field, cell); tile && !tile->values.empty())
            prefetch(&tile->values[field->slotOf(cell)]);
        warmSurroundings(world, *member, group, cell);
    }
}

}  // namespace vh::sim::nav
