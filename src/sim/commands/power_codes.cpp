#include "sim/commands/power_codes.h"

#include "sim/planes/weather.h"
#include "sim/sight/views.h"
#include "sim/world/world.h"

namespace vh::sim {

namespace {

// Commands carry these numbers.
enum PowerCode : std::int32_t {
    Resources = 1,
    DoubleDamage = 3,
    HalfDamage = 4,
    SeeExplored = 5,
    ExploreMap = 6,
    SeeAll = 7,
    Meteors = 10,
    TrueLineOfSight = 12
};
enum MeteorArgument : std::uint8_t { StormNow, StormsOn, StormsOff };

}  // namespace

void applyPowerCode(World& world, int player, std::int32_t code, std::uint8_t argument, std::int32_t target) {
    const auto exists = [&](int seat) {
        return seat >= 0 && static_cast<std::size_t>(seat) < world.roster.players.size();
    };
    Rules& rules = world.rules;

    if ((!rules.powerCodes && code != TrueLineOfSight) || player > 15 || !exists(player)) return;
    const auto bit = static_cast<std::uint16_t>(1U << player);
    const auto showMap = [&](bool explored) {
        rules.mapExploredPlayers = static_cast<std::uint16_t>(explored ? rules.mapExploredPlayers | bit
                                                                       : rules.mapExploredPlayers & ~bit);
        sight::setMapExplored(world, player, explored);
    };
    switch (code) {
        case Resources: {
            const int recipient = target >= 1 && target <= 10 && exists(target - 1) ? target - 1 : player;
            PlayerEconomy& economy = world.roster.players[static_cast<std::size_t>(recipient)].economy;
            economy.energy += 1000.0f;
            economy.metal += 1000.0f;
            return;
        }
        case DoubleDamage:
            rules.doubleDamage = !rules.doubleDamage;
            return;
        case HalfDamage:
            rules.halfDamage = !rules.halfDamage;
            return;
        case SeeExplored:
            rules.exploredViewPlayers = static_cast<std::uint16_t>(rules.exploredViewPlayers ^ bit);
            return;
        case ExploreMap:
            return showMap((rules.mapExploredPlayers & bit) == 0);
        case SeeAll:
            rules.exploredViewPlayers |= bit;
            return showMap(true);
        case Meteors:
            if (argument == StormNow) return weather::startMeteorStorm(world);
            if (argument <= StormsOff) world.weather.storm.scheduled = argument == StormsOn;
            return;
        case TrueLineOfSight:
            rules.trueLineOfSight = !rules.trueLineOfSight;
            return;
        default:
            return;
    }
}

}  // namespace vh::sim
