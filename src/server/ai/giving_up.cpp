#include "server/ai/giving_up.h"

#include "server/ai/marching.h"
#include "server/ai/order_reading.h"
#include "server/ai/stocktaking.h"
#include "sim/world/scenario_state.h"
#include "sim/world/world.h"

#include <map>

namespace vh::ai {
namespace {

std::int32_t hitsOfTeam(const Turn& turn) {
    const auto& players = turn.world.roster.players;
    std::int32_t hits = 0;
    for (int seat = 0; seat < turn.world.playerCount(); ++seat)
        if (turn.world.allied(seat, turn.brain.player))
            hits += players[static_cast<std::size_t>(seat)].stats.combatCount;
    return hits;
}

// Those of a classic player also set out for enemies on other islands.
bool canCarryOutAttack(const Turn& turn, const Unit& unit) {
    return std::ranges::any_of(ordersOf(unit), [&](const sim::Order& order) {
        const Unit* const target = sim::isAttack(order) ? turn.living(order.targetId) : nullptr;
        return target && canFight(turn, unit, *target);
    });
}

// A person decides for himself when he has lost, and until then he may need his ally's last radar.
bool playsOn(Turn& turn, const Unit& unit) {
    const bool isPersons = !turn.world.roster.players[static_cast<std::size_t>(unit.owner)].computer;
    return isPersons || canBuild(turn, unit) || canCarryOutAttack(turn, unit);
}

// True when nobody else can build either, and each other team has less left: whoever hides from him then has
// not won.
bool isStrongest(Turn& turn) {
    std::map<std::int32_t, float> worth;  // by team
    for (const Unit& unit : turn.world.roster.units) {
        if (!unit.alive() || !unit.type || !turn.world.isPlayer(unit.owner)) continue;
        if (canBuild(turn, unit)) return false;
        worth[turn.world.roster.players[static_cast<std::size_t>(unit.owner)].team] += buildCost(*unit.type);
    }
    const float own = std::exchange(worth[turn.player().team], 0.0f);
    return std::ranges::all_of(worth, [&](const auto& team) { return team.second < own; });
}

}  // namespace

void taskGiveUp(Turn& turn) {
    constexpr Tick patience = 3600;
    // There, those who only stand about have their part, too.
    if (turn.temper.campaign || hasScenarioOutcomes(turn.world)) return;
    auto& [lastAt, lastHits] = turn.brain.lastAction;
    const std::int32_t hits = hitsOfTeam(turn);
    const bool hasFought = std::exchange(lastHits, hits) != hits;
    const auto isOfTeam = [&](const Unit& unit) {
        return unit.alive() && unit.type && turn.world.allied(unit.owner, turn.brain.player);
    };
    // Almost always he has a builder himself, and then nobody has to look through thousands of units.
    const bool isAtWork = hasFought || expectsReinforcements(turn) || turn.enemies().empty() ||
                          std::ranges::any_of(turn.world.roster.units, [&](const Unit& unit) {
                              return isOfTeam(unit) && playsOn(turn, unit);
                          });
    if (isAtWork) lastAt = turn.now;
    if (turn.now - lastAt < patience || isStrongest(turn)) return;
    for (const Unit* const unit : turn.own())  // A second command would take the first one back.
        if (unit->hits.selfDestructTimer == -1) turn.selfDestruct(unit->id);
}

}  // namespace vh::ai
