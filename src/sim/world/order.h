#pragma once

#include "sim/core/owned.h"
#include "sim/world/mission_state.h"

#include <cstddef>
#include <cstdint>

namespace vh::sim {

// Values of Order::airSuppress: how a flyer strikes a point on the ground.
namespace air_suppress {
constexpr std::uint8_t none = 0, bombs = 1, strafes = 3;
}
// Values of Order::padLanding: how far a flyer's visit to an air pad has come.
namespace pad_landing {
constexpr std::uint8_t none = 0, onItsWay = 1, heldForRepair = 2;
}
// Values of Order::leashMode: whom a moving unit leaves its way for. An attack-move roams; the way back from
// a fight only takes on those near the unit's post.
namespace leash_mode {
constexpr std::int32_t roams = -1, none = 0, nearPost = 1;
}
// Values of Order::goalMode. A goal that follows nothing is dropped on arrival. Transports number their ways
// of following a cargo by themselves.
namespace goal_mode {
constexpr std::int32_t followsNothing = 0, followsPad = 1, followsPlace = 2, landsOnPlace = 3;
}
// Values of Order::stationState: why a flyer no longer keeps its station over the ground units of its squad.
namespace station_state {
constexpr std::uint8_t none = 0, groupStopped = 1, groupStuck = 2, atGoal = 3;
}
// The stage of Order::missionB in orders that are no pick-up and no drop.
constexpr std::uint8_t noCargoStage = 2;

// One queued order. A flat record, because route legs take over fields of their order by name across all
// concerns; what few orders need stands behind Owned, so that a copy of a queue copies whole orders.
// The first order with `base` set is the current one; those in front of it are legs and jobs put in on the
// way.
//
// A unit asks several times a turn what its order is about (see kindOf in order_facts.h), so all that answers
// that fills the first cache line. The next two hold its way and its mission.
struct alignas(64) Order {
    // What it is about. Of the kinds, order entry sets at most one.
    Fixed x, z;  // goal
    std::int32_t targetId = 0;
    bool base = false;  // False for a leg, which only leads to the order behind it.
    bool load = false, unload = false;
    bool groundDrop = false;  // an unload to which the transport drives
    bool fight = false, patrol = false, guard = false;
    bool dgun = false, autoAttack = false, flightMove = false;
    bool groundMission = false;  // carried out by the ground mission machine
    bool suppress = false;
    std::uint8_t airSuppress = air_suppress::none;
    bool capture = false, resurrect = false;
    bool lookLeg = false, guardJob = false, areaLeg = false, suppressApproach = false,
         queuedPatrolPoint = false;
    bool flightGoalSet = false;       // a leg that only flies to flightGoal
    bool waitAttack = false;          // waits until a watched unit is hit
    std::uint16_t scriptedIndex = 0;  // position + 1 in the World's scripted orders
    std::int32_t waitTicks = 0;
    const UnitType* buildType = nullptr;
    // Of work. What is reclaimed is a feature id, or minus a unit id.
    std::int32_t repairTarget = 0, helpTarget = 0, workTarget = 0, reclaimTarget = 0;
    Owned<ReclaimArea> reclaimArea;

    // Route
    std::uint64_t pathSerial = 0;  // token of the route it waits for; 0 = wants none
    bool reached = false;          // has been within 5 map units of the goal
    bool halted = false;           // brakes until the order layer acts
    bool segmentStarted = false;
    bool goalSnapped = false;  // x, z stand on whole cells, snappedGoalX and Z hold the goal as given
    Fixed segmentX, segmentZ;
    Fixed snappedGoalX, snappedGoalZ;
    std::int32_t arrivalRadius = 0;
    Owned<RetailRectGoal> rectGoal;
    Owned<RetailRingGoal> ringGoal;
    Owned<RetailParkState> goalArea;
    Owned<RetailFlightGoal> flightGoal;
    bool exitSet = false;  // the World moves the unit out of the way
    std::uint8_t padLanding = pad_landing::none;
    bool seekPoint = false, seekWard = false;
    Fixed exitX, exitZ;

    // Missions
    RetailMissionState missionA;
    std::uint32_t missionFlags = 0;
    RetailMissionState missionB{.stage = noCargoStage};  // pick-ups and drops
    std::uint32_t missionBFlags = 0;

    // Leash, zone and combat
    std::int32_t leashMode = leash_mode::none;
    RetailGroundPoint leashSaved;  // where it left its way for a fight
    std::int16_t postX = 0, postZ = 0;
    bool zoneAttack = false;
    bool approaching = false;
    std::uint16_t zoneRadius = 0;
    std::int16_t zoneX = 0, zoneZ = 0;
    std::int32_t settleStamp = -1;  // tick from which the unit may fire after it has stopped
    bool slotsArranged = false;     // the mission arranged the weapon slots itself
    std::uint8_t suppressSlot = 0;
    bool strikeMark = false;  // a bomber's goal moves with its target
    bool seekMark = false;    // a flyer that loses this target does not search for it
    std::int32_t suppressReach = 0;
    Fixed spotX, spotZ;            // point of a suppress, a strike or a search
    std::int32_t strafeState = 0;  // passes in the low 16 bits, side in bit 16
    Bam circleAngle = 0;
    Owned<AirRecord> airRecord;

    // As it was given
    std::uint32_t issueTick = 0;
    std::int32_t convoyId = -1;  // Orders that were given together share this and commandId.
    std::int32_t commandId = 0;
    Fixed moveGoalX, moveGoalZ;

    // Transport, air pad and flight station
    bool pickupLeg = false;
    std::int32_t goalMode = goal_mode::followsNothing;
    std::int32_t approachTries = 0;
    std::int32_t attachPiece = 0;
    Fixed attachOffset;
    std::int32_t dropCargo = 0;
    std::int32_t padId = 0;
    std::uint8_t stationState = station_state::none;
    std::int32_t stationWatchX = 0, stationWatchZ = 0;
    std::uint32_t stationWatchTick = 0;

    // Build, repair, reclaim
    Fixed siteX, siteZ;
    std::int32_t buildResume = 0;  // standing structure to go on with; negative once tried
    std::uint8_t siteRetries = 0;
    std::uint8_t approachRetries = 0;
    std::uint32_t siteNextTick = 0;
    std::int32_t reclaimProgress = 0;
    Bam reclaimFacing = 0;
    std::int32_t workState = 0;
};
static_assert(offsetof(Order, reclaimArea) == 64);

}  // namespace vh::sim
