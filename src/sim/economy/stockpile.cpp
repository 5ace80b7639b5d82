/*
 * Builds missiles into a unit's stock and spreads their price over the reload time. Orders change
 * the queue of a slot, tick wakes the slot's job when its wait is over, and build pays for a step
 * and returns the next wait. A shortfall in the unit's account halts the job but leaves its
 * progress as it was.
 */
#include "sim/economy/stockpile.h"

#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::stockpile {
namespace {

constexpr int fullStock = 200;
constexpr std::int32_t stepTicks = 5;
constexpr std::uint32_t pauseInDebt = 10, pauseWhenFull = 300;

// A missile is paid for in steps of a few ticks of its reload time.
bool payForStep(UnitAccount& account, const Weapon& weapon, StockJob& job) {
    // The last step may be shorter: with 12 reload ticks, progress goes 5, 10, 12.
    const std::int32_t whole = weapon.reloadTicks, paid = std::min(job.progress + stepTicks, whole);
    // A step costs the difference between two whole running totals, so that rounding does not add
    // up over a missile. For a cost of 90 and 30 reload ticks, the second step takes 30 - 15 = 15.
    // Without a reload time the missile is free.
    const auto share = [&](float cost) {
        const auto upTo = [&](std::int32_t ticks) {
            return std::int64_t{whole == 0 ? 0 : toInt32(static_cast<double>(cost) * ticks / whole)};
        };
        return static_cast<float>(upTo(paid) - upTo(job.progress));
    };
    const float energy = share(weapon.energyPerShot), metal = share(weapon.metalPerShot);
    account.energyDemand += energy;
    account.metalDemand += metal;
    if (account.energyShortfall > 0 || account.metalShortfall > 0) return false;
    account.energyUsed += energy;
    account.metalUsed += metal;
    job.progress = paid;
    return true;
}

// Returns the ticks until there is more to do.
std::uint32_t build(Unit& unit, std::size_t slot) {
    const Weapon& weapon = unit.type->weapons[slot];
    StockJob& job = unit.weapons.stockJobs[slot];
    std::uint8_t& stock = unit.weapons.stockpile[slot];
    // A finished missile leads straight on to the first step of the next, in the same call.
    for (; job.queued > 0; --job.queued) {
        // The queue is kept while the stock is full, and looked at again after the pause.
        if (stock >= fullStock) return pauseWhenFull;
        if (!payForStep(unit.account, weapon, job)) return pauseInDebt;
        if (job.progress < weapon.reloadTicks) return stepTicks;
        ++stock;
        job.progress = 0;
    }
    return 0;
}

}  // namespace

void orderBuildWeapon(World& world, std::int32_t id, int slot, std::int32_t count) {
    Unit* const unit = world.unit(id);
    if (!unit || !unit->alive() || !unit->type || unit->underConstruction || slot < 0 ||
        slot >= slotCount(*unit->type))
        return;
    const auto index = static_cast<std::size_t>(slot);
    if (!unit->type->weapons[index].has(WeaponFlag::Stockpile)) return;
    StockJob& job = unit->weapons.stockJobs[index];
    // A negative count takes orders back. The sum is made in 64 bits so that it cannot overflow
    // before it is limited.
    job.queued = saturate32(std::int64_t{job.queued} + count);
    // Clearing the job also drops the progress of a missile that was partly paid for.
    if (job.queued <= 0) job = {};
}

std::int32_t queuedStock(const Unit& unit, int slot) {
    return unit.weapons.stockJobs[static_cast<std::size_t>(slot)].queued;
}

float stockProgress(const Unit& unit, int slot) {
    const auto index = static_cast<std::size_t>(slot);
    const std::int32_t paid = unit.weapons.stockJobs[index].progress;
    // Progress above 0 implies a reload time above 0, so the early answer also avoids a division
    // by 0.
    return paid == 0 ? 0.0f : static_cast<float>(paid) / unit.type->weapons[index].reloadTicks;
}

void tick(const World& world, Unit& unit) {
    for (std::size_t slot = 0; slot < weaponSlots; ++slot) {
        StockJob& job = unit.weapons.stockJobs[slot];
        // Paralysis leaves wakeTick alone, so a job whose wait ran out meanwhile goes on as soon
        // as it ends.
        if (job.queued > 0 && unit.paralysisTicks <= 0 && world.clock.tick >= job.wakeTick)
            job.wakeTick = world.clock.tick + build(unit, slot);
    }
}

}  // namespace vh::sim::stockpile
