#include "sim/commands/power_codes.h"

#include "sim/planes/weather.h"
#include "sim/sight/views.h"
#include "sim/world/world.h"

namespace vh::sim {

void applyPowerCode(World& world, int player, net::PowerCode code, std::uint8_t argument,
                    std::int32_t target) {
    const auto exists = [&](int seat) {
        return seat >= 0 && static_cast<std::size_t>(seat) < world.roster.players.size();
    };
    Rules& rules = world.rules;

    if ((!rules.powerCodes && net::isCheat(code)) || player > 15 || !exists(player)) return;
    const auto bit = static_cast<std::uint16_t>(1U << player);
    const auto showMap = [&](bool explored) {
        rules.mapExploredPlayers = static_cast<std::uint16_t>(explored ? rules.mapExploredPlayers | bit
                                                                       : rules.mapExploredPlayers & ~bit);
        sight::setMapExplored(world, player, explored);
    };
    switch (code) {
        case net::PowerCode::Resources: {
            const int recipient = target >= 1 && target <= 10 && exists(target - 1) ? target - 1 : player;
            PlayerEconomy& economy = world.roster.players[static_cast<std::size_t>(recipient)].economy;
            economy.energy += 1000.0f;
            economy.metal += 1000.0f;
            return;
        }
        case net::PowerCode::DoubleDamage:
            rules.doubleDamage = !rules.doubleDamage;
            return;
        case net::PowerCode::HalfDamage:
            rules.halfDamage = !rules.halfDamage;
            return;
        case net::PowerCode::SeeExplored:
            rules.exploredViewPlayers = static_cast<std::uint16_t>(rules.exploredViewPlayers ^ bit);
            return;
        case net::PowerCode::ExploreMap:
            return showMap((rules.mapExploredPlayers & bit) == 0);
        case net::PowerCode::SeeAll:
            rules.exploredViewPlayers |= bit;
            return showMap(true);
        case net::PowerCode::Meteors:
            if (argument == net::StormNow) return weather::startMeteorStorm(world);
            if (argument <= net::StormsOff) world.weather.storm.scheduled = argument == net::StormsOn;
            return;
        case net::PowerCode::TrueLineOfSight:
            rules.trueLineOfSight = !rules.trueLineOfSight;
            return;
        case net::PowerCode::Radar:
        case net::PowerCode::Poster:
        case net::PowerCode::View:
            return;  // They change what one player sees, and never come here from our own client.
    }
}

}  // namespace vh::sim
