/*
 * Carries out one action of a scenario rule for the player whose rule fired. runAction picks by
 * the action's code and changes the player's script state or economy, or hands over to a helper
 * that acts on units. The helpers choose units through now.census and mark it as outdated once
 * units are created, killed or handed over, so that the next question counts afresh.
 */
#include "sim/build/ownership.h"
#include "sim/orders/entry.h"
#include "sim/scenario/evaluation.h"
#include "sim/scenario/operations.h"
#include "sim/world/world.h"

#include <algorithm>
#include <string>

namespace vh::sim::scenario {
namespace {

// The values of a file may be anything, so sums wrap round instead of overflowing.
std::int32_t wrapped(std::int64_t value) { return static_cast<std::int32_t>(value); }

// A flag that was never set stays unset; SetFlag is what creates one. `by` has 64 bits because
// SubtractFromFlag may negate -2147483648, whose opposite does not fit in 32.
void changeFlag(ScenarioPlayer& state, std::uint8_t letter, std::int64_t by) {
    if (const auto flag = state.flags.find(letter); flag != state.flags.end())
        flag->second = wrapped(flag->second + by);
}

// Drops the oldest message when the list is full, so it never grows past mostMessages.
void say(ScenarioScript& script, std::int32_t to, std::string text) {
    if (script.messages.size() == ScenarioScript::mostMessages) script.messages.pop_front();
    script.messages.push_back({script.elapsedTicks, to, std::move(text)});
}

// Reads the flag of the player whose rule fired, but addresses the message to action.player. The
// value stands between two texts: "Left: ", 3 and " units" give "Left: 3 units". An unset flag
// shows nothing.
void showFlag(Evaluation& now, int player, const Action& action) {
    const auto& flags = now.stateOf(player).flags;
    if (const auto flag = flags.find(action.flag); flag != flags.end())
        say(now.script, action.player,
            action.source.args[1] + std::to_string(flag->second) + action.source.args[3]);
}

enum class Whom { Himself, HisTeam, HisEnemies };

// To win defeats nobody. To lose takes a player's units, even when he has won before.
void decide(Evaluation& now, int player, Whom whom, std::int8_t outcome) {
    for (int each = 0; each < now.playerCount(); ++each) {
        // For HisTeam this picks players for whom allied is true, for HisEnemies those for whom it
        // is false.
        const bool chosen = whom == Whom::Himself ? each == player
                                                  : now.world.allied(player, each) == (whom == Whom::HisTeam);
        if (!chosen || !now.script.takesPart(each)) continue;
        // The first verdict stays. A player who has won and then loses keeps his win here, though
        // the next line still takes his units.
        if (now.stateOf(each).outcome == verdict::open) now.stateOf(each).outcome = outcome;
        if (outcome == verdict::lost && forceDefeat(now.world, each)) now.census.outdate();
    }
}

// Without a type or a region nothing happens. An id of 0 means that no unit came into being, so
// the census still holds.
void createOne(Evaluation& now, int player, const Action& action) {
    if (action.type && action.area && createUnit(now.world, *action.type, player, *action.area) != 0)
        now.census.outdate();
}

void destroyAll(Evaluation& now, int player, const Action& action) {
    // The list is a copy, so outdating the census inside the loop does not disturb the walk.
    for (const Census::Entry& unit : now.census.unitsOf(player, action)) {
        destroyUnit(now.world, unit.id, withoutTrace);
        now.census.outdate();
    }
}

// Collects the ids from the other slots before any unit changes hands, then goes by ascending id
// across owners: if slot 0 has unit 7 and slot 2 has unit 3, unit 3 goes first. It walks all
// playerSlots, not just the players of the script.
void captureAll(Evaluation& now, int player, const Action& action) {
    std::vector<std::int32_t> ids;
    for (int owner = 0; owner < playerSlots; ++owner)
        if (owner != player)
            for (const Census::Entry& unit : now.census.unitsOf(owner, action)) ids.push_back(unit.id);
    std::ranges::sort(ids);
    for (const std::int32_t id : ids)
        if (build::changeOwner(now.world, *now.world.unit(id), player)) now.census.outdate();
}

// unitsOf does not ask whether a unit is controlled, so those under construction are included.
void healAll(Evaluation& now, int player, const Action& action) {
    for (const Census::Entry& unit : now.census.unitsOf(player, action))
        healUnit(*now.world.unit(unit.id), action.number);
}

void damageAll(Evaluation& now, int player, const Action& action) {
    for (const Census::Entry& entry : now.census.unitsOf(player, action)) {
        Unit& unit = *now.world.unit(entry.id);
        damageUnit(now.world, unit, action.number);
        // The census keeps no health, just whether any is left, so damage that a unit survives
        // needs no recount.
        if (unit.health <= Fixed()) now.census.outdate();
    }
}

// Returns the map units at which the middle cell begins.
float middleOf(std::int32_t first, std::int32_t last) {
    // Halves the distance, rounding towards the first cell: 3 to 8 gives 3 + 5 / 2 = 5. The
    // distance wraps to 32 bits before it is halved.
    const std::int64_t cell = first + std::int64_t{wrapped(std::int64_t{last} - first) / 2};
    // A cell is 1 << 20 raw units, which is 16 map units of 65536 each, so cell 5 begins at 80.
    return Fixed::fromRaw(wrapped(cell * (1 << 20))).toFloat();
}

// Sends the controlled units to one common point. The final false means that the order is not
// appended to those a unit already has.
void moveAll(Evaluation& now, int player, const Action& action) {
    if (!action.destination) return;
    const auto [first, last] = *action.destination;
    for (const Census::Entry& unit : now.census.unitsOf(player, action))
        if (unit.controlled)
            orders::order(now.world, unit.id, middleOf(first.x, last.x), middleOf(first.z, last.z), false);
}

// A negative amount takes away, and neither resource falls below 0: 30 energy less 50 leaves 0. No
// upper limit is applied here.
void addResources(PlayerEconomy& economy, float amount) {
    economy.energy = std::max(0.0F, economy.energy + amount);
    economy.metal = std::max(0.0F, economy.metal + amount);
}

}  // namespace

// `player` must be a valid index into both the script's players and the roster, since neither
// access is checked.
void runAction(Evaluation& now, int player, std::size_t group, const Action& action) {
    ScenarioPlayer& state = now.stateOf(player);
    PlayerEconomy& economy = now.world.roster.players[static_cast<std::size_t>(player)].economy;
    // A float holds whole numbers exactly up to 16777216; 16777217 would already be rounded.
    const auto amount = static_cast<float>(action.number);

    using enum crt::ActionCode;
    // clang-format off
    switch (action.code) {
        // Starting a timer that exists replaces its value and its direction.
        case StartCountdown:    state.timers[action.timer] = {.value = action.number, .countUp = false}; break;
        case StartTimer:        state.timers[action.timer] = {.value = action.number, .countUp = true}; break;
        case SetFlag:           state.flags[action.flag] = action.number; break;
        case AddToFlag:         changeFlag(state, action.flag, action.number); break;
        // Widened before the minus sign, because negating the lowest 32-bit number would overflow.
        case SubtractFromFlag:  changeFlag(state, action.flag, -std::int64_t{action.number}); break;
        // Marks the group as done for this player alone; the same number in another player's state
        // is untouched.
        case DisableGroup:      state.done[group] = 1; break;

        case CreateUnit:        createOne(now, player, action); break;
        case DestroyUnits:      destroyAll(now, player, action); break;
        case CaptureUnits:      captureAll(now, player, action); break;
        case HealUnits:         healAll(now, player, action); break;
        case DamageUnits:       damageAll(now, player, action); break;
        case MoveUnits:         moveAll(now, player, action); break;

        case ShowGameTime:      now.script.showGameTime = true; break;
        case ShowMessage:       say(now.script, action.player, action.source.args[1]); break;
        case ShowFlag:          showFlag(now, player, action); break;

        case SetStorage:        economy.storageOverride = amount; break;
        // Storing 0 removes the override, so SetStorage with the number 0 comes to the same.
        case ClearStorage:      economy.storageOverride = 0; break;
        case SetResources:      economy.energy = economy.metal = std::max(0.0F, amount); break;
        case AddResources:      addResources(economy, amount); break;
        case SubtractResources: addResources(economy, -amount); break;

        case Win:               decide(now, player, Whom::Himself, verdict::won); break;
        case Lose:              decide(now, player, Whom::Himself, verdict::lost); break;
        case TeamWins:          decide(now, player, Whom::HisTeam, verdict::won); break;
        case TeamLoses:         decide(now, player, Whom::HisTeam, verdict::lost); break;
        case EnemiesWin:        decide(now, player, Whom::HisEnemies, verdict::won); break;
        case EnemiesLose:       decide(now, player, Whom::HisEnemies, verdict::lost); break;
    }
    // clang-format on
}

}  // namespace vh::sim::scenario
