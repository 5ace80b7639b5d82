#pragma once

#include "sim/world/order.h"

#include <cstdint>
#include <initializer_list>

// What an order's kind means to those who meet it in a queue. All such questions stand here, side by side,
// because many are nearly the same: each says what sets it apart from its neighbours.
namespace vh::sim {

// What an order is about. Who gave it, and whether it only serves another one, is a different question.
enum class OrderKind : std::uint8_t {
    None,  // of a command that leaves no order
    Move,  // only goes there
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
    ReclaimArea,
    Resurrect,
    Wait,     // for a time, or for a hit
    Scripted  // what else a mission script plans for a unit
};

// The one place that works out the kind from what the makers of orders fill in. A leg shares the kind of a
// fight, a guard or a pick-up, and is a move on the way to anything else.
inline OrderKind kindOf(const Order& o) {
    using enum OrderKind;
    if (o.waitTicks > 0 || o.waitAttack) return Wait;
    if (o.scriptedIndex != 0) return Scripted;
    if (o.suppress || o.airSuppress != air_suppress::none) return Suppress;
    if (o.targetId != 0) return o.guard ? Guard : o.load ? Load : Attack;
    if (o.unload) return Unload;
    if (o.buildType) return Build;
    if (o.helpTarget != 0) return Assist;
    if (o.repairTarget != 0) return Repair;
    if (o.workTarget != 0) return o.capture ? Capture : ReclaimUnit;
    if (o.reclaimTarget != 0) return o.resurrect ? Resurrect : Reclaim;
    if (o.reclaimArea) return ReclaimArea;
    if (o.patrol) return Patrol;
    return o.fight ? AttackMove : Move;
}

// Made by the compiler, so that a question costs a look at one bit.
class KindSet {
  public:
    consteval KindSet(std::initializer_list<OrderKind> kinds) {
        for (const OrderKind kind : kinds) bits |= 1U << static_cast<unsigned>(kind);
    }
    constexpr bool has(OrderKind kind) const { return (bits >> static_cast<unsigned>(kind) & 1U) != 0; }

  private:
    std::uint32_t bits = 0;
};

// ---------------------------------------------------------------------------------------------------------
// Waits and fights

inline bool isWait(const Order& o) { return kindOf(o) == OrderKind::Wait; }
// The unit stays where it is until that is over.
inline bool keepsStill(const Order& o) { return isWait(o) || kindOf(o) == OrderKind::Scripted; }
// An attack on a unit, by command or not. A guard and a pick-up name a unit too, but do not fight it.
inline bool isAttack(const Order& o) { return kindOf(o) == OrderKind::Attack; }

// ---------------------------------------------------------------------------------------------------------
// Work

// All that a builder does with its tools. A new command to build takes its place.
inline bool isWork(const Order& o) {
    using enum OrderKind;
    return KindSet{Build, Assist, Repair, Reclaim, ReclaimUnit, ReclaimArea, Capture, Resurrect}.has(
        kindOf(o));
}
// Work that leaves no eye for enemies. Who only helps another builder still looks out for them.
inline bool isAbsorbing(const Order& o) { return isWork(o) && kindOf(o) != OrderKind::Assist; }
// Work over which a flyer hovers. An order to help ends where the flyer arrives, and the work goes on without
// it; one for an area puts its jobs in front.
inline bool hoversAtWork(const Order& o) { return isAbsorbing(o) && kindOf(o) != OrderKind::ReclaimArea; }

// ---------------------------------------------------------------------------------------------------------
// Ways

// An order without a mission that ends where the unit arrives.
inline bool endsOnArrival(const Order& o) {
    using enum OrderKind;
    return KindSet{Move, AttackMove, Patrol, Wait, Scripted}.has(kindOf(o));
}
// A way that the ground mission machine may drive, which includes a barge's to where it unloads. The legs in
// front of a way count as well; whoever asks about the current order asks for `groundMission` too.
inline bool isGroundWay(const Order& o, bool withFightAndPatrol) {
    using enum OrderKind;
    return kindOf(o) == Move || o.groundDrop ||
           (withFightAndPatrol && KindSet{AttackMove, Patrol}.has(kindOf(o)));
}
// A flyer's way, but not its trip to an air pad, its search for a lost target or its way to the ground.
inline bool isFlight(const Order& o) { return o.flightMove || kindOf(o) == OrderKind::Patrol; }
// The unit will leave its place for it. So even one that holds its position may step aside for a clear shot.
inline bool leadsAway(const Order& o) {
    using enum OrderKind;
    return KindSet{Move, AttackMove, Patrol, Suppress, Assist, Scripted}.has(kindOf(o));
}
// The unit comes to rest at the order's goal, so nobody else should be sent there.
inline bool endsAtGoal(const Order& o) {
    using enum OrderKind;
    return KindSet{Move, AttackMove, Patrol, Unload, Suppress, Assist, ReclaimArea, Wait, Scripted}.has(
        kindOf(o));
}
// The client marks the order's goal as the place that the unit is going to. A bomber's target is one, too.
inline bool hasDestination(const Order& o) {
    using enum OrderKind;
    return KindSet{Move, AttackMove, Patrol, Assist}.has(kindOf(o)) || o.airSuppress != air_suppress::none;
}
// The unit has been given something to do, so its factory does not count it as still on its way out.
inline bool isTask(const Order& o) {
    using enum OrderKind;
    return !KindSet{Move, Suppress, Assist, ReclaimArea, Scripted}.has(kindOf(o));
}

// ---------------------------------------------------------------------------------------------------------
// As computer players see it: a patrol is a task, and whatever else is no task can be put off.

inline bool isMarchToPoint(const Order& o) {
    using enum OrderKind;
    return KindSet{Move, AttackMove, Suppress, Wait, Scripted}.has(kindOf(o));
}
// A march to a point or against a unit.
inline bool isMarch(const Order& o) { return isMarchToPoint(o) || isAttack(o); }
// What a unit has begun by itself is no attack of theirs.
inline bool isGivenAttack(const Order& o) { return isAttack(o) && !o.autoAttack; }
// The unit will stand at the order's point, at least for a while. See endsAtGoal, which means for good.
inline bool leadsToPoint(const Order& o) {
    using enum OrderKind;
    return !KindSet{Attack, Guard, Load, Build, ReclaimArea}.has(kindOf(o));
}

// ---------------------------------------------------------------------------------------------------------
// Who gave it

// The unit gives these up when a player puts other orders in front, and finds new ones afterwards. A search
// for a lost target or ward goes on, and so does a repair that it saw from its patrol.
inline bool isPassing(const Order& o) {
    return o.padLanding != pad_landing::none || o.flightGoalSet || o.areaLeg || o.guardJob ||
           o.suppressApproach || o.leashMode == leash_mode::nearPost;
}
// The World put it into the queue to carry out another order, or to do something on the way.
inline bool isOnTheWay(const Order& o) {
    return isPassing(o) || o.seekWard || o.seekPoint || o.lookLeg || !o.base;
}
// Returns what a player takes back when he points at the order, or None when it is not his.
inline OrderKind queuedKind(const Order& o) {
    return isOnTheWay(o) || (isAttack(o) && o.autoAttack) ? OrderKind::None : kindOf(o);
}

struct GroundPoint {
    Fixed x, z;
};
// Returns the point as the player gave it, before it was moved onto whole cells.
inline GroundPoint orderPoint(const Order& o) {
    if (kindOf(o) == OrderKind::Build) return {o.siteX, o.siteZ};
    if (kindOf(o) == OrderKind::Suppress) return {o.spotX, o.spotZ};
    if (o.goalSnapped) return {o.snappedGoalX, o.snappedGoalZ};
    if (o.groundMission) return {o.moveGoalX, o.moveGoalZ};
    return {o.x, o.z};
}

}  // namespace vh::sim
