#include "client/driver/outcome_watch.h"

#include "sim/world/world.h"

#include <algorithm>
#include <bit>
#include <span>

namespace vh::client {

namespace {

const sim::Player& ownPlayer(const sim::World& world, const ViewerFacts& viewerFacts) {
    return world.roster.players[static_cast<std::size_t>(viewerFacts.localPlayer)];
}

// Whether the fate of a fallen player is still open: it is that of his team, and who carries the match of the
// others stays to its end.
bool othersPlayOn(const sim::World& world, const ViewerFacts& viewerFacts) {
    const std::int32_t team = ownPlayer(world, viewerFacts).team;
    const std::span players(world.roster.players.data(), static_cast<std::size_t>(world.playerCount()));
    return std::ranges::any_of(players, [&](const sim::Player& player) {
        return player.present && player.stats.unitsSpawned > 0 && !player.defeated &&
               (viewerFacts.carriesOthers || player.team == team);
    });
}

int byScenario(const sim::World& world, const ViewerFacts& viewerFacts) {
    const int whole = sim::scenarioOutcome(world, sim::wholeMatch);
    if (viewerFacts.spectator || !world.isPlayer(viewerFacts.localPlayer)) return whole;
    const int own = sim::scenarioOutcome(world, viewerFacts.localPlayer);
    // Who has only lost all units may still get the victory that the scenario gives to his team.
    const auto seat = static_cast<std::size_t>(viewerFacts.localPlayer);
    const bool isFinal = world.scripts.scenario->players[seat].outcome != sim::verdict::open;
    if (whole != sim::verdict::open || (isFinal && !viewerFacts.carriesOthers)) return own;
    return othersPlayOn(world, viewerFacts) ? sim::verdict::open : own;
}

}  // namespace

int OutcomeWatch::byElimination(const sim::World& world, const ViewerFacts& viewerFacts) {
    const auto& players = world.roster.players;
    for (int seat = 0; seat < world.playerCount(); ++seat) {
        const sim::Player& player = players[static_cast<std::size_t>(seat)];
        if (player.stats.unitCount > 0 && player.team >= 0 && player.team < 32)
            teamsSeenAlive |= 1U << player.team;
    }
    if (std::popcount(teamsSeenAlive) < 2 || !world.isPlayer(viewerFacts.localPlayer)) return 0;

    const sim::Player& own = ownPlayer(world, viewerFacts);
    if (world.roster.winningTeam >= 0) return own.team == world.roster.winningTeam ? 1 : -1;
    return own.defeated && !viewerFacts.spectator && !othersPlayOn(world, viewerFacts) ? -1 : 0;
}

void OutcomeWatch::look(const sim::World& world, const ViewerFacts& viewerFacts) {
    if (matchOutcome != 0) return;
    const int outcome = world.scripts.mission             ? sim::missionOutcome(world)
                        : sim::hasScenarioOutcomes(world) ? byScenario(world, viewerFacts)
                                                          : byElimination(world, viewerFacts);
    if (outcome == 0) return;
    outcomeTick = world.clock.tick;  // First: who sees the outcome finds its tick.
    matchOutcome = outcome;
    resultReached = true;
}

}  // namespace vh::client
