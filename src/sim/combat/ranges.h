#pragma once

#include "sim/world/tick_output.h"
#include "sim/world/unit.h"

// Whether a weapon can hit from where its unit stands, or from another place. Nothing here changes anything.
namespace vh::sim {

class World;
struct Weapon;

namespace combat {

// Flies in an arc that it cannot leave: it passes over what stands in the way, and not every arc arrives.
bool fliesInArc(const Weapon& weapon);
bool ballisticInRange(const World& world, const Point3& from, const Unit& target, const Weapon& weapon);

bool slotInRange(const World& world, const Unit& shooter, const Unit& target, int slot);
// True when the target is in range and on the weapon's side of the water's surface.
bool vhWeaponReach(const World& world, const Unit& shooter, const Unit& target, int slot);
bool vhRangeGate(const World& world, const Unit& shooter, const Point3& point, const Weapon& weapon);
bool slotReachesPoint(const World& world, const Unit& shooter, const Point3& point, int slot);

// Buildings and wrecks that stand between a place and a target, for shots that they can stop.
bool needsClearLine(const UnitType& shooter, const Weapon& weapon, const UnitType& target);
// True when it is the grid of the ships that says what stands between the two.
bool firesOverWater(const UnitType& shooter, const UnitType& target);
bool combatLineOfSight(const World& world, const UnitType& type, Fixed x, Fixed z, const Unit& target);
// True when at least three shots at this target were blocked, and neither unit has since moved more than 16
// map units along either axis. The next shot would most likely be blocked too.
bool shotBlockedHere(const Unit& shooter, const Unit& target);
bool slotClearShot(const World& world, const Unit& shooter, const Unit& target, int slot);

bool isSubmerged(const World& world, const Unit& unit);
// True when a torpedo can get to the target.
bool swimsTo(const World& world, const Unit& target);
bool aimPointSubmerged(const World& world, const Weapon& weapon, const Unit& target);

// True when the weapon is stockpiled and fired on command, and the shooter's owner has turned on safe nukes
// to spare their own units.
bool safeNukeRule(const World& world, const Unit& shooter, const Weapon& weapon);
bool nukeTargetSafe(const World& world, const Unit& shooter, const Unit& target, const Weapon& weapon);

}  // namespace combat
}  // namespace vh::sim
