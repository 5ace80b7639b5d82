/*
 * Answers who has won, hands out script messages, and records the events that mission and scenario
 * scripts react to. Deaths and changes of owner are queued in world.scripts, whereas a capture
 * marks its mission conditions at once. The scripts' state is also folded into a digest, where the
 * order, the width and the sign of each value count. Without a script attached, verdicts are open
 * and nothing is queued or folded.
 */
#include "sim/world/scenario_state.h"

#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <utility>

namespace vh::sim {
namespace {

// A decision by the script outranks the roster, so a player who has already won stays a winner
// even if he is defeated later. The scenario must be attached, because it is dereferenced
// unchecked.
int outcomeOfPlayer(const World& world, std::size_t player) {
    const std::vector<ScenarioPlayer>& players = world.scripts.scenario->players;
    if (player >= players.size()) return verdict::open;
    if (players[player].outcome != verdict::open) return players[player].outcome;
    return world.roster.players[player].defeated ? verdict::lost : verdict::open;
}

// The two widenings differ for negative values: -1 becomes 64 set bits with the sign, but only the
// low 32 without it. Swapping one for the other changes the digest.
std::uint64_t withSign(std::int32_t value) { return static_cast<std::uint64_t>(std::int64_t{value}); }
std::uint64_t withoutSign(std::int32_t value) { return static_cast<std::uint32_t>(value); }

void foldMission(const MissionScript& script, std::uint64_t& hash) {
    const auto fold = [&](std::uint64_t value) {
        hash ^= value + 0x9E3779B97F4A7C15 + (hash << 6) + (hash >> 2);
    };
    fold(withSign(script.outcome));
    fold(withSign(script.countdown));
    fold(withSign(script.pendingOutcome));
    fold(script.enabled);
    constexpr int unusedWords = 112;  // They say nothing, but recorded digests include them.
    for (int word = 0; word < unusedWords; ++word) fold(0);
    fold(withoutSign(script.ticks));
    for (const UnitType* const type : script.commanderTypes) {
        // A missing type still folds the closing zero, so each of the two places leaves its mark.
        if (type)
            for (const char letter : type->name) fold(static_cast<std::uint8_t>(letter));
        fold(0);
    }
    for (const MissionCondition& condition : script.conditions) {
        fold(condition.met);
        fold(withoutSign(condition.counter));
    }
}

void foldScenario(const ScenarioScript& script, std::uint64_t& hash) {
    const auto fold = [&](std::uint64_t value) { hash = (hash ^ value) * 0x100000001B3; };
    const auto foldText = [&](const std::string& text) {
        for (const char letter : text) fold(static_cast<std::uint8_t>(letter));
    };
    const auto foldDeaths = [&](std::uint64_t tag, const ScenarioPlayer::Deaths& deaths) {
        // The map iterates in order of name, so the digest doesn't depend on the order in which
        // the types died.
        for (const auto& [name, count] : deaths.byType) {
            fold(tag);
            foldText(name);
            fold(withSign(count));
        }
    };
    fold(withoutSign(script.elapsedTicks));
    fold(script.activeMask);
    for (const ScenarioPlayer& player : script.players) fold(static_cast<std::uint8_t>(player.outcome));
    for (const ScenarioPlayer& player : script.players) {
        for (const auto& [letter, value] : player.flags) {
            fold(letter);
            fold(withSign(value));
        }
        // The shift binds before the xor. Timer 3 at 5 seconds, counting up, folds 6 ^ 1280 ^ 1 =
        // 1287; doubling the number leaves the lowest bit free for the direction.
        for (const auto& [number, timer] : player.timers)
            fold(withoutSign(number) * 2 ^ withoutSign(timer.value) << 8 ^ std::uint64_t{timer.countUp});
        foldDeaths(0x11, player.kills);
        foldDeaths(0x22, player.losses);
        // The size goes first, so that an empty name also leaves a trace and the end of the text
        // is fixed.
        for (const std::string* const first : {&player.kills.firstType, &player.losses.firstType}) {
            fold(first->size());
            foldText(*first);
        }
        for (const std::uint8_t done : player.done) fold(done);
    }
}

}  // namespace

int missionOutcome(const World& world) {
    return world.scripts.mission ? world.scripts.mission->outcome : verdict::open;
}

bool hasScenarioOutcomes(const World& world) { return static_cast<bool>(world.scripts.scenario); }

// Any negative player asks for the whole match. Verdicts of lost, won and lost give won, but a
// single open one among those who take part keeps the match open.
int scenarioOutcome(const World& world, int player) {
    if (!world.scripts.scenario) return verdict::open;
    if (player >= 0) return outcomeOfPlayer(world, static_cast<std::size_t>(player));
    const ScenarioScript& script = *world.scripts.scenario;
    // This stands if nobody has won, and also if nobody takes part.
    int whole = verdict::lost;
    for (std::size_t each = 0; each < script.players.size(); ++each) {
        if (!script.takesPart(static_cast<int>(each))) continue;
        const int his = outcomeOfPlayer(world, each);
        if (his == verdict::open) return verdict::open;
        if (his == verdict::won) whole = verdict::won;
    }
    return whole;
}

// The queue is emptied completely: messages for other seats are dropped here, not kept for a later
// call.
std::vector<ScenarioScript::Message> drainMessages(World& world) {
    std::vector<ScenarioScript::Message> shown;
    if (!world.scripts.scenario) return shown;
    ScenarioScript& script = *world.scripts.scenario;
    for (ScenarioScript::Message& message : script.messages)
        if (script.localSeat < 0 || message.player < 0 || message.player == script.localSeat)
            shown.push_back(std::move(message));
    script.messages.clear();
    return shown;
}

void emitConditionSound(World& world, MissionCondition& condition) {
    // A victory timer that runs out makes no sound, and neither does a condition that leads to
    // defeat.
    if (!condition.victory || !condition.met || condition.kind == MissionCondition::Kind::VictoryTimerRunsOut)
        return;
    // The exchange sets the flag and yields its old value, so repeated calls for a met condition
    // add one sound only.
    if (std::exchange(condition.soundPlayed, true)) return;
    constexpr std::int32_t highestPriority = 7;
    world.output.sounds.push_back(
        {.name = "Victory Condition", .tick = world.clock.tick, .kind = highestPriority});
}

void unitCaptured(World& world, const Unit& unit) {
    // The owner must still be the old one, since only units taken from the computer count.
    if (!world.scripts.mission || unit.owner != missionComputer) return;
    for (MissionCondition& condition : world.scripts.mission->conditions) {
        if (condition.kind != MissionCondition::Kind::CaptureUnitType || condition.type != unit.type)
            continue;
        // This has to be set before the call below, which ignores conditions that are not met.
        condition.met = true;
        emitConditionSound(world, condition);
    }
}

bool hasScript(const World& world) { return world.scripts.mission || world.scripts.scenario; }

// A unit whose loss has already been reported is left out, so that it isn't counted twice.
void noteDeath(World& world, const Unit& unit) {
    if (hasScript(world) && !unit.death.lossReported) world.scripts.diedUnits.push_back(unit.id);
}

// Type, owner and last attacker are stored by value, so later changes to the unit don't alter the
// entry.
void noteOwnerChange(World& world, const Unit& unit) {
    if (hasScript(world))
        world.scripts.ownerChanges.push_back({unit.id, unit.type, unit.owner, unit.hits.lastAttackerOwner});
}

void foldScripts(const World& world, std::uint64_t& hash) {
    if (world.scripts.mission) foldMission(*world.scripts.mission, hash);
    if (world.scripts.scenario) foldScenario(*world.scripts.scenario, hash);
}

}  // namespace vh::sim
