#include "sim/navigator/steering/remedies/swaps.h"

#include "sim/membership/leaving.h"
#include "sim/membership/marks.h"
#include "sim/navigator/arrival/slots.h"
#include "sim/navigator/steering/attack/pressing.h"
#include "sim/navigator/steering/course.h"
#include "sim/navigator/steering/ending/liveness.h"
#include "sim/navigator/steering/patience.h"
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
    return field->cellAt(from) != unreached && field->cellAt(to) < field->cellAt(from);
}

bool comesAtUs(const Mover& mover, const Unit& other, const Member& member) {
    const Bam course = courseOf(other, member);
    const Vec toUs = wayTo(other, exactly(mover.unit));
    return angleBetween(course, courseOf(mover.unit, mover.member)) >= quarterTurn &&
           angleBetween(course, retailDirection(toUs.x, toUs.z)) <= facesWithin;
}

// The pictures of the two ticks are not blended across such a move.
void noteSwap(World& world, Unit& unit) {
    Navigator& nav = *world.navigator;
    const Tick now = world.clock.tick;
    unit.motion.lastStepTick = now;
    unit.motion.blockedSteps = 0;
    nav.steering.swapTicks[unit.id] = now;
    if (Member* const member = nav.core.members.find(unit.id)) {
        member->why = Why::Pass;
        member->viaCell = noCell;
    }
}

// Does for a member that was put on another cell what its own step would have done.
void takeUpRoute(World& world, Unit& unit, Member& member) {
    Navigator& nav = *world.navigator;
    member.offCell = noCell;
    setMoving(nav, member);
    Group& group = nav.core.groups[member.groupId];
    if (const Field* const field = nav.routes.field(group.field))
        updateClaim({world, unit, member, group, plane(world, group.plane)}, field, cellOf(unit));
    markPass(world, unit, member.goalCell);
}

}  // namespace

void forgetOldSwaps(Navigator& nav, Tick now) {
    if (now % patience::swapCooldown != 0) return;
    std::erase_if(nav.steering.swapTicks,
                  [&](const auto& swap) { return now - swap.second >= patience::swapCooldown; });
}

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

    noteSwap(world, unit);
    noteSwap(world, partner);
    ++mover.nav.stats.swaps;
    takeUpRoute(world, partner, mover.nav.core.members[partner.id]);
}

void jumpBodies(World& world, std::span<const Jump> jumps) {
    Navigator& nav = *world.navigator;
    for (const Jump& jump : jumps) groundUnstamp(world, *jump.unit);
    for (const Jump& jump : jumps) {
        Unit& unit = *jump.unit;
        const Position place = exactly(bodyOf(*unit.type).centreAt(jump.to));
        unit.x = place.x;
        unit.z = place.z;
        groundStamp(world, unit);
        settleOnSurface(world, unit);
        noteSwap(world, unit);
        markWatch(nav, unit.id);

        Member* const member = nav.core.members.find(unit.id);
        if (!member || !isUnderWay(*member)) continue;
        member->steps.clear();
        dropReservation(nav, *member);
        takeUpRoute(world, unit, *member);
    }
}

}  // namespace vh::sim::nav
