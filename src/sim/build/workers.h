#pragma once

#include "sim/core/cells.h"
#include "sim/world/unit.h"

#include <cstdint>

// What builders have in common, whatever they work on.
namespace vh::sim {

class World;

namespace build {

// The way to the edge of the work: the order ends anywhere on the border of the cells, and is looked for from
// the middle of the far side.
void aimAtBorder(Order& order, const UnitType& walker, const CellRect& work);

// Asks for the way to the order's goal. Its mission hears how that goes.
void startApproach(World& world, Unit& unit, Order& order);

// Sets the id of the unit that the builder builds or helps to build, 0 for none, and restarts the watch for a
// builder that gets no nearer.
void workOn(Unit& builder, std::int32_t target);

// A builder that has arrived stands still, and the legs that led it here are done.
Order& stayForWork(World& world, Unit& builder);

// Interrupts an order because another has come first. It begins again when its turn comes.
void putOff(World& world, Unit& builder, Order& order);

// A flyer on its way to work rises first, and then forgets the point above its place.
bool hasTakenOff(const Unit& flyer, Order& order);

// Something of this type that stands, or could stand, at a point.
struct Placed {
    const UnitType& type;
    Fixed x, z;
};
inline Placed placed(const Unit& unit) { return {*unit.type, unit.x, unit.z}; }

// True when the work is within the builder's build distance. Both footprints count as circles, so that it
// does not matter from which side the builder comes.
bool withinBuildDistance(const Placed& builder, const Placed& work);

// How long a builder goes after a unit that it cannot catch up with.
constexpr std::int32_t chasePatience = 1800;  // ticks
inline bool isMoving(const Unit& unit) { return unit.speed != Fixed(); }
// True once the builder's script has unfolded its tools.
bool readyToWork(const World& world, const Unit& worker);

// Work cannot be done under a cloak, which comes back some time after.
constexpr std::uint32_t constructionReveals = 300, repairReveals = 150, reclaimReveals = 300,
                        takeOverReveals = 900;  // ticks

enum class WorkNotice {
    SiteOutOfReach,
    NoWay,
    Complete,
    CaptureFailed,
    NotCapturable,
    StillVapor,
    NotReclaimable,
    ReclamationFailed,
    TakingOver,
    Captured,
    UnitLimit,
    TooShallow,
    NoWayOut,
    SiteBlocked,
    NeverRoom
};
void say(World& world, const Unit& worker, WorkNotice notice);

}  // namespace build
}  // namespace vh::sim
