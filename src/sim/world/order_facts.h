#pragma once

#include "sim/world/order.h"

#include <cstdint>

// What the fields of an order say together. All questions about its kind stand here, side by side, because
// many are nearly the same: each says what sets it apart from its neighbours.
namespace vh::sim {

// What a commanded order is about, as commands name it when they take one back.
enum class OrderKind : std::uint8_t {
    None,
    Move,
    AttackMove,
    Patrol,
    Attack,
    Guard,
    Load,
    Unload,
    Build,
    Reclaim,
    Repair,
    Assist,
    Suppress,
    ReclaimUnit,
    Capture,
    Nameless  // no command takes it back
};

// ---------------------------------------------------------------------------------------------------------
// Waits and fights

// A wait, for a time or for a hit.
inline bool isWait(const Order& o) { return o.waitTicks > 0 || o.waitAttack; }
// A wait, or another order of a mission script. The unit stays where it is until that is over.
inline bool keepsStill(const Order& o) { return isWait(o) || o.scriptedIndex != 0; }
// An attack on a unit, by command or not. A guard and a pick-up name a unit too, but do not fight it.
inline bool isAttack(const Order& o) { return o.targetId != 0 && !o.guard && !o.load; }

// ---------------------------------------------------------------------------------------------------------
// Work

// All that a builder does with its tools. A new command to build takes its place.
inline bool isWork(const Order& o) {
    return o.buildType || o.helpTarget != 0 || o.repairTarget != 0 || o.reclaimTarget != 0 || o.reclaimArea;
}
// Work that leaves no eye for enemies. Who only helps another builder still looks out for them.
inline bool isAbsorbing(const Order& o) {
    return o.buildType || o.repairTarget != 0 || o.reclaimTarget != 0 || o.reclaimArea;
}
// Work over which a flyer hovers. An order to help ends where the flyer arrives, and the work goes on without
// it; one for an area puts its jobs in front.
inline bool hoversAtWork(const Order& o) {
    return o.buildType || o.repairTarget != 0 || o.reclaimTarget != 0;
}

// ---------------------------------------------------------------------------------------------------------
// Ways

// An order without a mission that ends where the unit arrives.
inline bool endsOnArrival(const Order& o) {
    return o.targetId == 0 && !isWork(o) && !o.load && !o.unload && !o.suppress;
}
// A way that the ground mission machine may drive, which includes a barge's to where it unloads. The legs in
// front of a way count as well; whoever asks about the current order asks for `groundMission` too.
inline bool isGroundWay(const Order& o, bool withFightAndPatrol) {
    return (withFightAndPatrol || (!o.fight && !o.patrol)) && o.targetId == 0 && !isAbsorbing(o) && !o.load &&
           (!o.unload || o.groundDrop) && !o.suppress && !keepsStill(o);
}
// A flyer's way, but not its trip to an air pad, its search for a lost target or its way to the ground.
inline bool isFlight(const Order& o) { return o.flightMove || o.patrol; }
// The unit will leave its place for it. So even one that holds its position may step aside for a clear shot.
inline bool leadsAway(const Order& o) {
    return o.targetId == 0 && !isAbsorbing(o) && !o.guard && !o.load && !o.unload && !isWait(o);
}
// The unit comes to rest at the order's goal, so nobody else should be sent there.
inline bool endsAtGoal(const Order& o) {
    return o.targetId == 0 && !o.buildType && o.repairTarget == 0 && o.reclaimTarget == 0;
}
// The unit has been given something to do, so its factory does not count it as still on its way out.
inline bool isTask(const Order& o) {
    return !endsAtGoal(o) || o.guard || o.patrol || o.fight || o.load || o.unload || isWait(o);
}

// ---------------------------------------------------------------------------------------------------------
// As computer players see it: a patrol is a task, and whatever else is no task can be put off.

// A march, to a point or against a unit.
inline bool isMarch(const Order& o) { return !isWork(o) && !o.load && !o.unload && !o.guard && !o.patrol; }
inline bool isMarchToPoint(const Order& o) { return isMarch(o) && o.targetId == 0; }
// What a unit has begun by itself is no attack of theirs.
inline bool isGivenAttack(const Order& o) { return isAttack(o) && !o.autoAttack; }
// The unit will stand at the order's point, at least for a while. See endsAtGoal, which means for good.
inline bool leadsToPoint(const Order& o) { return o.targetId == 0 && !o.buildType && !o.reclaimArea; }

// ---------------------------------------------------------------------------------------------------------
// Who gave it

// The unit gives these up when a player puts other orders in front, and finds new ones afterwards. A search
// for a lost target or ward goes on, and so does a repair that it saw from its patrol.
inline bool isPassing(const Order& o) {
    return o.padLanding != pad_landing::none || o.flightGoalSet || o.areaLeg || o.guardJob ||
           o.suppressApproach;
}
// The World put it into the queue to carry out another order, or to do something on the way.
inline bool isOnTheWay(const Order& o) {
    return isPassing(o) || o.seekWard || o.seekPoint || o.lookLeg || !o.base;
}

// Returns what a player takes back when he points at the order, or None when that is not his to take.
inline OrderKind queuedKind(const Order& o) {
    if (isOnTheWay(o) || keepsStill(o) || o.reclaimArea) return OrderKind::None;
    if (o.suppress || o.airSuppress != air_suppress::none) return OrderKind::Suppress;
    if (o.buildType) return OrderKind::Build;
    if (o.helpTarget != 0) return OrderKind::Assist;
    if (o.repairTarget != 0) return OrderKind::Repair;
    if (o.workTarget != 0) return o.capture ? OrderKind::Capture : OrderKind::ReclaimUnit;
    if (o.reclaimTarget != 0) return o.resurrect ? OrderKind::None : OrderKind::Reclaim;
    if (o.load) return OrderKind::Load;
    if (o.unload) return OrderKind::Unload;
    if (o.guard) return OrderKind::Guard;
    if (o.targetId != 0) return o.autoAttack ? OrderKind::None : OrderKind::Attack;
    if (o.patrol) return OrderKind::Patrol;
    return o.fight ? OrderKind::AttackMove : OrderKind::Move;
}

struct GroundPoint {
    Fixed x, z;
};
// Returns the point as the player gave it, before it was moved onto whole cells.
inline GroundPoint orderPoint(const Order& o) {
    if (o.buildType) return {o.siteX, o.siteZ};
    if (o.suppress || o.airSuppress != air_suppress::none) return {o.spotX, o.spotZ};
    if (o.goalSnapped) return {o.snappedGoalX, o.snappedGoalZ};
    if (o.groundMission) return {o.moveGoalX, o.moveGoalZ};
    return {o.x, o.z};
}

}  // namespace vh::sim
