#include "server/referee/ai_seats.h"

#include "net/wire/bundle.h"

namespace vh::srv {

AiSeats::AiSeats(const sim::World& played, const sim::TypeRegistry& unitTypes,
                 ai::ClassicProfileScript script, Match kind)
    : world(played), types(unitTypes), profile(std::move(script)), match(kind) {}

void AiSeats::add(int seat, net::AiLevel level, std::uint32_t seed) {
    if (!survey) survey = ai::surveyMap(world, types);
    ai::Controller& player = players.emplace_back(seat, types, seed, level);
    player.setClassicProfile(profile);
    player.setCampaign(match == Match::Mission);
    player.setSurvey(survey);
}

void AiSeats::command(std::uint32_t tick, std::vector<net::Command>& commands) {
    const ai::Emit emit = [&](const net::Command& command) {
        if (net::isSound(command)) commands.push_back(command);
    };
    for (ai::Controller& player : players) player.tick(world, tick, emit);
}

}  // namespace vh::srv
