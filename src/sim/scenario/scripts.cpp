/*
 * Passes losses on to the mission and the scenario and then lets each script take its step, so
 * that the step works with counts that are up to date.
 */
#include "sim/scenario/scripts.h"

#include "sim/scenario/mission_script.h"
#include "sim/scenario/scenario_script.h"
#include "sim/units/outcome.h"
#include "sim/world/world.h"

#include <utility>

namespace vh::sim::scenario {
namespace {

void reportLoss(World& world, const UnitType& type, int owner, int killer) {
    if (world.scripts.scenario) objectDied(*world.scripts.scenario, type, owner, killer);
    if (world.scripts.mission) missionLoss(world, type, owner);
}

}  // namespace

void reportDeath(World& world, const Unit& unit) {
    reportLoss(world, *unit.type, unit.owner, unit.hits.lastAttackerOwner);
}

void tickScripts(World& world) {
    // The list is emptied before the loop, so a death that is noted while the scripts run goes
    // into a fresh list for the next tick. An id without a unit is skipped.
    for (const std::int32_t id : std::exchange(world.scripts.diedUnits, {}))
        if (const Unit* const unit = world.unit(id)) reportDeath(world, *unit);
    for (const OwnerChange& change : std::exchange(world.scripts.ownerChanges, {}))
        reportLoss(world, *change.type, change.previousOwner, change.attackerOwner);

    if (world.scripts.mission) stepMission(world);
    if (world.scripts.scenario) {
        stepScenario(world);
        outcome::update(world);
    }
}

}  // namespace vh::sim::scenario
