#include "sim/navigator/steering/swaps.h"

#include "sim/membership/marks.h"
#include "sim/navigator/arrival/slots.h"
#include "sim/navigator/steering/course.h"
#include "sim/navigator/steering/liveness.h"
#include "sim/navigator/steering/patience.h"
#include "sim/navigator/steering/pressing.h"
#include "sim/planes/bodies.h"
#include "sim/planes/surface_height.h"
#include "sim/world/unit_facts.h"

#include <utility>

namespace vh::sim::nav {
namespace {

constexpr Tick lateSwapTicks = 600;
constexpr std::int32_t facesWithin = 0x3000;

bool maySwap(const Mover& mover, const Unit& unit, const Member& member, Cell other) {
    const bool inTurn = swapLeg(member.missionKind) ||
                        (policy(member.missionKind).shares && member.state == MemberState::Held &&
                         standingFor(member, mover.now) >= lateSwapTicks);
    return inTurn && member.steps.empty() && !member.cutOff && !isPressing(member) &&
           (member.viaCell == noCell || member.viaCell == mover.plane.indexOf(other)) &&
           !unit.orders.empty() && !movedAside(unit) && !swappedLately(mover.nav, unit.id, mover.now);
}

bool gains(const Field* field, Cell goal, Cell from, Cell to) {
    if (!field || !field->readable()) return cellsApartSq(to, goal) < cellsApartSq(from, goal);
    return field->cellAt(from) != kUnreached && field->cellAt(to) < field->cellAt(from);
}

bool comesAtUs(const Mover& mover, const Unit& other, const Member& member) {
    const Bam course = courseOf(other, member);
    const Vec toUs = wayTo(other, exactly(mover.unit));
    return angleBetween(course, courseOf(mover.unit, mover.member)) >= quarterTurn &&
           angleBetween(course, retailDirection(toUs.x, toUs.z)) <= facesWithin;
}

void noteSwap(Mover& mover, Unit& unit, Member& member) {
    unit.motion.lastStepTick = mover.now;
    unit.motion.blockedSteps = 0;
    member.why = Why::Pass;
    member.viaCell = noCell;
    mover.nav.steering.swapTicks[unit.id] = mover.now;
}

}  // namespace

Unit* swapPartner(const Drive& drive, Cell entered) {
    const Mover& mover = drive.mover;
    const Core& core = mover.nav.core;
    const Bodies bodies = bodiesOn(mover.world, mover.unit, entered);
    const Member* const member = bodies.size() == 1 ? core.members.find(bodies[0]) : nullptr;
    if (!member || !isUnderWay(*member)) return nullptr;
    Unit& other = *mover.world.unit(member->unit);
    if (!comesAtUs(mover, other, *member)) return nullptr;

    const Group& group = core.groups[member->groupId];
    const Cell there = cellOf(other);
    const bool fits = isBody(other) && group.plane == mover.group.plane &&
                      mover.world.allied(other.owner, mover.unit.owner) && !core.isPending(other.id) &&
                      !core.anchors.contains(other.id) && !mover.nav.steering.yields.contains(other.id) &&
                      maySwap(mover, mover.unit, mover.member, there) &&
                      maySwap(mover, other, *member, mover.cell);
    const bool bothGain =
        fits && gains(drive.aim.direct ? nullptr : drive.aim.field, mover.goal(), mover.cell, there) &&
        gains(mover.nav.routes.field(group.field), mover.plane.cellOf(member->goalCell), there, mover.cell);
    return bothGain ? &other : nullptr;
}

void swapBodies(Mover& mover, Unit& partner) {
    World& world = mover.world;
    Unit& unit = mover.unit;
    groundUnstamp(world, unit);
    groundUnstamp(world, partner);
    std::swap(unit.x, partner.x);
    std::swap(unit.z, partner.z);
    groundStamp(world, unit);
    groundStamp(world, partner);
    settleOnSurface(world, partner);

    Navigator& nav = mover.nav;
    Member& member = nav.core.members[partner.id];
    std::erase_if(nav.steering.swapTicks,
                  [&](const auto& swap) { return mover.now - swap.second >= patience::swapCooldown; });
    noteSwap(mover, unit, mover.member);
    noteSwap(mover, partner, member);
    ++nav.stats.swaps;

    member.offCell = noCell;
    setMoving(nav, member);
    Group& group = nav.core.groups[member.groupId];
    if (const Field* const field = nav.routes.field(group.field))
        updateClaim({world, partner, member, group, mover.plane}, field, mover.cell);
    markPass(world, partner, member.goalCell);
}

}  // namespace vh::sim::nav
