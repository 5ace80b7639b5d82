#pragma once

#include "client/frame/world_point.h"
#include "sim/types/unit_type.h"
#include "sim/units/script_values.h"
#include "sim/world/unit.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vh::client {

// One queued order, as trails and panels show it. Coordinates are 16.16 world units.
struct RenderOrder {
    std::int32_t x = 0, z = 0;                // Its point, or the first corner of its area.
    std::int32_t requestX = 0, requestZ = 0;  // The point as the player gave it.
    std::int32_t x2 = 0, z2 = 0;              // The second corner of its area, or its building site.
    const sim::UnitType* buildType = nullptr;
    std::int32_t targetId = 0;
    std::int32_t reclaimTarget = 0;  // A feature id, or minus a unit id.
    std::int32_t repairTarget = 0;
    std::uint32_t issueTick = 0;

    bool shown = false;  // It was commanded. Legs of a route and jobs taken on the way are not shown.
    bool load = false, unload = false, fight = false, patrol = false, guard = false;
    bool resurrect = false, capture = false, dgun = false, suppress = false;
    bool autoAttack = false;  // The unit chose this target by itself.
    bool scripted = false;    // A stock job, or an order of a mission script: it has no place on the map.
    bool hasSpot = false;     // It reclaims the area from (x, z) to (x2, z2).
    bool hasSite = false;     // It builds at (x2, z2).
    bool inArea = false;      // The builder has reached its area and searches it.
    bool segment = false;     // No order of the World: a step that the expansion of a trail made up.
};

// The low two bits of UnitR::layer.
namespace unit_layer {
constexpr std::uint8_t held = 0, surface = 1, flying = 2;
}

// What a unit's script is told of the ground under it.
namespace occupy {
constexpr std::int32_t none = 0, wading = 1, floating = 2, submerged = 3, land = 4, air = 5;
}

// The record of one unit at one tick, with all that drawing, animation and the interface ask of it, so that
// none of them touches the World. The fields that every pass over all units reads stand first.
struct UnitR {
    const sim::UnitType* type = nullptr;  // Null: the slot holds no unit.
    std::int32_t id = 0;
    std::int32_t owner = 0;
    std::uint32_t stamp = 0;  // Of the frame that it was written for.

    // The pose at this tick and at the one before, in world units and radians.
    float x = 0, z = 0, heading = 0;
    float fromX = 0, fromZ = 0, fromHeading = 0;
    float deadSeconds = -1;  // Negative while it lives.
    float health = 0;
    std::int32_t carrierId = 0;     // The transport or air pad that holds it.
    std::int8_t carrierPiece = -1;  // The carrier's piece on which it rides; -1 inside, or not carried.
    bool interpolate = false;       // It is drawn on its way from the earlier pose.

    // What the viewer knows of it. With sharedView the other three stay false.
    bool sharedView = false, inSight = false, onRadar = false, sonar = false;

    bool underConstruction = false;
    bool building = false;      // Its own construction went on in this tick.
    bool buildStarted = false;  // Work on it has begun: a nanoframe, no longer a ghost.
    bool commandable = true;
    bool cloaked = false, cloakWanted = true;
    bool active = true;  // Switched on.
    bool autoRepair = false;
    bool corpseShown = false;  // It is dead, and its wreck lies there.

    // When the navigator lets two bodies swap places, each glides to its new one. The offset is added to the
    // pose; it began as swapBase, swapAge ticks ago.
    float swapX = 0, swapZ = 0, fromSwapX = 0, fromSwapZ = 0;
    float swapBaseX = 0, swapBaseZ = 0, swapAge = 8;

    // Motion. Angles have 16 bits; positions and velocities are 16.16 world units, and the same a tick.
    std::int32_t fixX = 0, fixY = 0, fixZ = 0;  // y is the flight height of aircraft, else the ground's.
    std::int32_t velX = 0, velZ = 0;
    std::uint16_t headingBam = 0;
    std::int16_t pitch = 0, roll = 0;
    std::uint8_t layer = unit_layer::surface;
    bool moving = false;     // Its speed is not zero.
    bool busy = false;       // It lives, and creeps at least or has orders.
    bool fast = false;       // It lives and makes more than a tenth of a world unit a tick.
    bool holdStill = false;  // Blocked, or held in place by a fight: its legs stand.
    float speed = 0;         // World units a second.
    float altitude = 0;      // Flight height in world units.
    float strideScale = 1;   // The share of its top speed at which its legs should walk.
    std::int32_t speedPercent = 0;
    std::int32_t turnRate = 0;  // The turn that it still wants to make.
    std::int32_t moveRate = 0;  // 0 stands, 1 to 3 are its bands of speed.
    std::int32_t sfxOccupy = occupy::none;
    std::int32_t takeoffCount = 0, landingCount = 0;

    // Work. Targets are unit ids, 0 for none, unless said otherwise.
    std::int32_t helpTarget = 0;     // The site at which a builder works.
    std::int32_t buildTarget = 0;    // What a factory is making; 0 as soon as that is finished.
    std::int32_t reclaimTarget = 0;  // A feature id, or minus a unit id.
    std::int32_t repairTarget = 0;
    std::int32_t nanoTarget = 0;  // What it resurrects: a feature id, or minus a unit id.
    std::int32_t orderUnit = 0;   // The unit on which its current order works.
    std::int32_t yardId = 0;      // The factory in which it is being built.
    bool targetBuilding = false;  // Its site or product grew in this tick.
    bool working = false;         // It sprays.
    bool yardOpen = false;
    std::uint64_t emitCount = 0;  // Pulses of spray so far.
    float workSeconds = 0;        // A factory's time on its product.
    float buildLeft = 0;          // The share of its own construction that is still to do.
    sim::RetailGetUnit script;    // What its script reads with GET.

    // For the interface.
    std::int32_t kills = 0;
    float energyMade = 0, metalMade = 0, energyUsed = 0, metalUsed = 0;  // At the last settlement.
    std::int8_t squad = 0;                                               // Negative: moves as a formation.
    std::int32_t stance = 1;
    std::uint8_t moveOrders = 2, fireOrders = 2;
    std::int32_t stock = 0, stockQueued = 0;  // Missiles that are ready, and ordered.
    float stockProgress = 0;                  // Of the one that is being made, 0 to 1.
    float waitSeconds = 0;                    // It is paralysed for so long.
    float selfDestructSeconds = -1;           // Negative without a countdown.
    bool disco = false, headbang = false;
    const sim::UnitType* producing = nullptr;  // The type that a factory repeats.
    std::string displayName;                   // Given by a scenario; else empty.
    std::vector<std::int32_t> passengers;

    // Empty for units that the viewer may not look into.
    std::vector<const sim::UnitType*> buildQueue;
    std::vector<RenderOrder> orders, rallyOrders;
    bool hasDestination = false;
    float destX = 0, destZ = 0;

    // Death and wreck.
    std::uint8_t deathKind = 1, deathSeverity = 0;
    std::int32_t corpseFrom = 0;  // Ticks after its death from which the wreck is shown.
    std::int32_t corpseDef = -1;  // Into MatchFacts::featTypes; of a living unit, what it would leave.
    std::int32_t corpseCellX = 0, corpseCellZ = 0, corpseFootX = 0, corpseFootZ = 0;
    bool corpseGone = false;
    bool hasSink = false;  // The wreck goes down in water and is now at the height sinkDepth.
    std::uint8_t sinkAlpha = 255, fadeAlpha = 255;
    float sinkDepth = 0;
    float fadeSink = 0;  // How far a wreck has sunk into the ground in its last two seconds.

    bool alive() const { return deadSeconds < 0; }
    bool stowed() const { return carrierId != 0 && carrierPiece < 0; }  // Inside a transport, not on a pad.
    bool present() const { return type && alive() && !stowed(); }
    // The wreck of an aircraft lies like any other.
    bool hasWings() const { return type->canFly && !corpseShown; }
    WorldPoint point() const { return {x, z}; }
};

}  // namespace vh::client
