/*
 * Carries out a numeric code for one player, changing a player's stores or a match rule, if the
 * rules permit codes at all.
 */
#include "sim/world/power_codes.h"

#include "sim/world/world.h"

namespace vh::sim {

void applyPowerCode(World& world, int player, std::int32_t code, std::int32_t target) {
    const auto exists = [&](int seat) {
        return seat >= 0 && static_cast<std::size_t>(seat) < world.roster.players.size();
    };
    Rules& rules = world.rules;
    if (!rules.powerCodes || player > 15 || !exists(player)) return;
    switch (code) {
        case 1: {
            // Targets count from 1, so 3 pays seat 2, while 0, 11 or a seat beyond the roster pays
            // the caller.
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
            // The shift binds before the xor: player 3 flips bit 3 alone. The limit of 15 above
            // keeps the bit inside 16 bits.
            rules.exploredViewPlayers = static_cast<std::uint16_t>(rules.exploredViewPlayers ^ 1U << player);
            return;
        default:
            return;
    }
}

}  // namespace vh::sim
