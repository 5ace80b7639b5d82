#include "sim/combat/firing.h"
#include "sim/combat/firing_spots.h"
#include "sim/combat/ranges.h"
#include "sim/combat/targets.h"
#include "sim/core/trig.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>

// Weapon slots outside of an attack order: those that choose for themselves and those that aim at the ground.
namespace vh::sim::combat {
namespace {

bool isSwitchedOff(const World& world, const Unit& unit) {
    return unit.type->onOffable && !isOn(world, unit);
}

bool isTarget(const Unit* target) {
    return target && target->alive() && target->type && target->health > Fixed();
}

// Where the unit would have to look for this slot.
Bam facingFor(const World& world, const Unit& unit, const Unit& target, int slot) {
    if (const auto aim = queryWeaponAim(world, unit, target, slot)) return aim->facing;
    return retailDirection((target.x - unit.x).raw(), (target.z - unit.z).raw());
}

// Fires a slot as soon as it may. `facing`: where the body has to look, for units that aim with it.
void work(World& world, Unit& unit, const WeaponTarget& target, int slot, std::optional<Bam> facing) {
    const auto index = static_cast<std::size_t>(slot);
    if (facing) unit.weapons.facingWish = *facing;
    if (tickScriptWeapon(world, unit, target, slot, true) || unit.weapons.reloadLeft[index] > 0) return;
    const Weapon& weapon = unit.type->weapons[index];
    if (facing) {
        constexpr std::int32_t usual = 512;
        const std::int32_t off = std::abs(static_cast<std::int16_t>(*facing - unit.heading));
        if (off > std::max(weapon.tolerance, usual)) return;
    }
    if (target.unit && safeNukeRule(world, unit, weapon) &&
        !nukeTargetSafe(world, unit, *target.unit, weapon))
        return dropSlotTarget(world, unit, slot);
    fire(world, unit, target, slot, false);
}

// True when the slot is at it: it reaches its target and sees it.
bool engage(World& world, Unit& unit, const Unit& target, int slot) {
    const bool needsFacing = slotNeedsFacing(*unit.type);
    if (!needsFacing && isLoading(unit, slot)) return true;
    if (!slotInRange(world, unit, target, slot)) {
        noteSlotOutOfRange(unit, slot);
        return false;
    }
    if (!slotClearShot(world, unit, target, slot)) return false;
    std::optional<Bam> facing;
    if (needsFacing) facing = facingFor(world, unit, target, slot);
    work(world, unit, {.unit = &target}, slot, facing);
    return true;
}

}  // namespace

void tickSlotWeapons(World& world, Unit& unit) {
    syncSlotMode(world, unit);
    bool engaged = false;
    if (unit.weapons.slotAuto != 0 && !isSwitchedOff(world, unit)) {
        for (int slot = 0; slot < slotCount(*unit.type); ++slot) {
            const std::int32_t id = unit.weapons.slotTarget[static_cast<std::size_t>(slot)];
            if (id == 0 || (unit.weapons.slotAuto >> slot & 1) == 0) continue;
            const Unit* target = world.unit(id);
            if (!isTarget(target) || isCloakedFrom(world, unit, *target) ||
                unit.standing.fireOrder == fire_order::holds)
                dropSlotTarget(world, unit, slot);
            else if (engage(world, unit, *target, slot)) engaged = true;
        }
    }
    if (!engaged) unit.weapons.facingWish = -1;
}

void tickPointWeapons(World& world, Unit& unit) {
    syncSlotMode(world, unit);
    if (isSwitchedOff(world, unit)) return;
    for (int slot = 0; slot < slotCount(*unit.type); ++slot) {
        if ((unit.weapons.slotPointMask >> slot & 1) == 0) continue;
        const Point3 point = pointAimPoint(world, unit.weapons.slotPoint[static_cast<std::size_t>(slot)]);
        if (!slotReachesPoint(world, unit, point, slot)) {
            unit.pendingEvents |= mission_event::weaponOutOfRange;
            continue;
        }
        std::optional<Bam> facing;
        if (slotNeedsFacing(*unit.type))
            facing = retailDirection((point[0] - unit.x).raw(), (point[2] - unit.z).raw());
        work(world, unit, {.point = point}, slot, facing);
    }
}

}  // namespace vh::sim::combat
