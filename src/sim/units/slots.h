#pragma once

#include "sim/types/unit_type.h"
#include "sim/world/unit.h"

#include <algorithm>
#include <cstdint>

// What each weapon slot of a unit aims at, and who says so: the slot itself or the unit's orders.
namespace vh::sim {

class World;

inline int slotCount(const UnitType& type) {
    return std::min(static_cast<int>(type.weapons.size()), weaponSlots);
}

void setSlotTarget(Unit& unit, int slot, std::int32_t targetId);
void setSlotPoint(Unit& unit, int slot, RetailGroundPoint point);
// The unit's script lowers the gun. A slot that aims at nothing is left alone.
void dropSlotTarget(World& world, Unit& unit, int slot);
void dropSlotPoint(World& world, Unit& unit, int slot);

// Sets whether a weapon slot chooses its own targets or follows orders. A change of mode drops its target.
void setSlotMode(World& world, Unit& unit, int slot, bool automatic);
void setSlotsAuto(World& world, Unit& unit);
void setSlotsManual(World& world, Unit& unit, SlotControl by);
// Hands the slots to the unit's orders or back to themselves, as its queue and its state demand.
void syncSlotMode(World& world, Unit& unit);

void noteSlotOutOfRange(Unit& unit, int slot);

void noteWeaponAnimation(Unit& unit, int slot, RetailWeaponAnimation::Kind kind, std::int32_t value1 = 0,
                         std::int32_t value2 = 0);
// Makes the slot forget its target, and tells the script to turn the gun back.
void lowerGun(World& world, Unit& unit, int slot);
// Lowers the guns of the slots that follow orders.
void clearScriptWeaponTarget(World& world, Unit& unit);
// Measures the barrels, by the script that has just been started. Without one they have no length.
void initVhWeaponSlots(const World& world, Unit& unit);

// True while a builder builds, repairs or reclaims.
constexpr bool isWorking(const UnitWork& work) {
    return work.buildTarget != 0 || work.repairTarget != 0 || work.reclaimTarget != 0 || work.workAnimOn;
}

}  // namespace vh::sim
