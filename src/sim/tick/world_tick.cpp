#include "platform/float_state.h"
#include "sim/build/construction.h"
#include "sim/build/reclaim.h"
#include "sim/combat/corpses.h"
#include "sim/combat/hits.h"
#include "sim/combat/shots.h"
#include "sim/combat/targets.h"
#include "sim/economy/settlement.h"
#include "sim/economy/sharing.h"
#include "sim/missions/escorts.h"
#include "sim/missions/formations.h"
#include "sim/missions/pads.h"
#include "sim/navigator/navigator.h"
#include "sim/orders/paths.h"
#include "sim/planes/air_grid.h"
#include "sim/planes/spatial.h"
#include "sim/planes/weather.h"
#include "sim/scenario/scripts.h"
#include "sim/sight/views.h"
#include "sim/sight/visibility.h"
#include "sim/tick/consistency.h"
#include "sim/tick/unit_turn.h"
#include "sim/units/outcome.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

namespace vh::sim {
namespace {

constexpr std::uint32_t ticksBetweenShares = 60, ticksBetweenChecks = 30;

// Each player's idle guns choose among the enemies that he has seen so far. Then those lists are renewed.
void sweepAndLook(World& world) {
    combat::listOwnedUnits(world);
    const int count = static_cast<int>(world.roster.players.size());
    std::uint32_t looking = 0;
    for (int player = 0; player < count; ++player) {
        if (player == specialPlayer && world.roster.playerLimit >= 0) continue;
        combat::tickFireSweep(world, player);
        if (sight::looksAround(world, player)) looking |= 1U << player;
    }
    sight::rebuildVisibleLists(world, looking);
}

}  // namespace

// The order of a tick. This function calls and never computes: conditions on the match stand here, conditions
// on one unit in the pass. An exception that leaves it ends the match; the World is then good for nothing.
void World::tick() {
    requireRunnable();
    const platform::FloatState floats;
    const bool navigated = rules.pathfindingMode == PathfindingMode::Rirozo;

    if (clock.tick == 0) sight::updateNavigationExploration(*this);
    openTick();  // Empties the last tick's output, unless a command has done so.
    runtime.ticking = true;
    if (navigated) movement.convoys.prune(clock.tick + 1);
    ++clock.tick;
    sight::collectSonar(*this);
    units::spawnArrivals(*this);
    units::startOfTick(*this);
    if (navigated && !navigator) nav::create(*this);
    if (navigated) nav::tick(*this);

    corpses::tickFeatures(*this);
    economy::vhEconomyTick(*this);
    build::tickWork(*this);
    build::tickDecay(*this);

    air_grid::updateAirOccupancy(*this);
    spatial::rebuildUnitGrid(*this);
    if (navigated) missions::updateRirozoFormations(*this);
    if (navigated) missions::planRirozoFlightStations(*this);
    unit_turn::takeTurns(*this);  // in order of their ids

    combat::tickProjectiles(*this);
    sight::tickCloakProximity(*this);
    if (weather.meteor.weapon) weather::tickMeteorStorm(*this);
    if (terrain.navClassesReady) paths::search(*this);
    paths::drainOutcomeNotes(*this);
    pads::refreshCaches(*this);
    sweepAndLook(*this);
    spatial::rebuildUnitGrid(*this);  // Again, because units have moved since.

    if (weather.windEnabled) weather::tickWind(*this);
    if (clock.tick % ticksBetweenShares == 0) economy::vhShare(*this);
    combat::applyDeathBlasts(*this);
    build::tickAbilities(*this);
    sight::updateNavigationExploration(*this);
    outcome::update(*this);
    if (hasScript(*this)) scenario::tickScripts(*this);
    corpses::tickSinks(*this);
    units::compact(*this);
    runtime.tickOpen = runtime.ticking = false;
    if (clock.tick % ticksBetweenChecks == 0 && checksItself()) requireConsistent(*this);
}

}  // namespace vh::sim
