#include "sim/combat/targets.h"

#include "platform/alloc_count.h"
#include "sim/combat/ranges.h"
#include "sim/core/trig.h"
#include "sim/orders/queue.h"
#include "sim/planes/spatial.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/units/units.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <utility>

namespace vh::sim::combat {
namespace {

bool isAlive(const Unit& unit) { return unit.alive() && unit.health > Fixed(); }

bool suitsAir(const Weapon& weapon, const Unit& target) {
    return !weapon.has(WeaponFlag::ToAirWeapon) || target.flightState == flight_state::airborne;
}

// Appends those of the `known` units that are enemies within reach, as positions in the roster and in its
// order.
//
// Everybody who is idle asks this several times a second, and in a big battle a player sees thousands: so the
// search begins with who stands near.
void findEnemies(const World& world, const Unit& unit, std::int32_t radius, const IdSet& known,
                 std::vector<std::int32_t>& found) {
    std::uint32_t enemies = 0;
    for (int player = 0; player < playerSlots; ++player)
        if (!world.allied(player, unit.owner)) enemies |= 1U << player;

    // A gun may have hundreds in reach. A bit for each puts them in order for less than sorting would.
    thread_local std::vector<std::uint64_t> marks;
    marks.resize(world.roster.units.size() / 64 + 1);
    std::size_t first = marks.size(), last = 0;
    const std::int64_t reachSq = std::int64_t{radius} * radius;
    spatial::forUnitsAmong(world, known, unit.x, unit.z, radius, [&](std::size_t index) {
        const Unit& other = world.roster.units[index];
        const bool counts = (enemies >> other.owner & 1) != 0 && isAlive(other) && other.carrierId == 0;
        const bool inReach = distanceSq(unit.x, unit.z, other.x, other.z) <= reachSq;
        marks[index / 64] |= std::uint64_t{counts && inReach} << index % 64;
        first = std::min(first, index / 64);
        last = std::max(last, index / 64);
    });
    for (std::size_t word = first; word <= last; ++word)
        for (std::uint64_t left = std::exchange(marks[word], 0); left != 0; left &= left - 1)
            found.push_back(static_cast<std::int32_t>(word * 64) + std::countr_zero(left));
}

// The search for one slot.
class Choice {
  public:
    Choice(World& w, const Unit& u, int s)
        : world(w), unit(u), slot(s), type(*u.type), weapon(type.weapons[static_cast<std::size_t>(s)]) {}

    // Near and ahead is better, but chance has its say, so that a crowd does not fire at one enemy alone.
    std::int32_t among(std::vector<std::int32_t>& candidates) {
        constexpr int mostLooks = 50;
        std::int32_t best = 0, bestBad = 0;
        std::int64_t bestScore = neverTick, bestBadScore = neverTick;
        for (int look = 0; look < mostLooks && !candidates.empty(); ++look) {
            const auto drawn =
                static_cast<std::size_t>(world.gameRand(static_cast<std::int32_t>(candidates.size())));
            const Unit& target = world.roster.units[static_cast<std::size_t>(candidates[drawn])];
            candidates[drawn] = candidates.back();
            candidates.pop_back();

            const auto damage = toInt32(weapon.damageVs(*target.type));
            if (damage <= 0 || !accepts(target)) continue;
            const std::int64_t score = scoreOf(target, damage);
            const bool isBad = isBadTarget(type, slot, *target.type);
            std::int64_t& bar = isBad ? bestBadScore : bestScore;
            if (score >= bar) continue;
            bar = score;
            (isBad ? bestBad : best) = target.id;
        }
        return best != 0 ? best : bestBad;
    }

  private:
    bool accepts(const Unit& target) const {
        if (!type.kamikaze && !vhWeaponReach(world, unit, target, slot)) return false;
        if (!suitsAir(weapon, target) || categoryMatch(type.noTargetCategory, *target.type)) return false;
        if (weapon.has(WeaponFlag::Paralyzer) &&
            (target.type->immuneToParalyzer || target.paralysisTicks > 0))
            return false;
        if (factoryAround(world, target)) return false;
        return !aimPointSubmerged(world, weapon, target) &&
               (!safeNukeRule(world, unit, weapon) || nukeTargetSafe(world, unit, target, weapon));
    }

    std::int64_t scoreOf(const Unit& target, std::int32_t damage) {
        const std::int32_t away = saturate32(distanceSq(unit.x, unit.z, target.x, target.z) / damage);
        std::int64_t score = world.gameRand(away) / 2;
        score += world.gameRand(away);
        if (type.maxVelocity > Fixed()) {
            const std::int32_t turn = turnTo(target, damage);
            score += world.gameRand(turn);
            score += world.gameRand(turn);
        }
        return target.underConstruction ? score * 10 : score;
    }

    // Counts only for those who turn slowly.
    std::int32_t turnTo(const Unit& target, std::int32_t damage) const {
        constexpr int slow = 1000;
        const auto rate = static_cast<std::uint16_t>(type.turnRate * terrainFactor(unit).raw() >> 16);
        if (rate >= slow) return 0;
        const Bam wanted = retailDirection((target.x - unit.x).raw(), (target.z - unit.z).raw());
        const std::int32_t turn = std::abs(static_cast<std::int16_t>(wanted - unit.heading));
        return turn * 250 / std::max<std::int32_t>(rate, 1) / damage;
    }

    World& world;
    const Unit& unit;
    const int slot;
    const UnitType& type;
    const Weapon& weapon;
};

// Whether a slot stays with the target that it has chosen.
bool sweepKeepsTarget(const World& world, const Unit& unit, int slot, const Unit& target) {
    const Weapon& weapon = unit.type->weapons[static_cast<std::size_t>(slot)];
    return isAlive(target) && target.carrierId == 0 && !target.cloaked &&
           !world.allied(unit.owner, target.owner) && !isBadTarget(*unit.type, slot, *target.type) &&
           !(weapon.has(WeaponFlag::Paralyzer) && target.paralysisTicks > 0) &&
           !shotBlockedHere(unit, target) && !aimPointSubmerged(world, weapon, target);
}

void chooseTarget(World& world, Unit& unit, int slot) {
    if (unit.type->weapons[static_cast<std::size_t>(slot)].has(WeaponFlag::Interceptor)) {
        const std::int32_t index = interceptorScan(world, unit, slot);
        if (index < 0) return dropSlotTarget(world, unit, slot);
        const Projectile& shot = world.combat.projectiles[static_cast<std::size_t>(index)];
        return setSlotPoint(
            unit, slot,
            {static_cast<std::int16_t>(shot.x.floorInt()), static_cast<std::int16_t>(shot.z.floorInt())});
    }
    const std::int32_t target = retailSelectTarget(world, unit, slot, true);
    if (target == 0) return dropSlotTarget(world, unit, slot);
    setSlotTarget(unit, slot, target);
}

void lookForTargets(World& world, Unit& unit, bool mayUseCommandWeapons) {
    platform::AllocCount::endIfRefused();  // Among a mod's shots, an interceptor's search takes seconds.
    syncSlotMode(world, unit);
    if (unit.standing.fireOrder != fire_order::atWill) return;
    for (int slot = 0; slot < slotCount(*unit.type); ++slot) {
        const Weapon& weapon = unit.type->weapons[static_cast<std::size_t>(slot)];
        if ((unit.weapons.slotAuto >> slot & 1) == 0 || weapon.has(WeaponFlag::Dropped) ||
            (weapon.has(WeaponFlag::CommandFire) && !mayUseCommandWeapons))
            continue;
        const std::int32_t id = unit.weapons.slotTarget[static_cast<std::size_t>(slot)];
        const Unit* const target = world.unit(id);
        // A target that has gone out of reach or behind a wall is as good as none while others are near.
        if (target && sweepKeepsTarget(world, unit, slot, *target) &&
            slotInRange(world, unit, *target, slot) && slotClearShot(world, unit, *target, slot))
            continue;
        if (id != 0 && (!target || !isAlive(*target))) dropSlotTarget(world, unit, slot);
        chooseTarget(world, unit, slot);
    }
}

}  // namespace

bool isBadTarget(const UnitType& shooter, int slot, const UnitType& target) {
    return categoryMatch(
        shooter
            .badTargetCategory[static_cast<std::size_t>(shooter.scriptSlot(static_cast<std::size_t>(slot)))],
        target);
}

int dgunSlot(const UnitType& type) {
    for (int slot = 0; slot < weaponSlots; ++slot)
        if (isDgunSlot(type, slot)) return slot;
    return -1;
}

void listOwnedUnits(World& world) {
    for (auto& ids : world.roster.ownedIds) ids.clear();
    for (const Unit& unit : world.roster.units)
        if (unit.type && unit.alive())
            world.roster.ownedIds[static_cast<std::size_t>(unit.owner)].push_back(unit.id);
}

void tickFireSweep(World& world, int number) {
    constexpr int usualLimit = 250, sweepTicks = 30;
    Player& player = world.roster.players[static_cast<std::size_t>(number)];
    const std::vector<std::int32_t>& ids = world.roster.ownedIds[static_cast<std::size_t>(number)];
    const int limit = world.rules.unitLimit > 0 ? world.rules.unitLimit : usualLimit;

    // Goes on behind the unit where the last sweep has stopped, and ends with that one.
    std::size_t at =
        static_cast<std::size_t>(std::ranges::upper_bound(ids, player.sweepCursor) - ids.begin());
    int left = limit / sweepTicks + 1;
    for (std::size_t seen = 0; seen < ids.size(); ++seen, ++at) {
        if (at == ids.size()) at = 0;
        Unit& unit = *world.unit(ids[at]);
        if (!isAlive(unit) || unit.underConstruction) continue;
        if (!unit.type->weapons.empty()) lookForTargets(world, unit, player.computer);
        if (--left > 0) continue;
        player.sweepCursor = unit.id;
        return;
    }
}

std::int32_t retailSelectTarget(World& world, const Unit& unit, int slot, bool weaponRange) {
    if (slot < 0 || slot >= slotCount(*unit.type)) return 0;
    const std::int32_t radius = weaponRange ? unit.type->weapons[static_cast<std::size_t>(slot)].range
                                            : unit.type->sightDistance * (world.rules.doubleSight ? 2 : 1);
    const auto owner = static_cast<std::size_t>(unit.owner);
    const Player& player = world.roster.players[owner];
    thread_local std::vector<std::int32_t> candidates;
    candidates.clear();
    if (!player.visibleEnemies.empty())
        findEnemies(world, unit, radius, world.sight.enemiesInSight[owner], candidates);
    if (candidates.empty() && player.hasTargeting)
        findEnemies(world, unit, radius, world.sight.enemiesOnRadar[owner], candidates);
    return Choice(world, unit, slot).among(candidates);
}

std::int32_t retailHostScan(World& world, const Unit& unit) {
    const UnitWork& work = unit.work;
    if (unit.type->weapons.empty() || unit.standing.fireOrder != fire_order::atWill ||
        work.buildTarget != 0 || work.repairTarget != 0 || work.reclaimTarget != 0 ||
        (unit.type->onOffable && !isOn(world, unit)) ||
        (unit.owner == specialPlayer && world.roster.playerLimit >= 0))
        return 0;
    const bool makesUnits = !unit.factory.productionQueue.empty() || unit.factory.repeatType;
    if (unit.type->maxVelocity > Fixed() && makesUnits) return 0;
    return std::ranges::any_of(unit.orders, isAbsorbing) ? 0 : retailSelectTarget(world, unit, 0, false);
}

std::int32_t interceptorScan(const World& world, const Unit& unit, int slot) {
    if (slot >= slotCount(*unit.type) || unit.weapons.stockpile[static_cast<std::size_t>(slot)] == 0)
        return -1;
    const std::int64_t coverage = std::int64_t{unit.type->weapons[static_cast<std::size_t>(slot)].coverage}
                                  << 16;
    const auto& shots = world.combat.projectiles;
    const auto isNear = [&](Fixed a, Fixed b) {
        return std::abs(std::int64_t{a.raw()} - b.raw()) <= coverage;
    };
    const auto threatens = [&](const Projectile& shot) {
        return shot.weapon && shot.weapon->has(WeaponFlag::Targetable) && !shot.done && shot.life > 0 &&
               shot.ownerPlayer != unit.owner && isNear(shot.aimX, unit.x) && isNear(shot.aimZ, unit.z) &&
               std::ranges::find(shots, shot.serial, &Projectile::chaseSerial) == shots.end();
    };
    const auto found = std::ranges::find_if(shots, threatens);
    return found == shots.end() ? -1 : static_cast<std::int32_t>(found - shots.begin());
}

bool canAttackTarget(const World& world, const Unit& unit, const Unit& target) {
    return std::ranges::any_of(unit.type->weapons, [&](const Weapon& weapon) {
        return suitsAir(weapon, target) && weapon.damageVs(*target.type) > 0 &&
               (weapon.has(WeaponFlag::WaterWeapon) ? swimsTo(world, target)
                                                    : !aimPointSubmerged(world, weapon, target));
    });
}

bool isCloakedFrom(const World& world, const Unit& unit, const Unit& target) {
    return target.cloaked && !world.allied(unit.owner, target.owner);
}

bool canHit(const World& world, const Weapon& weapon, const Unit& target) {
    if (!suitsAir(weapon, target) || weapon.damageVs(*target.type) <= 0) return false;
    if (weapon.has(WeaponFlag::WaterWeapon)) return swimsTo(world, target);
    return !aimPointSubmerged(world, weapon, target) && !isSubmerged(world, target);
}

bool canHitNow(const World& world, const Unit& unit, const Unit& target) {
    return std::ranges::any_of(unit.type->weapons, [&](const Weapon& weapon) {
        return canHit(world, weapon, target) &&
               (weapon.has(WeaponFlag::WaterWeapon) || !isSubmerged(world, unit));
    });
}

const Unit* factoryAround(const World& world, const Unit& unit) {
    if (!unit.underConstruction || unit.site.yardHostId == 0) return nullptr;
    const Unit* const factory = world.unit(unit.site.yardHostId);
    const bool holds = factory && factory->alive() && factory->type &&
                       factory->type->maxVelocity <= Fixed() && factory->factory.childId == unit.id;
    return holds ? factory : nullptr;
}

}  // namespace vh::sim::combat
