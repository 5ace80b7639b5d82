/*
 * Charges units for building, repairs and shots, and credits what reclaiming yields. Work is
 * booked as demand in the worker's account and paid at the next settlement; a shortfall left over
 * from an earlier one stops it. Shots are taken out of the owner's store at once, or refused.
 */
#include "sim/economy/payments.h"

#include "sim/types/unit_type.h"
#include "sim/units/work_animation.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>

namespace vh::sim::economy {
namespace {

void heal(Unit& unit, std::int32_t points) {
    unit.health = Fixed::fromInt(std::min(unit.health.floorInt() + points, unit.type->maxDamage));
}

}  // namespace

// Work goes by whole thirtieths of a builder's speed: one with 59 is no faster than one with 30.
float econBuildFraction(World&, Unit& builder, Unit& target) {
    const UnitType& type = *target.type;
    UnitSite& site = target.site;
    if (!site.buildStarted) {
        site.buildStarted = true;
        // buildLeft runs from 1 down to 0. The first call sets it and goes on to do the first
        // piece of work.
        site.buildLeft = 1;
    } else if (site.buildLeft <= 0) {
        return 0;
    }
    const float speed = std::floor(
        static_cast<float>(toInt32(static_cast<double>(builder.type->workerTime))) / ticksPerSecond);
    // With speed 3 and a build time of 300, a call does 0.01 of the work. The clamp shortens the
    // last step, so no more than the rest is charged.
    const float left = std::clamp(site.buildLeft - speed / std::max(1.0f, type.buildTime), 0.0f, 1.0f);
    const float done = site.buildLeft - left;
    const float energy = type.buildCostEnergy * done, metal = type.buildCostMetal * done;

    // The player sees what the work would cost also while it stands still for want of it.
    UnitAccount& account = builder.account;
    account.energyUsed += energy;
    account.metalUsed += metal;
    // Debt in either resource stops the work. Nothing is added to the demand then, and -1 sets
    // this apart from 0, which means that no work was left or none was done.
    if (account.energyShortfall > 0 || account.metalShortfall > 0) return -1;
    account.energyDemand += energy;
    account.metalDemand += metal;

    const auto pointsOf = [&](float share) {
        return toInt32(static_cast<double>(share * static_cast<float>(type.maxDamage)));
    };
    // The two totals are made whole, not the small share between them. Otherwise the fractions of
    // a point would go astray over many steps; this way a full build adds up to maxDamage.
    heal(target, pointsOf(site.buildLeft) - pointsOf(left));
    site.buildLeft = left;
    return done;
}

bool econRepairStep(World&, Unit& repairer, Unit& target) {
    UnitAccount& account = repairer.account;
    // A point of health costs one energy and no metal.
    account.energyUsed += 1;
    if (account.energyShortfall > 0) return false;
    account.energyDemand += 1;
    heal(target, 1);
    return true;
}

bool payRepair(World& world, Unit& repairer, Unit& target) {
    if (!econRepairStep(world, repairer, target)) return false;
    spray(repairer);
    // False means either that the step was not paid or that the target still needs more.
    return target.health >= Fixed::fromInt(target.type->maxDamage);
}

bool payShot(World& world, Unit& unit, const Weapon& weapon, int slot) {
    // These missiles were paid for while they were built, so one in stock is enough. The stock is
    // not lowered here.
    if (weapon.has(WeaponFlag::Stockpile))
        return slot >= 0 && slot < weaponSlots && unit.weapons.stockpile[static_cast<std::size_t>(slot)] != 0;
    if (weapon.energyPerShot <= 0 && weapon.metalPerShot <= 0) return true;
    if (!world.isPlayer(unit.owner)) return false;
    PlayerEconomy& player = world.roster.players[static_cast<std::size_t>(unit.owner)].economy;
    // Both resources are checked before either is taken, so a refused shot costs nothing.
    if (weapon.energyPerShot > player.energy || weapon.metalPerShot > player.metal) return false;
    player.energy -= weapon.energyPerShot;
    player.metal -= weapon.metalPerShot;
    // Only the use is recorded. As demand it would be charged a second time at the settlement.
    unit.account.energyUsed += weapon.energyPerShot;
    unit.account.metalUsed += weapon.metalPerShot;
    return true;
}

void creditReclaimed(const World& world, Unit& builder, double energy, double metal) {
    double share = 1;
    if (builder.owner >= 0 && builder.owner < world.playerCount()) {
        const float handicap =
            world.roster.players[static_cast<std::size_t>(builder.owner)].economy.incomeMultiplier;
        // Seven tenths are no exact float, and the setting means the tenths.
        share = handicap == 0.7f ? 0.7 : static_cast<double>(handicap);
    }
    // Product and sum are made in double and rounded to float once, at the end.
    const auto add = [share](float& income, double yield) {
        income = static_cast<float>(yield * share + static_cast<double>(income));
    };
    add(builder.account.energyMade, energy);
    add(builder.account.metalMade, metal);
}

// Only the metal that was in it; what it took to put it together is lost.
void creditReclaimDeath(World& world, const Unit& dead) {
    Unit* const builder = world.unit(dead.hits.lastAttackerId);
    if (!builder || !builder->type || !dead.type) return;
    float missing = 0;
    // With a quarter left to build, a unit that costs 200 metal yields 150. A site where work
    // never began yields nothing.
    if (dead.underConstruction) missing = dead.site.buildStarted ? dead.site.buildLeft : 1;
    creditReclaimed(world, *builder, 0,
                    (1.0 - static_cast<double>(missing)) * static_cast<double>(dead.type->buildCostMetal));
}

}  // namespace vh::sim::economy
