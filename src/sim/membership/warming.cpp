#include "sim/membership/warming.h"

#include "sim/core/prefetch.h"
#include "sim/membership/kinds.h"

#include <algorithm>
#include <cstddef>
#include <tuple>

namespace vh::sim::nav {
namespace {

// Each record begins with what is read most.
constexpr std::size_t unitHead = 2 * cacheLine, memberHead = cacheLine, groupHead = 3 * cacheLine;
constexpr std::size_t orderWithRoute = offsetof(Order, missionA);
constexpr std::size_t pointHead = 2 * cacheLine, fieldHead = sizeof(RouteGrid) + sizeof(FieldId);
// What nearly every step of a member reads: all up to here, and the memos.
constexpr std::size_t memberStep = offsetof(Member, commandKey);
// What a member reads that goes on as before.
constexpr std::size_t memberShortStep = offsetof(Member, offCell);
constexpr std::size_t memberMemos = offsetof(Member, cornerMemo) - offsetof(Member, laneTriggerMemo);

// A load from memory takes as long as about so many rounds of a pass over the members, and so many turns.
constexpr std::uint32_t roundsOfLoad = 10;
constexpr std::size_t turnsOfLoad = 2;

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

// What the field says on the cell and on the rows beside it, and which opening comes next.
void warmValues(const Field& field, Cell cell) {
    if (!field.window.contains(cell)) return;
    const std::size_t tile = field.tileOf(cell), slot = field.slotOf(cell);
    if (const auto& values = field.tiles[tile].values; !values.empty()) {
        const std::size_t row = std::size_t{1} << field.tileShift;
        for (const std::size_t beside : {slot - row, slot, slot + row})
            if (beside < values.size()) prefetch(&values[beside]);
    }
    if (!field.vias.empty() && !field.vias[tile].empty()) prefetch(&field.vias[tile][slot]);
}

void warmTile(const Field& field, Cell cell) {
    if (!field.window.contains(cell)) return;
    const std::size_t tile = field.tileOf(cell);
    prefetch(&field.tiles[tile].values);
    prefetch(&field.tiles[tile].offset);
    if (!field.vias.empty()) prefetch(&field.vias[tile]);
}

// True for a member that will most likely drive on within its cell, or rest.
bool goesOn(const Member& member, Tick now) {
    return (member.state == MemberState::Moving && now < member.kept.until) ||
           (member.state == MemberState::Held && member.restValid);
}

// Every unit that drives has these, a member or not.
void warmHeadways(const Movement& movement, std::size_t place, std::int32_t id) {
    if (at(id) >= movement.rirozoCourseHeadways.size()) return;
    prefetch(&movement.tickStart[place]);
    prefetch(&movement.rirozoCourseHeadways[at(id)].loopTicks);
    prefetch(&movement.rirozoStillHeadways[at(id)].loop);
}

}  // namespace

MembersAhead::MembersAhead(const World& w, OrderPart p, Filter f) : world(w), part(p), skips(f) {
    ids.fill(IdSet::noId);
    constexpr std::uint32_t stages = 3;
    static_assert(stages * roundsOfLoad <= std::tuple_size_v<decltype(ids)>);
    for (std::uint32_t i = 0; i < stages * roundsOfLoad; ++i) advance();
}

const Member* MembersAhead::reached(std::uint32_t stage) const {
    const Member* const member =
        world.navigator->core.members.find(ids[(count - stage * roundsOfLoad) % ids.size()]);
    return member && skips && skips(*member, world.clock.tick) ? nullptr : member;
}

void MembersAhead::advance() {
    const IdMap<Member>& members = world.navigator->core.members;
    const std::int32_t id = from < 0 ? IdSet::noId : members.firstFrom(from);
    ids[++count % ids.size()] = id;
    from = id == IdSet::noId ? IdSet::noId : id + 1;
    prefetch<memberHead>(members.find(id));

    if (const Member* const member = reached(1)) {
        prefetch<unitHead>(world.unit(member->unit));
        if (member->state == MemberState::Held)
            prefetch(world.navigator->steering.standstills.find(member->unit));
    }
    const Member* const member = reached(2);
    const Unit* const unit = member ? world.unit(member->unit) : nullptr;
    if (!unit || unit->orders.empty()) return;
    part == OrderPart::WithRoute ? prefetch<orderWithRoute>(unit->orders.data())
                                 : prefetch(unit->orders.data());
}

void warmStepsAfter(const World& world, std::size_t place) {
    const Navigator& nav = *world.navigator;
    const auto& units = world.roster.units;
    if (nav.core.members.empty() || place + 6 * turnsOfLoad >= units.size()) return;
    const auto unitAt = [&](std::size_t loads) -> const Unit& { return units[place + loads * turnsOfLoad]; };
    const auto memberAt = [&](std::size_t loads) { return nav.core.members.find(unitAt(loads).id); };
    const auto groupOf = [&](const Member& member) -> const Group& {
        return nav.core.groups[member.groupId];
    };

    prefetch<unitHead>(&unitAt(6));
    if (const Member* const member = memberAt(5)) prefetch(member);
    if (const Member* const member = memberAt(4)) prefetch<groupHead>(&groupOf(*member));
    if (const Member* const member = memberAt(3)) {
        if (const Field* const field = nav.routes.field(groupOf(*member).field)) {
            prefetch<fieldHead>(field);
            prefetch(&field->vias);
        }
    }
    const Tick now = world.clock.tick;
    if (const Member* const member = memberAt(2); member && goesOn(*member, now)) {
        prefetch<memberShortStep>(member);
    } else if (member) {
        prefetch<memberStep>(member);
        prefetch<memberMemos>(&member->laneTriggerMemo);
        if (const Field* const field = nav.routes.field(groupOf(*member).field))
            warmTile(*field, cellOf(unitAt(2)));
    }
    if (const Member* const member = memberAt(1); member && !goesOn(*member, now)) {
        const Group& group = groupOf(*member);
        const Cell cell = cellOf(unitAt(1));
        prefetch<pointHead>(&nav.core.points[member->point]);
        if (!member->steps.empty()) prefetch(member->steps.data());
        if (member->state == MemberState::Held) prefetch(nav.steering.standstills.find(member->unit));
        if (const Field* const field = nav.routes.field(group.field)) warmValues(*field, cell);
        warmSurroundings(world, *member, group, cell);
    }
    warmHeadways(world.movement, place + turnsOfLoad, unitAt(1).id);
}

}  // namespace vh::sim::nav
