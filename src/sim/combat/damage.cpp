/*
 * Turns a hit into lost health and a record of who dealt it and how. Weapon hits enter through
 * strike, which reckons the damage from shooter and weapon; other kinds bring a ready amount to
 * vhDamageRecord. Both let the victim's armour and experience reduce it before health is taken. A
 * unit at zero health is not removed here: its overkill and cause are noted for the code that ends
 * it.
 */
#include "sim/combat/damage.h"

#include "sim/combat/death.h"
#include "sim/combat/hits.h"
#include "sim/combat/targets.h"
#include "sim/core/trig.h"
#include "sim/types/unit_type.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <limits>

namespace vh::sim::combat {
namespace {

// 25 parts of the damage reach a recruit, 20 a hero.
std::int64_t experienced(const Unit& victim, std::int64_t damage) {
    // Five kills take off one part, and both callers divide by 25 afterwards: with 12 kills a hit
    // of 100 becomes 100 * 23 / 25 = 92.
    const std::int32_t parts = victim.hits.kills < 30 ? 25 - victim.hits.kills / 5 : 20;
    return damage * parts;
}

// Its player sent it to fight, so he need not hear that it is under fire.
bool attacksByOrder(const Unit& unit) {
    return !unit.type->canFly && !unit.orders.empty() && isAttack(unit.orders.front());
}
bool isAlarming(const Unit& victim) {
    // Judges by the record of the hit before, so strike and vhDamageRecord must ask this before
    // they store the new attacker and kind.
    return !attacksByOrder(victim) && (victim.hits.lastAttackerOwner != victim.owner ||
                                       victim.hits.lastDamageKind == damage_kind::weapon);
}

std::uint8_t causeOf(std::uint8_t damageKind) {
    switch (damageKind) {
        case damage_kind::selfDestruct:
            return death_cause::selfDestruct;
        case damage_kind::reclaimed:
            return death_cause::reclaimed;
        case damage_kind::carrierLost:
            return death_cause::carrierLost;
        case damage_kind::script:
            return death_cause::script;
        default:
            return death_cause::killed;
    }
}

void blame(Unit& victim, const Unit& attacker) {
    victim.hits.lastAttackerId = attacker.id;
    victim.hits.lastAttackerOwner = attacker.owner;
}

void countFight(World& world, int victimPlayer, int attackerPlayer) {
    const auto count = [&](int player) {
        if (world.isPlayer(player))
            ++world.roster.players[static_cast<std::size_t>(player)].stats.combatCount;
    };
    count(victimPlayer);
    if (attackerPlayer != victimPlayer) count(attackerPlayer);
}

void takeHealth(Unit& victim, std::int64_t points, std::uint8_t cause) {
    // Health is 16.16 fixed point. Points are capped before they are scaled and the result stops
    // at -most, so neither the cast to 32 bits nor the negation for overkill can overflow.
    constexpr std::int64_t most = std::numeric_limits<std::int32_t>::max();
    const std::int64_t left = victim.health.raw() - std::min(points, most) * 65536;
    victim.health = Fixed::fromRaw(static_cast<std::int32_t>(std::max(left, -most)));
    if (victim.health > Fixed()) return;
    // 25 points against a health of 10 leave -15, an overkill of 15.
    victim.death.overkill = std::max(victim.death.overkill, -victim.health);
    victim.death.deathCause = cause;
}

// Bodies rock when they are hit: their scripts get the direction, as seen from the unit.
void tellScript(World& world, const Blow& blow, Unit& victim) {
    UnitScript& script = scriptOf(world, victim);
    if (!script) return;
    const int function = script.file->scriptIndex("HitByWeapon");
    if (function < 0) return;
    const Bam towards = retailDirection(std::int64_t{blow.x.raw()} - victim.x.raw(),
                                        std::int64_t{blow.z.raw()} - victim.z.raw());
    // Relative to the victim's heading and turned by half a turn, 0x8000. The cast wraps negative
    // differences, and the mask leaves 256 directions.
    const auto from = static_cast<Bam>((towards - victim.heading - 0x8000) & 0xFF00);
    victim.weapons.weaponAnims.add({.kind = RetailWeaponAnimation::Kind::Hit, .value1 = from});
    constexpr std::int32_t lean = 400;
    // Adding 4096, half of 1 << 13, makes the shift round to the nearest: 12288 gives 2, 12287
    // gives 1.
    script.machine.start(*script.file, function,
                         {(lean * cosTable(from) + 4096) >> 13, (lean * sinTable(from) + 4096) >> 13, 0, 0});
}

std::int64_t damageOf(const World& world, const Blow& blow, const Unit& victim, float share) {
    const Unit* const shooter = blow.shooter;
    const bool fights = shooter && shooter->alive() && shooter->health > Fixed();
    const double dealt = fights ? shooter->hits.damageFactor : 1.0;
    // The floor keeps an armour factor of zero from dividing by zero.
    const double armour = std::max(victim.hits.armourFactor, 0.01f);
    std::int64_t damage = std::max(toInt32(share * (dealt * blow.weapon.damageVs(*victim.type) / armour)), 0);
    if (shooter) {
        const std::int32_t kills = shooter->hits.kills;
        // Six percent for five kills, up to 30: a shooter with 12 kills turns 50 into 50 * 112 /
        // 100 = 56. Unlike the damage factor above, this counts for a dead shooter too.
        damage = damage * (kills < 30 ? 100 + 6 * (kills / 5) : 130) / 100;
    }
    if (world.rules.doubleDamage) damage *= 2;
    if (world.rules.halfDamage) damage /= 2;
    return damage;
}

}  // namespace

// Fatal amounts pass untouched, so closed armour cannot save a unit that is meant to die. The
// modifier is 16.16: one half is 32768, and 90 * 32768 >> 16 is 45.
std::int64_t armoured(const World& world, const Unit& victim, std::int64_t damage) {
    if (damage >= fatalDamage || !scriptOf(world, victim).armored) return damage;
    return victim.type->damageModifier.raw() * damage >> 16;
}

void strike(World& world, Blow& blow, Unit& victim, float share) {
    if (factoryAround(world, victim)) return;  // covers what it makes
    // The totals of the blow take this value before armour and experience, and even for a victim
    // whose health is already gone, as that check comes later.
    std::int64_t damage = damageOf(world, blow, victim, share);
    (victim.owner == blow.ownerPlayer ? blow.toOwnSide : blow.toOthers) += damage;
    damage = armoured(world, victim, damage);
    if (victim.health <= Fixed()) return;

    // Whole points can round to nothing: 1 damage against a victim with 5 kills is 24 / 25 = 0.
    // Such a hit still sets attacker and kind, but raises no alarm.
    const std::int64_t points = experienced(victim, damage) / 25;
    vhHitResponse(world, victim, blow.shooter);

    const bool paralyses = blow.weapon.has(WeaponFlag::Paralyzer);
    if (!paralyses) {
        takeHealth(victim, points, death_cause::killed);
        if (victim.health > Fixed()) tellScript(world, blow, victim);
    }
    const bool alarming = isAlarming(victim);
    if (blow.shooter) {
        blame(victim, *blow.shooter);
        countFight(world, victim.owner, blow.ownerPlayer);
    }
    victim.hits.lastDamageKind = paralyses ? damage_kind::paralyser : damage_kind::weapon;
    if (points == 0) return;
    if (alarming) blow.newlyAttacked.push_back(victim.id);
    const bool bystander = world.roster.playerLimit >= 0 && victim.owner == specialPlayer;
    if (paralyses && !victim.underConstruction && !bystander && !victim.type->immuneToParalyzer)
        victim.hits.paralysis = saturate32(victim.hits.paralysis + points);
}

void vhDamageRecord(World& world, Unit* attacker, Unit& victim, std::int32_t amount, std::uint8_t kind) {
    if (!victim.alive() || !victim.type || victim.health <= Fixed()) return;
    const std::int64_t points = experienced(victim, armoured(world, victim, amount)) / 25;

    if (kind != damage_kind::script) vhHitResponse(world, victim, attacker);
    const bool friendly =
        kind == damage_kind::reclaimed && attacker && world.allied(victim.owner, attacker->owner);
    if (kind != damage_kind::script && points > 0 && !friendly && isAlarming(victim))
        world.output.attackedUnits.push_back(victim.id);
    if (kind == damage_kind::reclaimed && attacker && !friendly)
        countFight(world, victim.owner, attacker->owner);
    victim.hits.lastDamageKind = kind;
    if (attacker) blame(victim, *attacker);

    // However tough it is: a commander's end, or a lost transport, leaves nobody alive.
    const std::int64_t whole = amount >= fatalDamage ? victim.health.floorInt() + 1 : 0;
    // One more than the whole part of the health is enough to kill: 2500.5 gives 2501 and leaves
    // -0.5.
    takeHealth(victim, std::max(points, whole), causeOf(kind));
}

bool selfDestructHit(World& world, Unit& unit) {
    vhDamageRecord(world, &unit, unit, fatalDamage, damage_kind::selfDestruct);
    return unit.health <= Fixed();
}

}  // namespace vh::sim::combat
