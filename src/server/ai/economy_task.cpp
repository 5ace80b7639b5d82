/*
 * Goes through the brain's buildings, switches their metal makers by the state of the funds and
 * keeps their factories supplied with work, then orders missiles for the silos among the towers.
 * The silos come last and only get something while energy is plentiful. Nothing is remembered
 * between runs, as each decision is read afresh from the world.
 */
#include "server/ai/economy_task.h"

#include "server/ai/build_choice.h"
#include "server/ai/stocktaking.h"
#include "sim/economy/stockpile.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

namespace vh::ai {
namespace {

// With 400 metal, 900 energy is a surplus, being more than 800. With 450 it is not, and the maker
// goes off without the further tests that switching on needs.
void switchMetalMaker(Turn& turn, const Unit& maker) {
    const sim::PlayerEconomy& funds = turn.player().economy;
    const bool wanted = funds.energy > 2 * funds.metal;
    // Not all come on in the same second, or together they would use the surplus up.
    if (wanted && (funds.energyIncome <= funds.energyExpense || turn.brain.dice.below(5) == 0)) return;
    if (wanted != isOn(turn.world, maker)) turn.activate(maker.id, wanted);
}

void feedFactory(Turn& turn, const Unit& factory) {
    const KnownType& known = turn.typeOf(factory);
    const std::vector<const UnitType*>& queue = factory.factory.productionQueue;
    if (!known.facts.builds) return;
    if (queue.empty()) {
        const KnownType* const next = choose(turn, known, positionOf(factory), &factory);
        if (next) turn.train(factory.id, next->type->name);
    } else if (factory.factory.childId == 0 && !hasGroundFor(turn, factory, *queue.front())) {
        // Only a queue whose first unit has not been begun is stopped. A unit under construction
        // is left to finish.
        turn.stop(factory.id);
    }
}

void stockSilo(Turn& turn, const Unit& silo) {
    const Armament armament = turn.typeOf(silo).facts.armament;
    // Missiles on order count as well, or each run would order the same one again.
    const std::int32_t missiles = silo.weapons.stockpile[0] + sim::stockpile::queuedStock(silo, 0);
    if (armament == Armament::Launcher && turn.temper.buildNukes && missiles < 1)
        turn.train(silo.id, "MAKENUKE");
    if (armament == Armament::Interceptor && turn.temper.buildAntiNukes && missiles < 2)
        turn.train(silo.id, "MAKEANTI");
}

}  // namespace

void taskEconomy(Turn& turn) {
    for (const UnitId id : turn.brain.squads.buildings) {
        const Unit* const building = turn.living(id);
        if (!building) continue;
        if (building->type->makesMetal != 0) switchMetalMaker(turn, *building);
        feedFactory(turn, *building);
    }
    const sim::PlayerEconomy& funds = turn.player().economy;
    // With a storage of 1000, silos wait below 500 energy. A storage of zero is taken as 1.
    if (funds.energy < 0.5f * std::max(funds.energyStorage, 1.0f) ||
        funds.energyExpense >= funds.energyIncome)
        return;
    for (const UnitId id : turn.brain.squads.towers)
        if (const Unit* const tower = turn.living(id)) stockSilo(turn, *tower);
}

}  // namespace vh::ai
