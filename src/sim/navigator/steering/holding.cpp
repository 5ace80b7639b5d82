/*
 * Brings a member's unit to rest for a tick and notes why and since when, unless pressing in gives
 * an attacker something better to do.
 */
#include "sim/navigator/steering/holding.h"

#include "sim/ground/steering.h"
#include "sim/navigator/steering/attack/pressing.h"
#include "sim/navigator/steering/motion.h"
#include "sim/navigator/steering/patience.h"

namespace vh::sim::nav {

void hold(World& world, Unit& unit, Member& member) {
    stop(unit);
    if (pressIn(world, unit, member)) {
        member.why = Why::Press;
        return;
    }
    // Has to come before the state is set, because it tells a hold that begins now from one that
    // goes on. A hold that goes on does not have its restWake reset here.
    if (member.state != MemberState::Held) member.restWake = patience::firstDetour;
    if (member.heldSince == never) member.heldSince = world.clock.tick;
    ++member.restCount;
    member.state = MemberState::Held;
}

void hold(Mover& mover, Why why) {
    mover.member.why = why;
    hold(mover.world, mover.unit, mover.member);
}

void holdAfterAsking(Mover& mover) {
    hold(mover, Why::HoldAsk);
    restartHold(mover.member, mover.now);
}

void waitForField(Mover& mover) {
    mover.member.why = Why::Wait;
    mover.member.state = MemberState::Waiting;
    ground::brakeGround(mover.world, mover.unit);
}

}  // namespace vh::sim::nav
