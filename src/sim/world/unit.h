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

// Where and how far one unit sees, as the sight planes hold it.
struct RetailSightFootprint {
    std::int16_t cellX = -1, cellY = -1;  // The sight cell of the eye.
    std::int16_t eyeHeight = 0;
    std::int16_t sightRange = 0;  // Map units, times sightScale.
    std::uint8_t modelTop = 0;    // Map units.
    bool applied = false;         // The planes count it.
    bool trueSight = false;       // It casts rays, and is no disc.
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
//
// Unless it says more, a field named `...Tick` or `...Until` is a time on the World's clock, a field in Fixed
// or without a unit counts map units, and an id of 0 means nobody.

struct TerrainFlag {
    static constexpr std::uint16_t OnRoad = 0x800;     // The whole footprint is on a road.
    static constexpr std::uint16_t BelowSea = 0x1000;  // The ground under it is below the sea.
};

// Bits of UnitMotion::stampFlags. The lowest two say where the body is stamped, the others whether its cells
// are contended.
namespace stamp_flag {
constexpr std::uint8_t placeBits = 3, onPlane = 1, offPlane = 3, overlapped = 4, lost = 8;
}

// How the body moves and which ground it holds.
struct UnitMotion {
    std::int32_t turnDelta = 0;  // The change of heading that is still wanted, a signed 16-bit angle.
    std::uint16_t terrainFlags = 0;
    std::int16_t pitch = 0, roll = 0;     // With the ground.
    std::int32_t blockedSteps = 0;        // How many cells in a row it could not enter, at most 2.
    std::uint32_t lastStepTick = 0;       // When it last moved at all.
    std::uint32_t bodyMovedTick = 0;      // When it last entered other cells.
    std::uint32_t queueMovedTick = 0;     // The same of the friend furthest in front, when it last met any.
    bool shortLead = false;               // Hemmed in, it aims at a near point of its route.
    std::uint8_t speedStep = 0;           // What a ship found ahead: 0 full speed, 1 and 2 a third less each.
    std::uint32_t nextProbeTick = 0;      // When it next looks ahead for those two.
    std::int16_t stampX = 0, stampZ = 0;  // The cells that the ground plane holds for it
    std::uint8_t stampW = 0, stampH = 0;  // begin here and reach this far.
    std::int16_t stampBlockX = 0, stampBlockZ = 0;  // The block of 128 map units that they are filed under.
    std::uint8_t stampFlags = 0;
    std::uint32_t stampSerial = 0;  // New in each block. Of two who wait for a cell there, the later gets it.
    Bam headingAtTickStart = 0;
    bool rirozoStill = false;       // It has got nowhere for a while, so its body keeps its heading.
    std::uint8_t headwayTicks = 0;  // How long the present look at its course has lasted.
    bool headwayLoop = false;       // That course goes in circles.
    std::uint16_t randomPhase = 0;  // Keeps the ships of a fleet from rocking as one.
    bool engaged = false;           // A fight or a transport step holds it in place.
    std::uint32_t jumpedTick = 0;   // When it last changed places with others, which the client draws.
};

// Values of Unit::flightState. Units that cannot fly are always on the ground.
namespace flight_state {
constexpr std::uint8_t onPad = 0, onGround = 1, airborne = 2;
}

struct UnitFlight {
    RetailFlightVector velocity;                // A tick.
    std::array<std::int32_t, 3> attitudeSum{};  // Decayed sum of velocity changes: how the body leans.
    RetailFlightSteer flightSteer;
    std::int32_t flightBlockX = 0, flightBlockZ = 0;  // The block of 128 map units that it flew into last.
    Owned<RetailFlightGoal> retainedGoal;             // Kept after the last order has ended.
    std::int16_t airCellX = -9999, airCellZ = -9999;  // Where the cells begin that it holds of the air.
    bool airContested = false;                        // Others wait for some of them.
    bool airPartial = false;                          // It waits for some that others hold.
    Owned<IdleLanding> idleLanding;

    // On the ground it may lie where others want to go. They ask it to hover for a while.
    bool liftRequested = false;
    std::uint32_t liftRequestTick = 0;    // When it was first asked,
    std::uint32_t liftDeadline = 0;       // until when it stays up,
    std::uint32_t liftCooldownUntil = 0;  // and when it can be asked again.
    Fixed liftSpotX, liftSpotZ;           // Where it lay.
    // Told to hold its place, it rises there when it can only fire from above.
    bool holdLift = false;
    std::uint32_t holdLiftUntil = 0;
    Fixed holdX, holdZ;

    bool autoRepair = false;      // It flies to an air pad when it is damaged,
    bool autoRepairSent = false;  // and has set out in this tick.
    Fixed autoRepairHold;         // Its health when a player stopped such a trip. It goes again below that.
    std::uint32_t takeoffCount = 0, landingCount = 0;  // The client replays both.
};

struct UnitTransport {
    std::vector<std::int32_t> attached;  // Newest first. May hold units that have left: ask their carrierId.
    std::uint32_t weaponsOnlyUntil = 0;  // Set down a moment ago, it fires but does not move yet.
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
    std::uint32_t sentTick =
        neverTick;  // When its last move was ordered: the same for all who were sent along.
    // What it gives to those it builds; -1 = nothing.
    std::int8_t outputStance = -1, outputMoveOrder = -1, outputFireOrder = -1;
    std::vector<Order> rallyOrders;
};

// What a unit does between its orders, and what a guard remembers of its ward.
struct UnitMissions {
    bool standbyActive = false;  // It has nothing to do, and runs this mission:
    RetailMissionState standby;
    std::uint32_t standbyFlags = 0;

    std::uint32_t guardNextTick = 0;  // When the guard next looks after its ward.
    std::uint32_t wardHitSeen = 0;    // The ward's lastHitTick for which it has answered.
    // A building site to which it found no way, for which ward, and where that ward was then.
    std::int32_t guardJobTarget = 0, guardJobWard = 0, guardJobWardX = 0, guardJobWardZ = 0;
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
    std::uint8_t slotAuto = allSlots;  // A bit for each slot that chooses its own targets.
    std::uint8_t slotManualKind = automatic;
    std::uint8_t slotPointMask = 0;  // A bit for each slot that aims at its `slotPoint`.
    // Of this tick: whether anything left a barrel, which slots began a salvo, and which fired any part of
    // it.
    bool firedThisTick = false;
    std::uint32_t firedMask = 0, shotMask = 0;
    std::array<std::int32_t, weaponSlots> reloadLeft{};  // Ticks until the slot may fire.
    std::int32_t facingWish = -1;   // The heading that the weapons ask a standing unit to take; -1 = none.
    std::int32_t scriptTarget = 0;  // Whom the slots that follow orders are to fire at.
    std::array<std::int16_t, weaponSlots> aimHeading{}, aimPitch{};  // What the script was last asked for.
    std::array<std::uint16_t, weaponSlots> aimFlags{};
    std::array<std::int32_t, weaponSlots> barrelOffset{};  // From muzzle to pivot, and a quarter more.
    std::array<std::uint8_t, weaponSlots> stockpile{};     // Missiles that are ready.
    std::array<StockJob, weaponSlots> stockJobs{};
    RetailWeaponAnimations weaponAnims;  // A turn as a rule reads only the count, and nothing behind it.
    std::array<RetailGroundPoint, weaponSlots> slotPoint{};
};

// A target that hills keep covering: after a few blocked shots the unit looks for another place.
struct UnitBlocked {
    std::int32_t noArcTargetId = 0;
    std::uint8_t noArcCount = 0;        // Shots in a row that something stopped for good.
    std::uint8_t repositionCount = 0;   // How often it has moved for this target.
    std::uint8_t repositionFailed = 0;  // 1 when it last found no better place.
    // Where both were at the last one.
    std::int16_t noArcShooterX = 0, noArcShooterZ = 0, noArcTargetX = 0, noArcTargetZ = 0;
};

struct UnitHits {
    std::int32_t lastHitTick = 0, lastAttackerId = 0, lastAttackerOwner = -1;
    std::uint8_t lastDamageKind = 0;  // See combat::damage_kind.
    std::int32_t paralysis = 0;       // Points that have not been turned into ticks yet.
    float armourFactor = 1.0f;        // Damage taken is divided by it.
    float damageFactor = 1.0f;        // Damage dealt is multiplied by it.
    std::uint16_t kills = 0;
    std::int32_t selfDestructTimer = -1;  // Ticks left; -1 = not lit, and below that see tickSelfDestruct.
};

// A builder at work.
struct UnitWork {
    std::int32_t buildTarget = 0, repairTarget = 0;
    std::int32_t reclaimTarget = 0;  // A feature's id, or minus a unit's.
    bool workAnimOn = false;         // Its script has been told to start building.
    bool workedThisTick = false;
    // How long it has come no nearer to its work, and how near it has come. A fighter uses them too: see
    // orders/chase.h.
    std::int32_t workStallTicks = 0, workBestDistance = neverTick;
    std::int32_t hoverWorkTarget = 0;   // A flyer's: the site that it circles,
    Owned<RetailFlightGoal> hoverGoal;  // and where it flies on that circle.
    std::int32_t abilityTarget = 0;     // A corpse that it raises, as in `reclaimTarget`.
    bool abilityFlag = false;           // It has begun,
    std::int32_t abilityTime = 0;       // and needs this many ticks more.
    std::uint32_t sprayPulses = 0;      // So far. The client sprays for each new one.
};

// A unit that is being built.
struct UnitSite {
    float buildLeft = 1.0f;     // Of 1.
    bool buildStarted = false;  // Somebody has paid for some of it. Until then `buildLeft` means nothing.
    bool helped = false;        // More than its first builder have worked on it, who can no longer remove it.
    bool siteWorked = false;    // Somebody works on it in this tick,
    bool siteWorkedLate = false;    // or did so in the last one after its own turn.
    bool decayAllowed = true;       // Left alone, it falls apart
    RetailMissionState decayState;  // a little at each `wakeTick`.
    std::int32_t yardHostId = 0;    // The factory that makes it,
    std::int8_t buildPiece = -1;    // and the piece of that on which it stands; -1 = none.
};

struct UnitFactory {
    std::vector<const UnitType*> productionQueue;  // The first is the one in production.
    const UnitType* repeatType = nullptr;
    std::int32_t childId = 0;          // The unit in production,
    std::int32_t productionTicks = 0;  // the work done on it,
    std::uint16_t yardCounter = 0;     // and what that leaves of a tick, in 1/65536.
    bool limitSaid = false;            // Its player knows that it waits because of the unit limit.
    std::int32_t lastProducedId = 0;

    // Somebody stands where the next unit is to appear. All who are in the way are asked to leave.
    std::uint32_t doorUntil = 0;              // When it next tries.
    std::uint32_t doorCycle = 0;              // Odd while the door is open. Each unit begins a new cycle.
    std::int32_t doorX = 0, doorZ = 0;        // Where the next unit is to appear.
    std::int32_t doorDirX = 0, doorDirZ = 0;  // From the middle of the factory to there,
    bool doorDirSet = false;                  // once it has made one.

    // Of every unit, whatever its kind: the factory that made it, and which one last sent it out of its way,
    // in which cycle.
    std::int32_t producedBy = 0;
    std::int32_t doorMovedBy = 0;
    std::uint32_t doorMoveCycle = 0;

    void forgetChild() {
        childId = productionTicks = yardCounter = 0;
        limitSaid = false;
    }
};

// What a unit has made and used since the last settlement. The client shows the period before, in `last...`.
struct UnitAccount {
    float energyMade = 0;
    float energyUsed = 0;       // With what it would have used if it had not stood still.
    float energyDemand = 0;     // What the store is to pay,
    float energyShortfall = 0;  // and what it still owes. Meanwhile the unit's work stands still.
    float lastEnergyMade = 0, lastEnergyUsed = 0;
    float metalMade = 0, metalUsed = 0, metalDemand = 0, metalShortfall = 0, lastMetalMade = 0,
          lastMetalUsed = 0;
    float metalRate = 0;  // What it extracts in a period; 0 = not computed yet.
};

struct UnitSight {
    RetailSightFootprint viewFootprint;     // What it sees now,
    std::int8_t viewOwner = -1;             // for which player it was counted,
    std::uint16_t viewMask = 0;             // and for whom besides, a bit for each.
    RetailSightFootprint exploreFootprint;  // Where it last explored the map.
    bool cloakWanted = false;
    std::uint32_t cloakBlockedUntil = 0;  // It has been seen, or has given itself away.
};

// Values of UnitDeath::deathCause.
namespace death_cause {
constexpr std::uint8_t killed = 1, selfDestruct = 5, carrierLost = 8, becameFeature = 9, givenUp = 11,
                       script = 13, reclaimed = 16;
}

// What remains to be done for a dead unit. Its times are values of Unit::deathAge.
struct UnitDeath {
    bool deathBegun = false;  // Its script plays.
    std::uint8_t deathCause = 0;
    std::uint8_t wreckSeverity = 0;       // Percent. 0 leaves nothing at all.
    bool uncounted = false;               // Its player's numbers are without it.
    bool lossReported = false;            // The mission's script knows, or need not know.
    Fixed overkill;                       // Damage beyond its last hit point.
    std::int32_t deathScriptEnd = 0;      // neverTick while the script runs.
    std::int32_t corpseTick = neverTick;  // When the wreck is gone.
    bool corpseAllowed = false;           // It leaves a wreck,
    std::int32_t corpseFeature = -1;      // of this type,
    bool corpseGone = false;              // which somebody has taken or broken.
};

// ---------------------------------------------------------------------------------------------------------

// The loops that visit every unit every tick look at a few fields and skip most units. Those fields fill the
// first cache line, so that a skipped unit costs one line, whatever the size of the record. A unit's turn
// needs the next eight as well: a big battle waits for memory, so what few turns ask for stands behind them.
struct alignas(64) Unit {
    std::int32_t id = 0;
    std::int32_t owner = 0;
    const UnitType* type = nullptr;  // Null: there is no unit, and every pass skips it.
    Fixed x, z;                      // The centre of the footprint.
    Fixed groundHeight;              // Of a ground unit. `heightOf` knows which of the two counts.
    Fixed flightHeight;              // Of a flyer, on the ground too.
    Fixed health;
    std::int32_t deathAge = -1;  // Ticks since it died; negative while it lives.
    std::int32_t carrierId = 0;  // The transport or air pad that holds it.
    std::int32_t heading = 0;    // 0 to 65535.
    Fixed speed;                 // A tick; of a flyer the length of its velocity.
    Fixed maxSpeed;              // Its own: no two units of a type are quite equally fast.
    std::uint8_t flightState = flight_state::onGround;
    bool underConstruction = false;
    bool cloaked = false;
    bool activated = false;         // Counts only without a script, see isOn.
    bool selectable = true;         // False while a mission's script has it in hand.
    std::int8_t carrierPiece = -1;  // The carrier's piece on which it sits; -1 = inside, or not carried.
    std::int8_t squad = 0;          // Its player's number for it. Negative: it moves as a formation.
    std::int8_t aiGroup = 0;        // The same of a computer player.

    std::vector<Order> orders;         // The current one is the first with `base` set, see currentOrder.
    std::uint32_t pendingEvents = 0;   // Bits of mission_event that no mission has taken yet.
    std::int32_t paralysisTicks = 0;   // Left.
    std::int32_t lastSearchTick = -1;  // -1 asks for a route at once, 0 may ask, else the last search.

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
