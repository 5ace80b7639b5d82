/*
 * Closes the books of each active player every 30 ticks: it gathers what the units make and use,
 * pays from store and income, and records what stayed unpaid. vhEconomyTick sorts the living units
 * by owner and calls vhSettle for the players who are due. All of a player's units must be summed
 * before settle can tell which share is paid, and only then can closePeriod turn that share into
 * each unit's shortfall. The shortfalls carry over into the next period, where they hold back
 * converters, builders and missiles.
 */
#include "sim/economy/settlement.h"

#include "base/report.h"
#include "sim/economy/ledger.h"
#include "sim/economy/metal.h"
#include "sim/economy/stores.h"
#include "sim/planes/footprint.h"
#include "sim/sight/visibility.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <span>
#include <utility>
#include <vector>

// All sums are of 32-bit floats and depend on their order: units by id, what a player has of its own last.
namespace vh::sim::economy {
namespace {

constexpr std::uint32_t period = 30;  // ticks

// A footprint of 3 by 3 with 20 metal in each cell finds 9 + 180 = 189, which extractsMetal then
// scales. Cells off the map add only their one.
float extraction(const World& world, const Unit& unit) {
    const CellRect cells = footprintOf(unit);
    int found = cells.width * cells.height;  // bare ground gives a little, too
    for (std::int32_t z = cells.z; z < cells.z + cells.height; ++z)
        for (std::int32_t x = cells.x; x < cells.x + cells.width; ++x) found += cellMetal(world, {x, z});
    return static_cast<float>(found) * unit.type->extractsMetal;
}

// What the unit takes to run, and what it makes of that. A vehicle only consumes, and only while it moves or
// is switched on.
void run(const World& world, Unit& unit, float multiplier) {
    const UnitType& type = *unit.type;
    UnitAccount& account = unit.account;
    const bool isVehicle = type.maxVelocity > Fixed();
    if (!isOn(world, unit) && !(isVehicle && unit.speed != Fixed())) return;

    bool converts = false;  // energy into metal: not on credit
    // Negative use is income. converts stays false then, so such a type gets no metal from the
    // branches below.
    if (type.energyUse < 0) {
        account.energyMade += -type.energyUse * multiplier;
    } else {
        account.energyUsed += type.energyUse;
        // In debt the use is still shown, but the unit demands no energy and makes no metal.
        converts = account.energyShortfall <= 0;
        if (converts) account.energyDemand += type.energyUse;
    }
    if (isVehicle) return;

    if (type.extractsMetal > 0) {
        // The footprint is searched once and the rate kept in the account; only a rate of 0 is
        // worked out again.
        if (account.metalRate == 0) account.metalRate = extraction(world, unit);
        if (converts) account.metalMade += account.metalRate * multiplier;
    } else if (type.makesMetal != 0) {
        if (converts) account.metalMade += static_cast<float>(type.makesMetal) * multiplier;
    } else if (type.windGenerator > 0) {
        constexpr float fullWind = 5000;
        // A wind of 2500 gives half the output, and anything above 5000 no more than the full one.
        const float wind = std::min(1.0f, static_cast<float>(world.weather.wind.speed) / fullWind);
        account.energyMade += type.windGenerator * wind * multiplier;
    } else if (type.tidalGenerator > 0) {
        account.energyMade += type.tidalGenerator * world.rules.tidalStrength * multiplier;
    }
}

// A cloak is paid for the whole period in advance, out of what is in store.
void payCloak(World& world, PlayerEconomy& player, Unit& unit) {
    const UnitType& type = *unit.type;
    if (!type.canCloak() || !unit.sight.cloakWanted || world.clock.tick < unit.sight.cloakBlockedUntil)
        return;
    const auto cost = static_cast<float>(
        toInt32(static_cast<double>(unit.speed != Fixed() ? type.cloakCostMoving : type.cloakCost)));
    // The price leaves the store before settle reads it, so it is not added to the demand. Units
    // that come earlier in the list are served first, and one that cannot pay loses its cloak.
    const bool paid = player.energy >= cost;
    if (paid) {
        player.energy -= cost;
        unit.account.energyUsed += cost;
    }
    // Called only on the change from visible to cloaked, which is why it comes before the flag is
    // set.
    if (paid && !unit.cloaked) noteCloaked(world, unit);
    unit.cloaked = paid;
}

void collect(World& world, PlayerEconomy& player, Unit& unit) {
    const UnitType& type = *unit.type;
    run(world, unit, player.incomeMultiplier);
    // These two are credited outside of run, so they also flow while the unit is switched off.
    unit.account.energyMade += type.energyMake * player.incomeMultiplier;
    unit.account.metalMade += type.metalMake * player.incomeMultiplier;
    payCloak(world, player, unit);
}

struct Sums {
    float made = 0, used = 0, demand = 0, shortfall = 0;
    void add(const UnitLedger& unit) {
        made += unit.made;
        used += unit.used;
        demand += unit.demand;
        shortfall += unit.shortfall;
    }
};

// How much of what was asked for could be paid, 0 to 1.
struct Paid {
    float debts = 1, demand = 1;
    // If all debts but only half of the demand were paid, a new demand of 40 and an old debt of 10
    // leave a shortfall of 20.
    float leftOver(float newDemand, float oldDebt) const {
        return (1 - demand) * newDemand + (1 - debts) * oldDebt;
    }
};

// Takes what it can from available and returns the share that was covered. Asking for 0 of an
// empty store counts as paid in full, which avoids dividing by 0.
float pay(float& available, float asked) {
    if (available >= asked) {
        available -= asked;
        return 1;
    }
    return std::exchange(available, 0.0f) / asked;
}

// Old debts come before new wishes, and both before the store overflows.
Paid settle(const PlayerLedger& player, const Sums& units) {
    // received enters the store here, through the income. given only shows in the expense: vhShare
    // has already taken it out of the store.
    player.income = player.received + units.made;
    player.expense = player.given + units.used;
    player.produced += static_cast<double>(player.income);

    float available = player.stored + player.income;
    Paid paid;
    // With 50 in store, an income of 30, debts of 20 and a demand of 120, the debts are paid in
    // full. The 60 left cover half of the demand, and the store ends at 0.
    paid.debts = pay(available, player.shortfall + units.shortfall);
    paid.demand = pay(available, player.demand + units.demand);
    if (available > player.storage) {
        player.wasted += static_cast<double>(available) - static_cast<double>(player.storage);
        available = player.storage;
    }
    player.stored = available;

    player.lastReceived = std::exchange(player.received, 0.0f);
    player.lastGiven = std::exchange(player.given, 0.0f);
    player.shortfall = paid.leftOver(std::exchange(player.demand, 0.0f), player.shortfall);
    return paid;
}

// The units of a player all get the same shares, so none is served before another.
void closePeriod(const UnitLedger& unit, const Paid& paid) {
    unit.lastMade = std::exchange(unit.made, 0.0f);
    unit.lastUsed = std::exchange(unit.used, 0.0f);
    unit.shortfall = paid.leftOver(std::exchange(unit.demand, 0.0f), unit.shortfall);
}

void vhSettle(World& world, PlayerEconomy& player, std::span<Unit* const> units) {
    Sums energy, metal;
    const Stores stores = storesOf(player, units);
    // Set before settle runs, because that cuts the stores down to this capacity.
    player.energyStorage = stores.energy;
    player.metalStorage = stores.metal;
    for (Unit* const unit : units) {
        // A unit under construction earns and uses nothing by itself, but what its account already
        // holds is still summed and closed.
        if (!unit->underConstruction) collect(world, player, *unit);
        energy.add(ledgerOf(unit->account, Resource::Energy));
        metal.add(ledgerOf(unit->account, Resource::Metal));
    }
    const Paid paidEnergy = settle(ledgerOf(player, Resource::Energy), energy);
    const Paid paidMetal = settle(ledgerOf(player, Resource::Metal), metal);
    for (Unit* const unit : units) {
        closePeriod(ledgerOf(unit->account, Resource::Energy), paidEnergy);
        closePeriod(ledgerOf(unit->account, Resource::Metal), paidMetal);
    }
}

void log(const World& world, std::size_t index, const PlayerEconomy& p) {
    // The environment is read on the first call only, so a later change to it has no effect.
    static const bool isWanted = std::getenv("VH_ECONLOG") != nullptr;
    if (!isWanted) return;
    const auto number = [](float value) { return static_cast<double>(value); };
    logLine("econ t=%u p=%d E %.1f/%.0f +%.2f -%.2f  M %.1f/%.0f +%.2f -%.2f wind %d", world.clock.tick,
            static_cast<int>(index), number(p.energy), number(p.energyStorage), number(p.energyIncome),
            number(p.energyExpense), number(p.metal), number(p.metalStorage), number(p.metalIncome),
            number(p.metalExpense), world.weather.wind.speed);
}

}  // namespace

void vhEconomyTick(World& world) {
    const std::uint32_t now = world.clock.tick;
    const std::span players =
        std::span(world.roster.players).first(static_cast<std::size_t>(world.playerCount()));
    const auto isDue = [now](const Player& player) {
        return player.economy.active && now >= player.economy.nextSettleTick;
    };
    // Ticks on which nobody is due end here, before the units are sorted by owner.
    if (std::ranges::none_of(players, isDue)) return;

    // As a rule all players are due on the same tick.
    std::array<std::vector<Unit*>, playerSlots> owned;
    // A living unit with a type needs an owner from 0 to playerSlots - 1, since it serves as the
    // index.
    for (Unit& unit : world.roster.units)
        if (unit.alive() && unit.type) owned[static_cast<std::size_t>(unit.owner)].push_back(&unit);
    for (std::size_t i = 0; i < players.size(); ++i) {
        if (!isDue(players[i])) continue;
        PlayerEconomy& player = players[i].economy;
        vhSettle(world, player, owned[i]);
        log(world, i, player);
        // Counting from the due tick keeps the rhythm when a settlement comes late: due at 60 and
        // done at 65, the next is at 90. Done only at 100, that would already be past, so the next
        // line starts afresh at 130.
        player.nextSettleTick += period;
        if (now >= player.nextSettleTick) player.nextSettleTick = now + period;
    }
}

}  // namespace vh::sim::economy
