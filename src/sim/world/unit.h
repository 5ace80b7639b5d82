#pragma once

#include "sim/core/owned.h"
#include "sim/world/order.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <string>
#include <vector>

namespace vh::sim {

constexpr std::int32_t neverTick = std::numeric_limits<std::int32_t>::max();
constexpr int weaponSlots = 3;
constexpr int specialPlayer = 10;  // owner of units that belong to no seat
constexpr int playerSlots = 11;

// What the sight planes hold for one unit.
struct RetailSightFootprint {
    std::int16_t cellX = -1, cellY = -1;
    std::int16_t eyeHeight = 0;
    std::int16_t sightRange = 0;  // map units, times sightScale
    std::uint8_t modelTop = 0;
    bool applied = false;
    bool trueSight = false;  // rays, not a disc
    std::uint8_t sightScale = 1;
    bool operator==(const RetailSightFootprint&) const = default;
};

// Things the client shows: a turret aims, fires, is hit.
struct RetailWeaponAnimation {
    enum class Kind : std::uint8_t { Aim = 0, Fire = 1, TargetCleared = 2, Hit = 4 };
    Kind kind = Kind::Aim;
    std::uint8_t slot = 0;
    std::uint16_t value1 = 0, value2 = 0;
};
// Most units have a few events a tick and none on the next: nine need no allocation.
struct RetailWeaponAnimations {
    std::uint64_t count = 0;
    std::array<RetailWeaponAnimation, 9> first{};
    std::vector<RetailWeaponAnimation> more;

    void add(const RetailWeaponAnimation& event) {
        if (count < first.size()) {
            first[count] = event;
        } else {
            more.push_back(event);
        }
        ++count;
    }
};

// ---------------------------------------------------------------------------------------------------------
// The concerns of a unit, each owned by the subsystem that moves, arms or builds it.

struct TerrainFlag {
    static constexpr std::uint16_t OnRoad = 0x800;     // The whole footprint is on a road.
    static constexpr std::uint16_t BelowSea = 0x1000;  // The ground under it is below the sea.
};

// Bits of UnitMotion::stampFlags. The lowest two say where the body is stamped, the others whether its cells
// are contended.
namespace stamp_flag {
constexpr std::uint8_t placeBits = 3, onPlane = 1, offPlane = 3, overlapped = 4, lost = 8;
}

struct UnitMotion {
    std::int32_t turnDelta = 0;  // signed 16-bit heading change still wanted
    std::uint16_t terrainFlags = 0;
    std::int16_t pitch = 0, roll = 0;
    std::int32_t blockedSteps = 0;  // refused cell changes in a row, at most 2
    std::uint32_t lastStepTick = 0;
    std::uint32_t bodyMovedTick = 0;   // when the body last left its cells
    std::uint32_t queueMovedTick = 0;  // the same of the friend furthest in front, when it last met any
    std::uint8_t shortLead = 0,
                 speedStep = 0;  // what the probes ahead found: 0 full speed, 1 and 2 a third less each
    std::uint32_t nextProbeTick = 0;
    std::int16_t stampX = 0, stampZ = 0, stampBlockX = 0,
                 stampBlockZ = 0;  // cells the ground plane holds for it
    std::uint8_t stampW = 0, stampH = 0;
    std::uint8_t stampFlags = 0;
    std::uint32_t stampSerial = 0;
    Bam headingAtTickStart = 0;
    bool rirozoStill = false;
    std::uint8_t headwayTicks = 0;
    bool headwayLoop = false;
    std::uint16_t randomPhase = 0;
    bool engaged = false;  // held in place by a fight or a transport step
    std::uint32_t jumpedTick =
        0;  // when it last changed places with others, which the client draws; 0 = never
};

// Values of Unit::flightState. Units that cannot fly are always on the ground.
namespace flight_state {
constexpr std::uint8_t onPad = 0, onGround = 1, airborne = 2;
}

struct UnitFlight {
    RetailFlightVector velocity;
    std::array<std::int32_t, 3> attitudeSum{};  // decayed sum of velocity changes: how the body leans
    RetailFlightSteer flightSteer;
    std::int32_t flightBlockX = 0, flightBlockZ = 0;
    Owned<RetailFlightGoal> retainedGoal;  // kept after the last order ended
    std::int16_t airCellX = -9999, airCellZ = -9999;
    bool airContested = false, airPartial = false;
    Owned<IdleLanding> idleLanding;
    bool liftRequested = false;
    std::uint32_t liftDeadline = 0, liftCooldownUntil = 0, liftRequestTick = 0;
    Fixed liftSpotX, liftSpotZ;
    bool holdLift = false;
    std::uint32_t holdLiftUntil = 0;
    Fixed holdX, holdZ;
    bool autoRepair = false, autoRepairSent = false;
    Fixed autoRepairHold;  // health at which a stopped repair trip is not begun again; 0 = none
    std::uint32_t takeoffCount = 0, landingCount = 0;  // the client replays both
};

struct UnitTransport {
    std::vector<std::int32_t> attached;  // newest first; may hold units that have left, ask their carrierId
    std::uint32_t weaponsOnlyUntil = 0;
};

// How far a unit leaves its post for a fight, and when it fires without being told.
namespace move_order {
constexpr std::uint8_t holds = 0, manoeuvres = 1, roams = 2;
}
namespace fire_order {
constexpr std::uint8_t holds = 0, returns = 1, atWill = 2;
}

// A stance sets both orders at once. Commands carry these numbers; `forget` makes a factory hand on none.
namespace stance {
constexpr std::int32_t aggressive = 0, holdsPost = 1, holdsFire = 2, forget = 3;
}

struct UnitStanding {
    std::uint8_t moveOrder = move_order::manoeuvres, fireOrder = fire_order::atWill;
    std::int32_t stance = stance::aggressive;
    std::int8_t outputStance = -1, outputMoveOrder = -1,
                outputFireOrder = -1;  // for what it builds; -1 = none
    std::vector<Order> rallyOrders;    // handed on to what it builds
};

struct UnitMissions {
    RetailMissionState standby;
    std::uint32_t standbyFlags = 0;
    bool standbyActive = false;
    std::uint32_t guardNextTick = 0, wardHitSeen = 0;
    std::int32_t guardJobTarget = 0, guardJobWard = 0, guardJobWardX = 0,
                 guardJobWardZ = 0;  // job that had no path
};

// Bits of UnitWeapons::aimFlags: the script has been asked to aim, and it has reported that it has.
namespace aim_flag {
constexpr std::uint16_t asked = 1, aimed = 2;
}
// Values of UnitWeapons::slotManualKind: what keeps the slots from choosing their own targets.
enum SlotControl : std::uint8_t { automatic, ordered, working, disabled };
constexpr std::uint8_t allSlots = (1 << weaponSlots) - 1;

// The missiles that a slot is to build. They are built beside the unit's orders, whatever those are.
struct StockJob {
    std::int32_t queued = 0;    // With the one that is being built.
    std::int32_t progress = 0;  // Ticks of the weapon's reload time that have been paid for.
    std::uint32_t wakeTick = 0;
};

struct UnitWeapons {
    std::array<std::int32_t, weaponSlots> slotTarget{};
    std::uint8_t slotAuto = allSlots;  // bit per slot: picks its own targets
    std::uint8_t slotManualKind = automatic;
    std::uint8_t slotPointMask = 0;  // slots that aim at slotPoint
    bool firedThisTick = false;
    std::uint32_t firedMask = 0, shotMask = 0;
    std::array<std::int32_t, weaponSlots> reloadLeft{};  // ticks until the slot may fire
    std::int32_t facingWish = -1;                        // heading the weapons ask a standing unit to take
    std::int32_t scriptTarget = 0;
    std::array<std::int16_t, weaponSlots> aimHeading{}, aimPitch{};
    std::array<std::uint16_t, weaponSlots> aimFlags{};
    std::array<std::int32_t, weaponSlots> barrelOffset{};  // muzzle to pivot, and a quarter more
    std::array<std::uint8_t, weaponSlots> stockpile{};
    std::array<StockJob, weaponSlots> stockJobs{};
    RetailWeaponAnimations weaponAnims;  // A turn as a rule reads only the count, and nothing behind it.
    std::array<RetailGroundPoint, weaponSlots> slotPoint{};
};

// A target that hills keep covering: after a few blocked shots the unit looks for another place.
struct UnitBlocked {
    std::int32_t noArcTargetId = 0;
    std::uint8_t noArcCount = 0, repositionCount = 0, repositionFailed = 0;
    std::int16_t noArcShooterX = 0, noArcShooterZ = 0, noArcTargetX = 0, noArcTargetZ = 0;
};

struct UnitHits {
    std::int32_t lastHitTick = 0, lastAttackerId = 0, lastAttackerOwner = -1;
    std::uint8_t lastDamageKind = 0;
    std::int32_t paralysis = 0;  // points not yet turned into ticks
    float armourFactor = 1.0f;   // damage taken is divided by it
    float damageFactor = 1.0f;   // damage dealt is multiplied by it
    std::uint16_t kills = 0;
    std::int32_t selfDestructTimer = -1;
};

// A builder at work.
struct UnitWork {
    std::int32_t buildTarget = 0, repairTarget = 0;
    std::int32_t reclaimTarget = 0;  // feature id, or minus a unit id
    bool workAnimOn = false, workedThisTick = false;
    std::int32_t workStallTicks = 0, workBestDistance = neverTick;  // of a fighter too, see orders/chase.h
    std::int32_t hoverWorkTarget = 0;
    Owned<RetailFlightGoal> hoverGoal;
    std::int32_t abilityTarget = 0;  // resurrection: a corpse's unit id, or minus a feature id
    bool abilityFlag = false;
    std::int32_t abilityTime = 0;
    std::uint32_t sprayPulses = 0;  // so far; the client sprays for each new one
};

// A unit that is being built.
struct UnitSite {
    float buildLeft = 1.0f;
    bool buildStarted = false;
    bool helped = false;  // its builder's cancel no longer removes it
    bool siteWorked = false, siteWorkedLate = false;
    bool decayAllowed = true;
    RetailMissionState decayState;
    std::int32_t yardHostId = 0;
    std::int8_t buildPiece = -1;
};

struct UnitFactory {
    std::vector<const UnitType*> productionQueue;
    const UnitType* repeatType = nullptr;
    std::int32_t childId = 0;  // in production
    std::int32_t productionTicks = 0;
    std::uint16_t yardCounter = 0;
    std::int32_t lastProducedId = 0;
    std::uint32_t doorUntil = 0, doorCycle = 0;  // the cycle is odd while the door is open
    std::int32_t doorX = 0, doorZ = 0, doorDirX = 0, doorDirZ = 0;
    bool doorDirSet = false;
    std::int32_t producedBy = 0;
    std::int32_t doorMovedBy = 0;
    std::uint32_t doorMoveCycle = 0;

    void forgetChild() { childId = productionTicks = yardCounter = 0; }
};

// What a unit has made and used since the last settlement. The client shows the period before, in `last...`.
struct UnitAccount {
    float energyMade = 0, energyUsed = 0, energyDemand = 0, energyShortfall = 0, lastEnergyMade = 0,
          lastEnergyUsed = 0;
    float metalMade = 0, metalUsed = 0, metalDemand = 0, metalShortfall = 0, lastMetalMade = 0,
          lastMetalUsed = 0;
    float metalRate = 0;  // extraction per settlement; 0 = not computed yet
};

struct UnitSight {
    RetailSightFootprint viewFootprint;
    std::int8_t viewOwner = -1;
    std::uint16_t viewMask = 0;
    RetailSightFootprint exploreFootprint;
    bool cloakWanted = false;
    std::uint32_t cloakBlockedUntil = 0;
};

// Values of UnitDeath::deathCause.
namespace death_cause {
constexpr std::uint8_t killed = 1, selfDestruct = 5, carrierLost = 8, becameFeature = 9, givenUp = 11,
                       script = 13, reclaimed = 16;
}

// What remains to be done for a dead unit. Its times are values of Unit::deathAge.
struct UnitDeath {
    bool deathBegun = false;
    std::uint8_t deathCause = 0;
    std::uint8_t wreckSeverity = 0;  // percent
    bool uncounted = false, lossReported = false;
    Fixed overkill;
    std::int32_t deathScriptEnd = 0;  // neverTick while the script runs
    std::int32_t corpseTick = neverTick;
    bool corpseAllowed = false, corpseGone = false;
    std::int32_t corpseFeature = -1;
};

// ---------------------------------------------------------------------------------------------------------

// The loops that visit every unit every tick look at a few fields and skip most units. Those fields fill the
// first cache line, so that a skipped unit costs one line, whatever the size of the record. A unit's turn
// needs the next eight as well: a big battle waits for memory, so what few turns ask for stands behind them.
struct alignas(64) Unit {
    std::int32_t id = 0;
    std::int32_t owner = 0;
    const UnitType* type = nullptr;  // null: no unit, every pass skips it
    Fixed x, z;                      // centre of the footprint
    Fixed groundHeight;
    Fixed flightHeight;
    Fixed health;
    std::int32_t deathAge = -1;  // ticks since it died; negative while alive
    std::int32_t carrierId = 0;  // transport or air pad that holds it
    std::int32_t heading = 0;    // 0 to 65535
    Fixed speed;                 // a tick; for a flyer the length of its velocity
    Fixed maxSpeed;              // its own: no two units of a type are quite equally fast
    std::uint8_t flightState = flight_state::onGround;
    bool underConstruction = false;
    bool cloaked = false;
    bool activated = false;  // counts only without a script, see isOn
    bool selectable = true;
    std::int8_t carrierPiece = -1;  // -1 = inside, or not carried
    std::int8_t squad = 0;          // negative: moves as a formation
    std::int8_t aiGroup = 0;

    std::vector<Order> orders;
    std::uint32_t pendingEvents = 0;
    std::int32_t paralysisTicks = 0;
    std::int32_t lastSearchTick = -1;  // -1 asks for a route at once, 0 may ask, else the last search

    // What the turn of every ground unit asks about.
    UnitMotion motion;
    UnitHits hits;
    UnitSight sight;
    UnitMissions missions;
    UnitStanding standing;
    UnitTransport transport;
    UnitSite site;
    UnitWork work;
    UnitWeapons weapons;

    // What only some kinds of units have to do with, or few moments of their lives.
    UnitFactory factory;
    UnitAccount account;
    UnitBlocked blocked;
    UnitFlight flight;
    UnitDeath death;
    std::string scenarioName;

    bool alive() const { return deathAge < 0; }
};
static_assert(offsetof(Unit, orders) == 64);

}  // namespace vh::sim
