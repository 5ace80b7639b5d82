#include "sim/combat/firing.h"
#include "sim/combat/ranges.h"
#include "sim/core/trig.h"
#include "sim/types/unit_type.h"
#include "sim/units/piece_points.h"
#include "sim/units/slots.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>

// A gun with a script: the script turns it, which takes its time, and the shot waits for its word.
namespace vh::sim::combat {
namespace {

using namespace aim_flag;

struct Spread {
    std::int16_t heading = 0, pitch = 0;
};

std::int32_t apart(std::int32_t a, std::int32_t b) { return std::abs(static_cast<std::int16_t>(a - b)); }

bool withinTolerance(const Weapon& weapon, AimAngles wanted, std::int32_t yaw, std::int32_t pitch) {
    // A turret turns until it is exact. A fixed gun has only the way on which its unit happens to look.
    constexpr std::int32_t ofTurrets = 150, ofFixedGuns = 2000;
    const std::int32_t usual = weapon.launchKind == launch_kind::straight ? ofFixedGuns : ofTurrets;
    const std::int32_t level = weapon.tolerance != 0 ? weapon.tolerance : usual;
    const std::int32_t upright =
        weapon.tolerance != 0 && weapon.pitchTolerance != 0 ? weapon.pitchTolerance : level;
    return apart(wanted.yaw, yaw) <= level && apart(wanted.pitch, pitch) <= upright;
}

bool needsAim(const Unit& unit, int slot) {
    const auto index = static_cast<std::size_t>(slot);
    const std::uint8_t kind = unit.type->weapons[index].launchKind;
    return (kind == launch_kind::turret || kind == launch_kind::upwards) &&
           (unit.weapons.aimFlags[index] & asked) == 0;
}

// Tells the script where to turn the gun to.
void askToAim(World& world, Unit& unit, const Weapon& weapon, int slot, const Point3& to) {
    const auto index = static_cast<std::size_t>(slot);
    UnitWeapons& slots = unit.weapons;
    std::optional<AimAngles> aim = AimAngles{};
    if (weapon.launchKind == launch_kind::turret)
        aim = vhAimAngles(world, unit, weapon, aimFromPoint(world, unit.id, slot), to, false);
    else if (weapon.has(WeaponFlag::Stockpile) && slots.stockpile[index] == 0) return;
    if (!aim) return noteSlotOutOfRange(unit, slot);
    slots.aimHeading[index] = aim->yaw;
    slots.aimPitch[index] = aim->pitch;
    slots.aimFlags[index] = asked;
    noteWeaponAnimation(unit, slot, RetailWeaponAnimation::Kind::Aim, aim->yaw, aim->pitch);
    startAiming(world, unit, slot, aim->yaw, aim->pitch);
}

// Whether the gun points at its target now.
bool isReady(const World& world, Unit& unit, const Weapon& weapon, int slot, const Point3& to) {
    const auto index = static_cast<std::size_t>(slot);
    UnitWeapons& slots = unit.weapons;
    if (weapon.launchKind == launch_kind::dropped) return true;
    if (weapon.launchKind == launch_kind::straight) {
        const Point3 from = muzzlePoint(world, unit.id, slot);
        const auto aim = vhAimAngles(world, unit, weapon, from, to, true);
        if (!withinTolerance(weapon, *aim, 0, unit.motion.pitch)) return false;
        slots.aimHeading[index] = aim->yaw;
        slots.aimPitch[index] = aim->pitch;
        return true;
    }

    std::uint16_t& flags = slots.aimFlags[index];
    if ((flags & asked) == 0) return false;
    if ((flags & aimed) == 0) {
        // The script may have refused, or another part of it have ended the aiming: ask it again.
        if (!isAiming(world, unit, slot)) flags = 0;
        return false;
    }
    if (weapon.launchKind == launch_kind::upwards) return true;
    const auto aim = vhAimAngles(world, unit, weapon, aimFromPoint(world, unit.id, slot), to, false);
    if (!aim) noteSlotOutOfRange(unit, slot);
    if (aim && withinTolerance(weapon, *aim, slots.aimHeading[index], slots.aimPitch[index])) return true;
    flags = 0;  // it has moved: aim anew
    return false;
}

// The worse for wear, the wider; the more experienced, the closer.
Spread spreadOf(World& world, const Unit& unit, const Weapon& weapon) {
    const std::int32_t health = std::max(0, unit.health.floorInt()), most = std::max(1, unit.type->maxDamage);
    std::int32_t width = std::min(weapon.accuracy, 0xFFFF) + 2048 - health * 2048 / most;
    if (unit.hits.kills > 11) width /= unit.hits.kills / 6;
    if (width < 1) return {};
    const std::int32_t heading = world.gameRand(width) - width / 2;
    const std::int32_t pitch = world.gameRand(width) - width / 2;
    return {static_cast<std::int16_t>(heading), static_cast<std::int16_t>(pitch)};
}

std::int32_t reloadTicks(const Unit& unit, const Weapon& weapon) {
    const std::int32_t health = std::max(0, unit.health.floorInt()), most = std::max(1, unit.type->maxDamage);
    const std::int32_t kills = unit.hits.kills;
    const std::int32_t byExperience = weapon.reloadTicks * (kills < 30 ? 100 - kills / 5 * 6 : 70) / 100;
    return byExperience * (120 - health * 20 / most) / 100;
}

bool shoot(World& world, Unit& unit, const WeaponTarget& target, const Point3& to, int slot, Spread spread) {
    const auto index = static_cast<std::size_t>(slot);
    const Weapon& weapon = unit.type->weapons[index];
    ShotTweak tweak{.headingAdd = spread.heading, .pitchAdd = spread.pitch};
    if (weapon.burst == 0) return fire(world, unit, target, slot, true, tweak);

    // The first shot is the pattern of all others, but for bombs: they fall from where the unit is by then.
    WeaponBurst burst;
    tweak.out = &burst.shot;
    if (!fire(world, unit, target, slot, true, tweak)) return false;
    burst.unitId = unit.id;
    burst.slot = slot;
    burst.targetId = target.unit ? target.unit->id : 0;
    burst.targetX = to[0];
    burst.targetY = to[1];
    burst.targetZ = to[2];
    burst.shotsLeft = weapon.burst;
    burst.interval = std::max<std::uint16_t>(weapon.burstRate, 1);
    burst.nextTick = world.clock.tick + burst.interval;
    burst.repeatsShot = !weapon.has(WeaponFlag::Dropped);
    burst.launchPiece = queryUnitScript(world, unit, weaponFunction(WeaponCall::Query, *unit.type, slot));
    world.combat.weaponBursts.push_back(burst);
    return true;
}

// The script shows the shot, and the body sways under it.
void recoil(World& world, Unit& unit, int slot, Bam heading) {
    constexpr std::int32_t strength = 800;
    const auto share = [](std::int32_t tableValue) { return -((tableValue * strength + 4096) >> 13); };
    notifyUnitScript(world, unit, weaponFunction(WeaponCall::Fire, *unit.type, slot));
    notifyUnitScript(world, unit, "RockUnit", share(cosTable(heading)), share(sinTable(heading)));
}

}  // namespace

bool isLoading(const Unit& unit, int slot) {
    return unit.weapons.reloadLeft[static_cast<std::size_t>(slot)] > 0 && !needsAim(unit, slot);
}

bool tickScriptWeapon(World& world, Unit& unit, const WeaponTarget& target, int slot, bool automatic) {
    const auto index = static_cast<std::size_t>(slot);
    if (slot >= weaponSlots || index >= unit.type->weapons.size() || !scriptOf(world, unit)) return false;
    UnitWeapons& slots = unit.weapons;
    if (!automatic && target.unit) slots.scriptTarget = target.unit->id;

    if (isLoading(unit, slot)) return true;

    const Weapon& weapon = unit.type->weapons[index];
    const Point3 to = vhTargetPoint(world, unit, target, weapon);
    if (needsAim(unit, slot)) askToAim(world, unit, weapon, slot, to);
    if (slots.reloadLeft[index] > 0) return true;
    if (!vhRangeGate(world, unit, to, weapon)) {
        noteSlotOutOfRange(unit, slot);
        return true;
    }
    if (weapon.launchKind == launch_kind::none || !isReady(world, unit, weapon, slot, to)) return true;

    const Spread spread = spreadOf(world, unit, weapon);
    if (!shoot(world, unit, target, to, slot, spread)) return true;
    const auto heading = static_cast<Bam>(slots.aimHeading[index] + spread.heading);
    if (weapon.launchKind != launch_kind::dropped) recoil(world, unit, slot, heading);
    slots.firedMask |= 1U << slot;
    noteWeaponAnimation(unit, slot, RetailWeaponAnimation::Kind::Fire, heading);
    slots.aimFlags[index] = 0;
    if (weapon.has(WeaponFlag::Stockpile)) --slots.stockpile[index];
    else slots.reloadLeft[index] = reloadTicks(unit, weapon);
    unit.pendingEvents |= target.unit || !weapon.has(WeaponFlag::CommandFire)
                              ? mission_event::weaponFired
                              : mission_event::commandWeaponFired;
    return true;
}

}  // namespace vh::sim::combat
