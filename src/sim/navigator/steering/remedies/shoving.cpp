#include "sim/navigator/steering/remedies/shoving.h"

#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/steering/remedies/part_counts.h"
#include "sim/navigator/steering/remedies/yields.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

namespace vh::sim::nav {
namespace {

constexpr Tick shovePeriod = 16;  // A multiple of 8, so that a resting member is awake for it.
constexpr std::size_t longestCircle = 32, mostShoved = 48;

using Ids = std::vector<std::int32_t>;

void addOnce(Ids& ids, std::int32_t id) {
    if (std::ranges::find(ids, id) == ids.end()) ids.push_back(id);
}

// The order is strict, so no two units shove each other in turn.
bool hasRightOfWay(const Mover& mover, std::int32_t id) {
    const Member &own = mover.member, *const other = mover.nav.core.members.find(id);
    return other &&
           (other->groupId == own.groupId ? own.unit < id : other->footprintArea < own.footprintArea);
}

// Follows who waits for whom. In a plain queue that leads to its head, and patience is all it takes.
bool waitsForItself(const Mover& mover, const Bodies& blockers) {
    Ids awaited(blockers.begin(), blockers.end());
    for (std::size_t i = 0; i < std::min(awaited.size(), longestCircle); ++i) {
        const Member* const member = mover.nav.core.members.find(awaited[i]);
        if (!member || member->state != MemberState::Held || member->admitMark == noCell) continue;
        const Unit& unit = *mover.world.unit(member->unit);
        const Bodies next =
            stepBodies(mover.world, unit, cellOf(unit), mover.plane.cellOf(member->admitMark));
        if (next.contains(mover.unit.id)) return true;
        for (const std::int32_t id : next) addOnce(awaited, id);
    }
    return false;
}

bool mayBeShoved(const Mover& mover, std::int32_t id) {
    const Navigator& nav = mover.nav;
    const Member* const member = nav.core.members.find(id);
    const Unit* const unit = member ? living(mover.world, id) : nullptr;
    return unit && id != mover.unit.id && isUnderWay(*member) && !policy(member->missionKind).standChecks &&
           mover.world.allied(unit->owner, mover.unit.owner) && !nav.core.isPending(id) &&
           !nav.steering.yields.contains(id) && shovesOf(nav, *member) < maxShoves;
}

struct Shove {
    Cell direction;
    Ids units;
};

// Finds all who have to move a cell in this direction so that the member gets the ground.
std::optional<Shove> planShove(const Mover& mover, const CellRect& ground, Cell direction) {
    Shove shove{direction, {}};
    const auto join = [&](std::int32_t id) { addOnce(shove.units, id); };
    eachBody(mover.world, ground, mover.unit.id, join);
    for (std::size_t i = 0; i < shove.units.size(); ++i) {
        const std::int32_t id = shove.units[i];
        if (i == mostShoved || !mayBeShoved(mover, id)) return std::nullopt;
        const Unit& unit = *mover.world.unit(id);
        const Cell spot = cellOf(unit) + direction;
        const CellRect body = bodyOf(*unit.type).at(spot);
        const Group& group = mover.nav.core.groups[mover.nav.core.members[id].groupId];
        if (overlap(body, ground) || !plane(mover.world, group.plane).fitsAt(spot)) return std::nullopt;
        eachBody(mover.world, body, id, join);
    }
    return shove;
}

// Clears a straight step, by the shove that moves the fewest.
bool clearStep(Mover& mover, Cell to) {
    if (to == mover.cell || !mover.plane.fitsAt(to)) return false;
    std::optional<Shove> best;
    const Cell ahead = to - mover.cell;
    for (const Cell direction : {rightOf(ahead), rightOf(ahead) * -1, ahead}) {
        std::optional<Shove> shove = planShove(mover, mover.body.at(to), direction);
        if (shove && (!best || shove->units.size() < best->units.size())) best = std::move(shove);
    }
    // A single unit has room, and the rule for knots finds it a bay. Only plain moves wait too long for that.
    const std::size_t fewest = mover.member.missionKind == MissionKind::Move ? 1 : 2;
    if (!best || best->units.size() < fewest) return false;
    for (const std::int32_t id : best->units) {
        const Unit& unit = *mover.world.unit(id);
        shove(mover.world, unit, mover.nav.core.members[id], cellOf(unit) + best->direction, mover.unit);
    }
    setVia(mover, to, ViaKind::Flow);
    return true;
}

}  // namespace

bool shovesThrough(Mover& mover, Cell wanted) {
    const Member& member = mover.member;
    // Patrols run into each other on every leg, and shoving there stirs up more than it clears.
    if (mover.rules.passesOn) return false;
    if (!mover.field || !mover.hasTurn(shovePeriod) || heldFor(member, mover.now) < shovePeriod ||
        hasWaypoint(member))
        return false;
    const Bodies blockers = stepBodies(mover.world, mover.unit, mover.cell, wanted);
    if (std::ranges::none_of(blockers, [&](std::int32_t id) { return hasRightOfWay(mover, id); }) ||
        !waitsForItself(mover, blockers))
        return false;

    // Of a diagonal step it takes the half that gains more.
    Cell first{wanted.x, mover.cell.z}, second{mover.cell.x, wanted.z};
    if (mover.field->cellAt(second) < mover.field->cellAt(first)) std::swap(first, second);
    return clearStep(mover, first) || clearStep(mover, second);
}

}  // namespace vh::sim::nav
