/*
 * Stores what players want to share and moves surplus between allies. The two setters look up the
 * account through ledgerFor, which turns unknown players and resources away, and write the bits
 * and thresholds that vhShare reads. A gift is booked as given on one side and received on the
 * other, and settlement later turns these into expense and income.
 */
#include "sim/economy/sharing.h"

#include "sim/economy/ledger.h"
#include "sim/world/world.h"

#include <algorithm>
#include <optional>

namespace vh::sim {
namespace {

std::optional<PlayerLedger> ledgerFor(World& world, int player, std::int32_t resource) {
    const bool known = player >= 0 && static_cast<std::size_t>(player) < world.roster.players.size() &&
                       (resource == 0 || resource == 1);
    // This has to come before the cast: ledgerOf takes whatever is not Energy for metal.
    if (!known) return std::nullopt;
    return ledgerOf(world.roster.players[static_cast<std::size_t>(player)].economy,
                    static_cast<Resource>(resource));
}

// The same test picks givers and receivers, so computer players stay out of both.
bool takesPart(const Player& player) { return player.economy.active && !player.defeated && !player.computer; }

// The last of the allies who hold less than the giver.
Player* receiverOf(std::span<Player> players, const Player& giver, float held, Resource resource) {
    // Searching from the end finds the highest slot, not the poorest ally. If the giver holds 100,
    // slot 1 has 10 and slot 3 has 90, slot 3 gets the gift.
    const auto found = std::find_if(players.rbegin(), players.rend(), [&](Player& other) {
        return &other != &giver && other.team == giver.team && takesPart(other) &&
               ledgerOf(other.economy, resource).stored < held;
    });
    return found == players.rend() ? nullptr : &*found;
}

}  // namespace

void setResourceSharing(World& world, int player, std::int32_t resource, bool on) {
    const std::optional<PlayerLedger> ledger = ledgerFor(world, player, resource);
    if (!ledger) return;
    std::uint8_t& sharing = world.roster.players[static_cast<std::size_t>(player)].economy.sharing;
    sharing = static_cast<std::uint8_t>(on ? sharing | ledger->shareBit : sharing & ~ledger->shareBit);
}

void setShareThreshold(World& world, int player, std::int32_t resource, float kept) {
    const std::optional<PlayerLedger> ledger = ledgerFor(world, player, resource);
    // In this order of arguments what is no number becomes the capacity.
    if (ledger) ledger->shareThreshold = std::max(0.0f, std::min(ledger->storage, kept));
}

namespace economy {

// What is given leaves the store at once, and reaches the other with its next settlement.
void vhShare(World& world) {
    const std::span players =
        std::span(world.roster.players).first(static_cast<std::size_t>(world.playerCount()));
    // Gifts lower the store at once, so later players in the loop are compared with the new
    // amount. What they receive is not in their store yet and cannot be passed on in the same run.
    for (Player& giver : players) {
        if (!takesPart(giver)) continue;
        for (const Resource resource : {Resource::Metal, Resource::Energy}) {
            const PlayerLedger from = ledgerOf(giver.economy, resource);
            if ((giver.economy.sharing & from.shareBit) == 0 || from.stored <= from.shareThreshold) continue;
            Player* const receiver = receiverOf(players, giver, from.stored, resource);
            if (!receiver) continue;
            const PlayerLedger to = ledgerOf(receiver->economy, resource);
            const float part = resource == Resource::Metal ? 1.0f / 3.0f : 0.5f;
            // With 900 metal, a threshold of 300 and room for 150 at the receiver, a third of the
            // surplus would be 200, so 150 are given. A receiver without room ends the matter for
            // this resource; no other ally is tried.
            const float amount =
                std::min({(from.stored - from.shareThreshold) * part, to.storage - to.stored, from.stored});
            if (amount <= 0) continue;
            from.stored -= amount;
            from.given += amount;
            // The multiplier changes what arrives, not what it costs: at 0.5 a gift of 100 takes
            // 100 from the giver and brings 50.
            to.received += amount * receiver->economy.incomeMultiplier;
        }
    }
}

}  // namespace economy
}  // namespace vh::sim
