#include "sim/units/outcome.h"

#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <limits>
#include <utility>

namespace vh::sim {

void uncount(World& world, Unit& unit) {
    if (std::exchange(unit.death.uncounted, true)) return;
    --world.roster.players[static_cast<std::size_t>(unit.owner)].stats.unitCount;
}

void countVhDeath(World& world, Unit& unit) {
    uncount(world, unit);
    if (unit.death.deathCause == death_cause::becameFeature) return;  // a finished wall is nobody's loss
    const auto statsOf = [&](int player) -> PlayerStats& {
        return world.roster.players[static_cast<std::size_t>(player)].stats;
    };
    ++statsOf(unit.owner).losses;

    const std::int32_t killer = unit.hits.lastAttackerOwner;
    Unit* const attacker = culprit(world, unit.hits.lastAttackerId, killer);
    if (!attacker) unit.hits.lastAttackerId = 0;
    if (!world.isPlayer(killer) || world.allied(killer, unit.owner)) return;
    ++statsOf(killer).kills;
    constexpr std::uint16_t most = std::numeric_limits<std::uint16_t>::max();
    if (attacker && attacker->hits.kills < most) ++attacker->hits.kills;
}

namespace outcome {
namespace {

constexpr std::int32_t none = -1;

void byScenario(World& world) {
    if (scenarioOutcome(world, wholeMatch) != verdict::won) return;
    for (int player = 0; player < world.playerCount() && world.roster.winningTeam == none; ++player)
        if (scenarioOutcome(world, player) == verdict::won)
            world.roster.winningTeam = world.roster.players[static_cast<std::size_t>(player)].team;
}

// A team can only win once there have been two: a player who tries a map alone goes on for ever.
void byUnitsLeft(World& world) {
    std::int32_t everyone = none, standing = none;  // the only team seen so far
    bool rivals = false, undecided = false;
    const auto seats = static_cast<std::size_t>(world.playerCount());
    for (std::size_t i = 0; i < seats; ++i) {
        Player& player = world.roster.players[i];
        if (!player.present || player.stats.unitsSpawned == 0) continue;
        if (player.stats.unitCount <= 0) player.defeated = true;
        rivals |= everyone != none && everyone != player.team;
        everyone = player.team;
        if (player.defeated) continue;
        undecided |= standing != none && standing != player.team;
        standing = player.team;
    }
    if (world.roster.winningTeam == none && rivals && !undecided) world.roster.winningTeam = standing;
}

}  // namespace

void update(World& world) {
    if (world.scripts.scenario) byScenario(world);
    else if (!world.scripts.mission) byUnitsLeft(world);
}

}  // namespace outcome
}  // namespace vh::sim
