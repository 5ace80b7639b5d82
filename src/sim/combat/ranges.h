#pragma once

#include "sim/world/tick_output.h"
#include "sim/world/unit.h"

#include <cstdint>

// Whether a weapon can hit from where its unit stands, or from another place.
namespace vh::sim {

class World;
struct Weapon;

struct CombatReach {
    int slot = -1;
    const Weapon* weapon = nullptr;
    bool ballistic = false;
    float reach = 0, bodyAllowance = 0;
    bool inReach = false;
};

namespace combat {

bool ballisticInRange(const World& world, const Point3& from, const Unit& target, const Weapon& weapon);
bool ballisticInRange(const World& world, const Unit& shooter, const Unit& target, const Weapon& weapon);
bool slotInRange(const World& world, const Unit& shooter, const Unit& target, int slot);
bool vhRangeGate(const World& world, const Unit& shooter, const Point3& point, const Weapon& weapon,
                 bool checkRange);
bool slotReachesPoint(const World& world, const Unit& shooter, const Point3& point, int slot);
bool vhWeaponReach(const World& world, const Unit& shooter, const Unit& target, int slot);
CombatReach combatReach(const World& world, const Unit& shooter, const Unit& target, float distance);
bool combatLineOfSight(const World& world, const Unit& shooter, const Unit& target);
bool slotClearShot(const World& world, const Unit& shooter, const Unit& target, int slot);
bool shotBlockedHere(const World& world, const Unit& shooter, const Unit& target);
bool vhShellLands(const World& world, const Point3& from, const Unit& target, const Weapon& weapon);
bool shotChordClear(const World& world, const Unit& shooter, Fixed x, Fixed z, const Unit& target, int slot);
bool aimPointSubmerged(const World& world, const Weapon& weapon, const Unit& target);
bool safeNukeRule(const World& world, const Unit& shooter, const Weapon& weapon);
bool nukeTargetSafe(const World& world, const Unit& shooter, const Unit& target, const Weapon& weapon);

}  // namespace combat
}  // namespace vh::sim
