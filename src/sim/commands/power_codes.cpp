#include "sim/commands/power_codes.h"

#include "sim/planes/weather.h"
#include "sim/sight/views.h"
#include "sim/world/world.h"

namespace vh::sim {

void applyPowerCode(World& world, int player, std::int32_t code, std::uint8_t argument, std::int32_t target) {
    const auto exists = [&](int seat) {
        return seat >= 0 && static_cast<std::size_t>(seat) < world.roster.players.size();
    };
    Rules& rules = world.rules;
    constexpr std::int32_t alwaysAllowed = 12;
    if ((!rules.powerCodes && code != alwaysAllowed) || player > 15 || !exists(player)) return;
    const auto bit = static_cast<std::uint16_t>(1U << player);
    const auto showMap = [&](bool explored) {
        rules.mapExploredPlayers = static_cast<std::uint16_t>(explored ? rules.mapExploredPlayers | bit
                                                                       : rules.mapExploredPlayers & ~bit);
        sight::setMapExplored(world, player, explored);
    };
    switch (code) {
        case 1: {
            const int recipient = target >= 1 && target <= 10 && exists(target - 1) ? target - 1 : player;
            PlayerEconomy& economy = world.roster.players[static_cast<std::size_t>(recipient)].economy;
            economy.energy += 1000.0f;
            economy.metal += 1000.0f;
            return;
        }
        case 3:
            rules.doubleDamage = !rules.doubleDamage;
            return;
        case 4:
            rules.halfDamage = !rules.halfDamage;
            return;
        case 5:
            rules.exploredViewPlayers = static_cast<std::uint16_t>(rules.exploredViewPlayers ^ bit);
            return;
        case 6:
            return showMap((rules.mapExploredPlayers & bit) == 0);
        case 7:
            rules.exploredViewPlayers |= bit;
            return showMap(true);
        case 10:
            if (argument == 0) return weather::startMeteorStorm(world);
            if (argument <= 2) world.weather.storm.scheduled = argument == 1;
            return;
        case 12:
            rules.trueLineOfSight = !rules.trueLineOfSight;
            return;
        default:
            return;
    }
}

}  // namespace vh::sim
