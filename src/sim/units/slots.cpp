/*
 * Keeps what each weapon slot of a unit aims at, a unit id or a ground point, and whether the slot
 * chooses for itself or follows orders. syncSlotMode compares the front order and the unit's state
 * with slotManualKind and switches the slots through setMode. A slot that changes sides loses its
 * target by way of dropSlotTarget and lowerGun, where the unit's script hears of it. The setters
 * tell the script nothing; they clear pending events about the target instead.
 */
#include "sim/units/slots.h"

#include "sim/core/require.h"
#include "sim/orders/current_order.h"
#include "sim/types/unit_type.h"
#include "sim/units/piece_points.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/units.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

namespace vh::sim {
namespace {

constexpr std::uint8_t bitOf(int slot) { return static_cast<std::uint8_t>(1U << slot); }

// The early return matters twice: the XOR below would otherwise flip a bit that is already right,
// and a slot that keeps its mode must keep its target.
void setMode(World& world, Unit& unit, int slot, bool toAutomatic) {
    std::uint8_t& mode = unit.weapons.slotAuto;
    if (((mode & bitOf(slot)) != 0) == toAutomatic) return;
    mode ^= bitOf(slot);
    dropSlotTarget(world, unit, slot);
}

// An interceptor aims at the ground under a missile, whatever its unit does. All other points come from
// orders, and go with them.
void dropStrayPoints(World& world, Unit& unit) {
    const auto& weapons = unit.type->weapons;
    for (int slot = 0; slot < weaponSlots; ++slot) {
        const auto index = static_cast<std::size_t>(slot);
        // The size is tested before the weapon is read, since a type may have fewer weapons than
        // weaponSlots. A slot without a weapon does not intercept, so its point goes.
        const bool intercepts = (unit.weapons.slotAuto & bitOf(slot)) != 0 && index < weapons.size() &&
                                weapons[index].has(WeaponFlag::Interceptor);
        if (!intercepts) dropSlotPoint(world, unit, slot);
    }
}

}  // namespace

// A slot has a unit or a point, not both. The old coordinates stay in slotPoint but mean nothing
// once the mask bit is clear.
void setSlotTarget(Unit& unit, int slot, std::int32_t targetId) {
    require(slot >= 0 && slot < slotCount(*unit.type), "a weapon that is not there gets a target");
    unit.weapons.slotTarget[static_cast<std::size_t>(slot)] = targetId;
    unit.weapons.slotPointMask &= static_cast<std::uint8_t>(~bitOf(slot));
    unit.pendingEvents &= ~mission_event::aboutTarget;
}

void setSlotPoint(Unit& unit, int slot, RetailGroundPoint point) {
    if (slot >= weaponSlots) return;
    const auto index = static_cast<std::size_t>(slot);
    unit.weapons.slotTarget[index] = 0;
    unit.weapons.slotPoint[index] = point;
    unit.weapons.slotPointMask |= bitOf(slot);
    unit.pendingEvents &= ~mission_event::aboutTarget;
}

void dropSlotTarget(World& world, Unit& unit, int slot) {
    if (slot >= weaponSlots) return;
    const auto index = static_cast<std::size_t>(slot);
    UnitWeapons& weapons = unit.weapons;
    // Without this return the script would hear TargetCleared again for a gun that is already
    // down.
    if (weapons.slotTarget[index] == 0 && (weapons.slotPointMask & bitOf(slot)) == 0) return;
    weapons.slotPointMask &= static_cast<std::uint8_t>(~bitOf(slot));
    lowerGun(world, unit, slot);
}

void dropSlotPoint(World& world, Unit& unit, int slot) {
    if (slot < weaponSlots && (unit.weapons.slotPointMask & bitOf(slot)) != 0)
        dropSlotTarget(world, unit, slot);
}

void setSlotMode(World& world, Unit& unit, int slot, bool toAutomatic) {
    if (slot < weaponSlots) setMode(world, unit, slot, toAutomatic);
}

void setSlotsAuto(World& world, Unit& unit) {
    unit.weapons.slotManualKind = automatic;
    for (int slot = 0; slot < weaponSlots; ++slot) setMode(world, unit, slot, true);
}

void setSlotsManual(World& world, Unit& unit, SlotControl by) {
    unit.weapons.slotManualKind = by;
    for (int slot = 0; slot < weaponSlots; ++slot) setMode(world, unit, slot, false);
}

// The first state that applies wins: disabled, then ordered, then working, then automatic.
// slotManualKind remembers the last choice, so that a state that merely lasts does not switch the
// slots again.
void syncSlotMode(World& world, Unit& unit) {
    UnitWeapons& weapons = unit.weapons;
    const bool isDisabled = unit.paralysisTicks > 0 || unit.carrierId != 0 || unit.underConstruction;

    const Order* const deciding = unit.orders.empty() ? nullptr : &unit.orders.front();
    const bool suppresses = deciding && currentOrder(unit)->suppress;
    const bool strikes = deciding && deciding->airSuppress != air_suppress::none;
    const bool hasPoints = weapons.slotPointMask != 0;
    const bool isOrdered = strikes || (hasPoints && suppresses) || (deciding && isAttack(*deciding));
    const bool isArranged = deciding && deciding->slotsArranged;

    // This may clear points after hasPoints was read, but isOrdered counts them only for an order
    // that suppresses, and then nothing is dropped here.
    if (hasPoints && !strikes && !suppresses) dropStrayPoints(world, unit);
    if (isDisabled) {
        if (weapons.slotManualKind != disabled) setSlotsManual(world, unit, disabled);
    } else if (isOrdered) {
        // Once the order has slotsArranged, slots that were set to automatic under it stay so.
        // Until then each call makes them all manual again, which costs a slot that is already
        // manual nothing.
        if (weapons.slotManualKind != ordered || !isArranged) setSlotsManual(world, unit, ordered);
    } else if (unit.work.abilityTarget != 0) {
        if (weapons.slotManualKind != working) setSlotsManual(world, unit, working);
    } else if (weapons.slotManualKind != automatic &&
               (weapons.slotManualKind != working || !isWorking(unit.work))) {
        // Slots in the working state stay there while isWorking holds, even after abilityTarget
        // has become 0. Slots that come from another state do not wait for the work to end.
        setSlotsAuto(world, unit);
    }
}

void noteSlotOutOfRange(Unit& unit, int slot) {
    const auto index = static_cast<std::size_t>(slot);
    if (slot >= weaponSlots || index >= unit.type->weapons.size()) return;
    // Only a loaded weapon reports this; one that is still reloading could not have fired anyway.
    if (unit.type->weapons[index].launchKind != launch_kind::none && unit.weapons.reloadLeft[index] < 1)
        unit.pendingEvents |= mission_event::weaponOutOfRange;
}

void noteWeaponAnimation(Unit& unit, int slot, RetailWeaponAnimation::Kind kind, std::int32_t value1,
                         std::int32_t value2) {
    // The slot is recorded by the script's number, which scriptSlot gives, not by the unit's own.
    // Both values are cut to 16 bits, so -1 is kept as 65535.
    unit.weapons.weaponAnims.add(
        {.kind = kind,
         .slot = static_cast<std::uint8_t>(unit.type->scriptSlot(static_cast<std::size_t>(slot))),
         .value1 = static_cast<std::uint16_t>(value1),
         .value2 = static_cast<std::uint16_t>(value2)});
}

// Target and aim flags are cleared even for a unit without a script. The point's mask bit is left
// alone; dropSlotTarget clears it before it calls this.
void lowerGun(World& world, Unit& unit, int slot) {
    const auto index = static_cast<std::size_t>(slot);
    UnitWeapons& slots = unit.weapons;
    slots.slotTarget[index] = 0;
    slots.aimFlags[index] = 0;
    if (!scriptOf(world, unit)) return;
    noteWeaponAnimation(unit, slot, RetailWeaponAnimation::Kind::TargetCleared);
    notifyUnitScript(world, unit, "TargetCleared", unit.type->scriptSlot(index));
}

void clearScriptWeaponTarget(World& world, Unit& unit) {
    unit.weapons.scriptTarget = 0;
    if (!scriptOf(world, unit)) return;

    // If all slots are automatic, none is spared. Otherwise the automatic ones are: with slotAuto
    // at binary 010, slots 0 and 2 are lowered and slot 1 keeps its target.
    const std::uint8_t own = unit.weapons.slotAuto == allSlots ? 0 : unit.weapons.slotAuto;
    for (int slot = 0; slot < slotCount(*unit.type); ++slot)
        if ((own >> slot & 1) == 0) lowerGun(world, unit, slot);
}

// How far the muzzles lie in front of the pivots of their guns.
void initVhWeaponSlots(const World& world, Unit& unit) {
    const UnitScript& script = scriptOf(world, unit);
    const auto forward = [&](WeaponCall call, int slot) {
        constexpr Bam ahead = 0x8000;
        const std::int32_t piece = queryUnitScript(world, unit, weaponFunction(call, *unit.type, slot));
        return std::int64_t{
            retailPieceOrigin(unit.type->modelPieces, script.machine.pieces(), piece, ahead, 0, 0)[2]};
    };
    // Cleared first, because the loop skips slots without a launch kind and does not run at all
    // without a script.
    unit.weapons.barrelOffset = {};
    const auto count = static_cast<std::size_t>(slotCount(*unit.type));
    for (std::size_t slot = 0; script && slot < count; ++slot) {
        if (unit.type->weapons[slot].launchKind == launch_kind::none) continue;
        const int number = static_cast<int>(slot);
        // A muzzle at 20 map units and a pivot at 4 differ by 16, and five quarters of that store
        // 20, in 16.16. The product is formed in 64 bits and then clamped to 32.
        const std::int64_t length = forward(WeaponCall::Query, number) - forward(WeaponCall::AimFrom, number);
        unit.weapons.barrelOffset[slot] = saturate32(length * 5 / 4);
    }
}

}  // namespace vh::sim
