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
//
// Places are in map units, and an id of 0 means nobody.
struct alignas(64) Order {
    // What it is about. Of the kinds, order entry sets at most one.
    Fixed x, z;                 // The goal.
    std::int32_t targetId = 0;  // Whom it attacks, guards or picks up.
    bool base = false;          // False for a leg, which only leads to the order behind it.
    bool load = false, unload = false;
    bool groundDrop = false;  // An unload to which the transport drives.
    bool fight = false, patrol = false, guard = false;
    bool dgun = false;           // An attack with the commander's gun.
    bool autoAttack = false;     // An attack that the unit has begun by itself.
    bool flightMove = false;     // A flyer's way.
    bool groundMission = false;  // Carried out by the ground mission machine.
    bool suppress = false;       // Fires at a point on the ground, which is `spotX`.
    std::uint8_t airSuppress = air_suppress::none;
    bool capture = false, resurrect = false;
    // Put into the queue by the World: a repair seen on patrol, a guard's help for its ward, the way to the
    // next wreck in an area, and the way to where a suppress is in range.
    bool lookLeg = false, guardJob = false, areaLeg = false, suppressApproach = false;
    bool queuedPatrolPoint = false;   // Added to the queue by a player, it has not begun a patrol yet.
    bool flightGoalSet = false;       // A leg that only flies to `flightGoal`.
    bool waitAttack = false;          // Waits until a watched unit is hit.
    std::uint16_t scriptedIndex = 0;  // Its position among the World's scripted orders, from 1.
    std::int32_t waitTicks = 0;       // Left.
    const UnitType* buildType = nullptr;
    // Whom it repairs, whom it helps to build, which living unit it takes apart or over, and what it reclaims
    // or raises: a feature's id, or minus a unit's.
    std::int32_t repairTarget = 0, helpTarget = 0, workTarget = 0, reclaimTarget = 0;
    Owned<ReclaimArea> reclaimArea;

    // Its way. The goal is a point, unless one of the four areas is set.
    std::uint64_t pathSerial = 0;  // The token of the route that it waits for; 0 = it wants none.
    bool reached = false;          // It has been within 5 map units of the goal.
    bool halted = false;           // The unit brakes until the order layer acts.
    bool segmentStarted = false;   // `segmentX` is set.
    bool goalSnapped = false;  // x and z stand on whole cells, `snappedGoalX` and Z hold the goal as given.
    Fixed segmentX, segmentZ;  // Where this leg begins. The unit steers along the line from there.
    Fixed snappedGoalX, snappedGoalZ;
    std::int32_t arrivalRadius = 0;  // How far from the goal it may end.
    std::uint32_t shutInTick = 0;    // When friends were first found to bar its way; 0 = they have not been.
    Owned<RetailRectGoal> rectGoal;
    Owned<RetailRingGoal> ringGoal;
    Owned<RetailParkState> goalArea;
    Owned<RetailFlightGoal> flightGoal;
    bool exitSet = false;  // The World moves the unit out of the way, from `exitX`.
    std::uint8_t padLanding = pad_landing::none;
    bool seekPoint = false, seekWard = false;  // A flyer looks for a target or a ward that it has lost.
    Fixed exitX, exitZ;

    // How far its missions have come. The second one is for pick-ups and drops.
    RetailMissionState missionA;
    std::uint32_t missionFlags = 0;  // See mission_flag.
    RetailMissionState missionB{.stage = noCargoStage};
    std::uint32_t missionBFlags = 0;

    // The fights on its way, and how far they may lead.
    std::int32_t leashMode = leash_mode::none;
    RetailGroundPoint leashSaved;       // Where it left its way for the last one.
    std::int16_t postX = 0, postZ = 0;  // The place from which the leash is measured.
    bool zoneAttack = false;            // An attack that ends where the unit leaves this circle:
    std::uint16_t zoneRadius = 0;       // 0 = none.
    std::int16_t zoneX = 0, zoneZ = 0;
    bool approaching = false;        // It had to move to get its target into range.
    std::int32_t settleStamp = -1;   // The tick from which it may fire after it has stopped; -1 = it has not.
    bool slotsArranged = false;      // The mission has arranged the weapon slots itself.
    std::uint8_t suppressSlot = 0;   // Which of the type's script weapons fires at the point.
    std::int32_t suppressReach = 0;  // How near the next approach goes. Each goes a little nearer.
    bool strikeMark = false;         // A bomber's goal moves with its target.
    bool seekMark = false;           // A flyer that loses this target does not search for it.
    Fixed spotX, spotZ;              // The point of a suppress, a strike or a search.
    std::int32_t strafeState = 0;    // Useless passes in the low 16 bits, the side of the next in bit 16.
    Bam circleAngle = 0;             // Where a flyer is that circles its ward or a full air pad.
    Owned<AirRecord> airRecord;

    // As it was given.
    std::uint32_t issueTick = 0;
    std::int32_t convoyId = -1;  // Orders that were given together share this and `commandId`.
    std::int32_t commandId = 0;
    Fixed moveGoalX, moveGoalZ;  // A ground move's goal. Of a `lookLeg`, where the patrol was left.

    // Transports, air pads and flight stations.
    bool pickupLeg = false;  // It is told when its passenger cloaks.
    std::int32_t goalMode = goal_mode::followsNothing;
    std::int32_t approachTries = 0;
    std::int32_t attachPiece = 0;  // The piece that takes the cargo or the flyer,
    Fixed attachOffset;            // and how far that hangs below it.
    std::int32_t dropCargo = 0;    // The unit that is being set down.
    std::int32_t carrierId = 0;    // The air pad that it leads to, or the transport that has called the unit.
    std::uint8_t stationState = station_state::none;
    std::int32_t stationWatchX = 0, stationWatchZ = 0;  // Where the column was that the flyer escorts,
    std::uint32_t stationWatchTick = 0;                 // when it last got on.

    // Building and other work.
    Fixed siteX, siteZ;              // The middle of the site, or of what is worked on.
    std::int32_t buildResume = 0;    // A frame to go on with that stands there; negative once that was tried.
    std::uint8_t siteRetries = 0;    // How often the site was found blocked,
    std::uint32_t siteNextTick = 0;  // and when it is next looked at.
    std::uint8_t approachRetries = 0;  // How often it has set out in vain.
    Bam reclaimFacing = 0;             // The direction from the remains to the builder.
    std::int32_t remainsLeft = 0;      // Ticks of work until a wreck or feature is taken apart.
    std::int32_t strokePoints = 0;     // Hit points that each stroke takes off a living unit,
    std::int32_t captureTicks = 0;     // or the ticks that it takes to win it over. 0 = not measured yet.
    std::int32_t reclaimProgress = 0;  // Ticks of that work: of a capture in all, else since the last stroke.
};
static_assert(offsetof(Order, reclaimArea) == 64);

}  // namespace vh::sim
