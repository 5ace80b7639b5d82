/*
 * Answers from the bodies on a cell, the line of fire and the attack ring whether a blocked member
 * faces a lasting jam or has to walk on. Both questions read state and change nothing.
 */
#include "sim/navigator/steering/remedies/obstruction.h"

#include "sim/combat/ranges.h"
#include "sim/navigator/arrival/occupants.h"
#include "sim/navigator/rings/reach.h"

namespace vh::sim::nav {

namespace {

constexpr Tick jamTicks = 60;
// Six seconds, at the rate by which 60 ticks are two.
constexpr Tick shadowTicks = 180;

}  // namespace

// Members with the same softKey don't count, nor do those cut off from their goal.
bool blockedByJam(const Claimant& claimant, Cell cell) {
    const Core& core = claimant.world.navigator->core;
    return anyOccupant(claimant.world, bodyOf(claimant.plane).at(cell), [&](std::int32_t id) {
        const Member* const other = core.members.find(id);
        return other && other->state == MemberState::Held && policy(other->missionKind).completes &&
               !other->cutOff && heldFor(*other, claimant.world.clock.tick) >= jamTicks &&
               core.groups[other->groupId].softKey != claimant.group.softKey;
    });
}

bool shadowWalk(const Claimant& claimant) {
    const Unit& unit = claimant.unit;
    const Unit* const target = targetOf(claimant.world, claimant.group);
    // Covers a target within clear reach that the combat rules still cannot see.
    if (target && reachPx(unit, *target).clearLine &&
        !combat::combatLineOfSight(claimant.world, *unit.type, unit.x, unit.z, *target))
        return true;

    const Ring& ring = claimant.group.ring;
    const Member& member = claimant.member;
    if (!ring.has(member.slot) || !ring.hasBlind) return false;
    // A blind slot is left at once, but a firing slot only after standing still for 180 ticks.
    const bool isStuck = member.stillSince != never && member.windowTick - member.stillSince >= shadowTicks;
    const std::uint8_t held = ring.bands[at(member.slot)];
    return held == band::blind || (held == band::firing && isStuck);
}

}  // namespace vh::sim::nav
