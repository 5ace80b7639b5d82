#include "sim/combat/hits.h"
#include "sim/combat/own_attacks.h"
#include "sim/combat/ranges.h"
#include "sim/combat/stop.h"
#include "sim/combat/targets.h"
#include "sim/orders/entry.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::combat {
namespace {

// Whoever has nothing else to do goes for the one that shot at it.
bool strikesBack(World& world, Unit& victim, const Unit& attacker) {
    const UnitType& type = *victim.type;
    if (!victim.orders.empty() || !victim.standing.rallyOrders.empty() || type.weapons.empty() ||
        categoryMatch(type.noChaseCategory, *attacker.type) || isBadTarget(type, 0, *attacker.type) ||
        !vhWeaponReach(world, victim, attacker, 0) ||
        !retailIssueAutoAttack(world, victim, attacker.id, false))
        return false;
    // A flyer does not search for an attacker that it has lost.
    if (type.canFly && !victim.orders.empty()) victim.orders.front().seekMark = true;
    return true;
}

bool keepsTarget(const World& world, const Unit& unit, int slot) {
    const Unit* const target = world.unit(unit.weapons.slotTarget[static_cast<std::size_t>(slot)]);
    return target && target->alive() && target->type && vhWeaponReach(world, unit, *target, slot) &&
           !isBadTarget(*unit.type, slot, *target->type);
}

void turnSlots(World& world, Unit& victim, const Unit& attacker) {
    const auto& weapons = victim.type->weapons;
    if (weapons.empty() || victim.standing.fireOrder != fire_order::atWill) return;
    syncSlotMode(world, victim);
    const int slots = slotCount(*victim.type);
    for (int slot = 0; slot < slots; ++slot) {
        const auto index = static_cast<std::size_t>(slot);
        if ((victim.weapons.slotAuto >> slot & 1) == 0 || weapons[index].has(WeaponFlag::CommandFire) ||
            victim.weapons.slotTarget[index] == attacker.id || keepsTarget(world, victim, slot) ||
            !vhWeaponReach(world, victim, attacker, slot) || !slotClearShot(world, victim, attacker, slot))
            continue;
        setSlotTarget(victim, slot, attacker.id);
    }
}

}  // namespace

void vhHitResponse(World& world, Unit& victim, Unit* attacker) {
    victim.hits.lastHitTick = static_cast<std::int32_t>(world.clock.tick + 1);
    if (!victim.alive() || !victim.type) return;
    const UnitType& type = *victim.type;

    std::vector<Player>& players = world.roster.players;
    if (type.canCapture != 0 && victim.owner >= 0 &&
        static_cast<std::size_t>(victim.owner) < players.size() &&
        players[static_cast<std::size_t>(victim.owner)].computer) {
        world.gameRand(300);  // Nobody wants the number, but the generator has to move on.
        stop(world, victim.id);
    }

    if (!attacker || !attacker->alive() || !attacker->type || attacker == &victim ||
        victim.underConstruction || (type.weapons.empty() && !type.kamikaze) || victim.owner < 0 ||
        victim.owner >= world.playerCount() || world.allied(victim.owner, attacker->owner))
        return;
    if (!strikesBack(world, victim, *attacker)) turnSlots(world, victim, *attacker);
}

}  // namespace vh::sim::combat
