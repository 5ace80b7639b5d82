#include "client/driver/outcome_watch.h"

#include "sim/world/world.h"

#include <bit>

namespace vh::client {

int OutcomeWatch::byElimination(const sim::World& world, const ViewerFacts& viewerFacts) {
    const auto& players = world.roster.players;
    for (int seat = 0; seat < world.playerCount(); ++seat) {
        const sim::Player& player = players[static_cast<std::size_t>(seat)];
        if (player.stats.unitCount > 0 && player.team >= 0 && player.team < 32)
            teamsSeenAlive |= 1U << player.team;
    }
    if (std::popcount(teamsSeenAlive) < 2 || !world.isPlayer(viewerFacts.localPlayer)) return 0;

    const sim::Player& own = players[static_cast<std::size_t>(viewerFacts.localPlayer)];
    if (world.roster.winningTeam >= 0) return own.team == world.roster.winningTeam ? 1 : -1;
    return own.defeated && !viewerFacts.spectator ? -1 : 0;
}

void OutcomeWatch::look(const sim::World& world, const ViewerFacts& viewerFacts) {
    if (matchOutcome != 0) return;
    const int whose = viewerFacts.spectator ? sim::wholeMatch : viewerFacts.localPlayer;
    const int outcome = world.scripts.mission             ? sim::missionOutcome(world)
                        : sim::hasScenarioOutcomes(world) ? sim::scenarioOutcome(world, whose)
                                                          : byElimination(world, viewerFacts);
    if (outcome == 0) return;
    outcomeTick = world.clock.tick;  // First: who sees the outcome finds its tick.
    matchOutcome = outcome;
    resultReached = true;
}

}  // namespace vh::client
