/*
 * Runs a scenario's compiled groups for the players and keeps the state they work on. scriptFor
 * builds that state, setScenario hands it to the World and evaluates at once, and stepScenario
 * repeats the evaluation as ticks pass. Each evaluation moves the timers, then goes through the
 * players by index and through each one's groups by number. objectDied adds to the losses and
 * kills.
 */
#include "sim/scenario/scenario_script.h"

#include "sim/scenario/evaluation.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::scenario {
namespace {

constexpr int groupFired = -1;

// A log that fails must not end the match on this one peer.
void trace(ScenarioScript& script, int player, std::size_t group, int action, const crt::Rule* rule) {
    if (!script.traceHook) return;
    try {
        script.traceHook(script.elapsedTicks, player, static_cast<int>(group), action, rule);
    } catch (...) {
        script.traceHook = nullptr;
    }
}

// Timers move once per evaluation, not per tick. The sum is made in 64 bits and cast back, so it
// wraps round at the limit without undefined overflow.
void advanceTimers(ScenarioScript& script) {
    for (ScenarioPlayer& player : script.players)
        for (auto& [number, timer] : player.timers)
            timer.value = static_cast<std::int32_t>(std::int64_t{timer.value} + (timer.countUp ? 1 : -1));
}

// A player whom his own rules defeat still runs the rest of them this once.
void runGroupsOf(Evaluation& now, int player) {
    const std::vector<std::uint8_t>& done = now.stateOf(player).done;
    const auto isTrue = [&](const Condition& condition) { return holds(now, player, condition); };
    for (std::size_t number = 0; number < done.size(); ++number) {
        const Group& group = now.script.program->group(static_cast<std::size_t>(player), number);
        // A group without conditions counts as true. Conditions are tested when the group's turn
        // comes, after the actions of earlier groups. Until its `done` is set, a group fires at
        // each evaluation that finds them true.
        if (done[number] || !std::ranges::all_of(group.conditions, isTrue)) continue;
        trace(now.script, player, number, groupFired, nullptr);
        for (int place = 0; const Action& action : group.actions) {
            trace(now.script, player, number, place++, &action.source);
            runAction(now, player, number, action);
        }
    }
}

void runGroups(World& world) {
    ScenarioScript& script = *world.scripts.scenario;
    Evaluation now{world, script, Census(world), script.elapsedTicks == 0};
    advanceTimers(script);
    // inPlay is asked when each turn comes, so a player defeated by an earlier player's rules does
    // not run his own.
    for (int player = 0; player < now.playerCount(); ++player)
        if (now.inPlay(player)) runGroupsOf(now, player);
}

void count(ScenarioPlayer::Deaths& deaths, const UnitType& type) {
    if (deaths.firstType.empty()) deaths.firstType = type.name;
    ++deaths.byType[type.name];
}

}  // namespace

bool Evaluation::inPlay(int player) const {
    return script.takesPart(player) && !world.roster.players[static_cast<std::size_t>(player)].defeated;
}

ScenarioScript scriptFor(const World& world, const crt::Scenario& file, const TypeRegistry& registry,
                         std::uint32_t seatMask) {
    const int playerCount = world.playerCount();
    ScenarioScript script;
    script.program = compile(file, registry, playerCount, {world.terrain.mapWidth, world.terrain.mapHeight});
    // Four players give the mask 15. The cut at `seats` keeps out players for whom the program has
    // no list.
    script.activeMask = seatMask & ((1U << std::min(playerCount, seats)) - 1);
    // Everybody gets a record, as losses and kills are counted even for those who take no part;
    // their `done` stays empty.
    script.players.resize(static_cast<std::size_t>(playerCount));
    for (std::size_t player = 0; player < script.players.size(); ++player)
        if (script.takesPart(static_cast<int>(player)))
            script.players[player].done.resize(script.program->groupCount(player));
    return script;
}

void setScenario(World& world, ScenarioScript script) {
    world.scripts.scenario.emplace(std::move(script));
    runGroups(world);
}

void objectDied(ScenarioScript& script, const UnitType& type, int owner, int killer) {
    // An owner or killer outside the list of players is left out of the counts.
    const auto knows = [&](int player) { return player >= 0 && player < std::ssize(script.players); };
    if (knows(owner)) count(script.players[static_cast<std::size_t>(owner)].losses, type);
    if (knows(killer) && killer != owner) count(script.players[static_cast<std::size_t>(killer)].kills, type);
}

void stepScenario(World& world) {
    if (++world.scripts.scenario->elapsedTicks % 30 == 0) runGroups(world);
}

}  // namespace vh::sim::scenario
