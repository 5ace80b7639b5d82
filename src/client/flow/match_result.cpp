#include "client/flow/match_result.h"

#include <algorithm>

namespace vh::client {

namespace {

ResultStats::Player lineOf(const Moment& m, int seat) {
    const FramePlayer& player = m.frame.player(seat);
    return {.name = m.viewer.seats.nameOf(seat),
            .colour = m.viewer.seats.colorIndex(seat),
            .score = scoreFor(m.frame.tick, player.kills, m.facts.timeMultiplier, m.facts.killMultiplier),
            .kills = player.kills,
            .losses = player.losses,
            .energyProduced = toInt32(player.energyProduced),
            .metalProduced = toInt32(player.metalProduced),
            .energyExcess = toInt32(player.energyOverflow),
            .metalExcess = toInt32(player.metalOverflow)};
}

bool teamPlaysOn(const Moment& m) {
    for (int seat = 0; seat < seatCount; ++seat)
        if (seat != m.viewer.localPlayer && m.frame.player(seat).unitsSpawned > 0 &&
            m.frame.allied(seat, m.viewer.localPlayer) && *m.viewer.seats.fateOf(seat, m.frame) == '\0')
            return true;
    return false;
}

}  // namespace

ResultStats resultStats(const Moment& m, const Departure& departure) {
    ResultStats stats;
    std::vector<std::string> winners;
    for (int seat = 0; seat < std::min(m.frame.playerCount, seatCount); ++seat) {
        if (!(m.viewer.seats.occupiedSeats.value_or(0xFFFF) >> seat & 1)) continue;
        stats.players.push_back(lineOf(m, seat));
        if (m.frame.player(seat).team == m.frame.winningTeam) winners.push_back(stats.players.back().name);
    }
    if (!m.viewer.spectator) {
        const auto& [outcome, endsMatch, failure] = departure;
        // A scenario may let a team win while others are still undecided.
        const bool isDecided = m.frame.winningTeam >= 0 || outcome > 0 || (endsMatch && outcome != 0);
        if (isDecided || !teamPlaysOn(m)) return stats;
        stats.headline = "Game Over";
        stats.outcomeLine = !failure.empty() ? failure
                            : endsMatch      ? "you closed the game"
                                             : "Your team plays on";
        return stats;
    }

    stats.headline = "Game Over";
    if (m.frame.winningTeam >= 0)
        stats.outcomeLine =
            (winners.size() == 1 ? winners[0] : "Team " + std::to_string(m.frame.winningTeam + 1)) + " wins";
    return stats;
}

ResultStats resultStatsOfBrokenMatch(const Moment& m, std::string why) {
    ResultStats stats = resultStats(m);
    stats.headline = "Game Over";
    stats.outcomeLine = std::move(why);
    return stats;
}

}  // namespace vh::client
