#include "sim/economy/sharing.h"

#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim {
namespace {

PlayerEconomy* accountOf(World& world, int player, std::int32_t resource) {
    const bool known = player >= 0 && static_cast<std::size_t>(player) < world.roster.players.size() &&
                       (resource == 0 || resource == 1);
    return known ? &world.roster.players[static_cast<std::size_t>(player)].economy : nullptr;
}

}  // namespace

void setResourceSharing(World& world, int player, std::int32_t resource, bool on) {
    PlayerEconomy* const account = accountOf(world, player, resource);
    if (!account) return;
    const int bit = 1 << resource;
    account->sharing = static_cast<std::uint8_t>(on ? account->sharing | bit : account->sharing & ~bit);
}

void setShareThreshold(World& world, int player, std::int32_t resource, float kept) {
    PlayerEconomy* const account = accountOf(world, player, resource);
    if (!account) return;
    const float capacity = resource == 0 ? account->metalStorage : account->energyStorage;
    // In this order of arguments what is no number becomes the capacity.
    const float amount = std::max(0.0f, std::min(capacity, kept));
    (resource == 0 ? account->metalShareThreshold : account->energyShareThreshold) = amount;
}

}  // namespace vh::sim
