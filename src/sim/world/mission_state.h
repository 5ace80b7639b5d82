#pragma once

#include "sim/core/fixed.h"
#include "sim/search/goal_areas.h"

#include <cstdint>

// The small records that orders and units keep while a mission runs.
namespace vh::sim {

struct UnitType;

constexpr std::uint32_t noTimer = 0xFFFFFFFF;

// Every mission machine names its own stages, and all of them begin with this one.
constexpr std::uint8_t firstStage = 0;
// Machines that only prepare something once are in this stage afterwards.
constexpr std::uint8_t begunStage = 1;

// One mission machine: it sleeps until an event bit of `waitMask` is raised or `wakeTick` comes.
struct RetailMissionState {
    std::uint8_t stage = firstStage;
    std::uint32_t waitMask = 0;
    std::uint32_t wakeTick = noTimer;
    std::uint32_t pending = 0;  // events raised and not yet taken
};

// Event bits, in a mission's `pending` or in the unit's `pendingEvents`.
namespace mission_event {
constexpr std::uint32_t timer = 0x1, scriptReady = 0x4, targetGone = 0x8, wardHit = 0x10, standbyWake = 0x20,
                        arrived = 0x100, pathFailed = 0x200, flightGoalReached = 0x400,
                        goalReachable = 0x1000, goalUnreachable = 0x2000, weaponFired = 0x10000,
                        commandWeaponFired = 0x40000, weaponOutOfRange = 0x100000, hitNotes = 0x1E00000,
                        cloaked = 0x20000000;
constexpr std::uint32_t wayOver =
    arrived | pathFailed | flightGoalReached;  // The way has ended, for better or worse.
constexpr std::uint32_t wayNotes = wayOver | goalReachable | goalUnreachable;  // all that a way can bring
constexpr std::uint32_t aboutTarget = 0x1F70000;  // A new target of a slot cancels these.
}  // namespace mission_event

// The flag words of missions, with the values of the classic game. Where the single bits mean nothing to us,
// the whole word has a name.
namespace mission_flag {
constexpr std::uint32_t hasPatrolStart = 0x4000;  // The queue holds the place where the patrol began.
constexpr std::uint32_t keepsRouteOnce = 0x400000, keepsRoute = 0x800000, restartsRoute = 0x10000000;
constexpr std::uint32_t mayPause = 0x8000000;

constexpr std::uint32_t groundMove = 0x3000400, flightMove = 0x1000402, park = 0x200, standby = 0x5012000;
constexpr std::uint32_t flyingPatrolPoint = 0x1000412, flyingPatrolOut = flyingPatrolPoint | hasPatrolStart;
constexpr std::uint32_t groundAttack = 0x1000280, groundGuard = 0x3000200, suppress = 0x1000410;
constexpr std::uint32_t airAttack = 0x1000200, bombing = 0x1000600;
constexpr std::uint32_t bombsPoint = 0x1000400, strafesPoint = 0x1000000;
constexpr std::uint32_t load = 0x200, unload = 0x400, padLanding = 0x8, build = 0x80508;
}  // namespace mission_flag

// A point on the ground in whole map units: what a slot aims at, or where a unit left its way.
struct RetailGroundPoint {
    std::int16_t x = 0, z = 0;
};

// A point in the air, or a velocity.
struct RetailFlightVector {
    Fixed x, height, z;
};

struct RetailFlightGoal {
    // The flyer keeps facing its target and stays after it has arrived.
    static constexpr std::uint16_t FaceTarget = 0x01;
    static constexpr std::uint16_t PadLeg = 0x04;
    static constexpr std::uint16_t ExactHeight = 0x08;
    static constexpr std::uint16_t WithinTolerance = 0x10;
    static constexpr std::uint16_t PointGoal = 0x20;
    static constexpr std::uint16_t ArriveHeading = 0x40;

    Fixed x, y, z;
    std::uint16_t flags = 0;
    Bam heading = 0;          // of the way back: the flyer ends up facing the other way
    std::int16_t radius = 0;  // map units, counts only with WithinTolerance
};

struct RetailFlightSteer {
    RetailFlightVector target;
    RetailFlightVector targetMotion;  // since the steering rule last wrote
    Bam heading = 0;                  // from the target to the unit
};

// Where an order ends that asks for any place near a target, or for a place to park.
struct RetailParkState {
    std::int32_t targetId = 0;  // 0 = round the unit's own position
    std::int32_t reach = 0;     // map units beyond the mover's footprint
    std::int32_t attempts = 0;
    std::int32_t cellX = 0, cellZ = 0;
    std::int32_t innerRadius = 0, outerRadius = 0, outerCellsSq = 0;
    bool ringSet = false;
    bool rirozoPark = false;  // the group navigator finds the place
    Bam laneHeading = 0;
    std::int32_t parkCellX = 0, parkCellZ = 0;
    bool parkSet = false;
};

// The stages of a flyer's order to guard. Its body flies by the mission's goals only once it circles.
enum FlightGuardStage : std::uint8_t { GuardTakesOff, GuardJoins, GuardCircles };

// A flyer without orders that looks for ground to land on.
struct IdleLanding {
    RetailMissionState state;
    std::uint32_t flags = 0;
    Fixed centreX, centreY, centreZ;  // circled while there is no ground
    std::uint32_t circleAngle = 0;
    std::int32_t arrivals = 0;  // on that circle
};

struct ReclaimArea {
    enum State : std::uint8_t { New, Approaching, Searching };

    Fixed x0, z0, x1, z1;
    std::uint8_t areaState = New;
    Fixed lastX, lastZ;  // the next search begins here
};

// A flyer chasing another.
struct AirRecord {
    std::int32_t behindTicks = 0;  // grows while the target is not ahead
    bool pursuing = false;         // flies to a point that moves
    Fixed leadX, leadZ, leadVX, leadVZ;
    bool breaksOff = false;  // by a turn that has a mission of its own
    RetailMissionState turn;
    Bam turnSide = 0;
};

// What an order does that a mission script gave. Orders refer to it by position + 1.
struct ScriptedOrder {
    enum class Kind : std::uint8_t { AttackType, Train, WaitForUnit, Wait, SelfDestruct, Selectable };

    Kind kind = Kind::AttackType;
    const UnitType* unitType = nullptr;
    std::int32_t count = 0;  // ticks or units
    std::int32_t unitId = 0;
    std::int32_t hitTick = 0;
    std::int32_t radius = 0;
};

}  // namespace vh::sim
