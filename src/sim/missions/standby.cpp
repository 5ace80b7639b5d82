/*
 * Keeps an idle ground unit waiting and watching, and finds the attacker at which a unit that was
 * hit may strike back. tickStandby arms the mission on one call, cancels any path in the first
 * stage and then scans for targets at intervals. Its state lies in unit.missions, apart from the
 * order queue, which has to be empty for it to run. retailMoveFallback changes nothing and leaves
 * the strike to its caller.
 */
#include "sim/missions/standby.h"

#include "sim/combat/own_attacks.h"
#include "sim/combat/targets.h"
#include "sim/missions/formations.h"
#include "sim/missions/ground_missions.h"
#include "sim/orders/current_order.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/types/unit_type.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::missions {
namespace {

bool standbyEligible(const Unit& unit) {
    return !unit.type->canFly && unit.type->maxVelocity > Fixed() && unit.orders.empty() &&
           unit.work.buildTarget == 0 && unit.work.repairTarget == 0 && unit.work.reclaimTarget == 0 &&
           unit.factory.productionQueue.empty() && !unit.factory.repeatType;
}

void beginStandby(Unit& unit) {
    if (!standbyEligible(unit)) return;
    unit.missions.standby = {};
    unit.missions.standbyFlags = mission_flag::standby;
    unit.missions.standbyActive = true;
}

}  // namespace

void tickStandby(World& world, Unit& unit) {
    UnitMissions& missions = unit.missions;
    RetailMissionState& state = missions.standby;
    if (!standbyEligible(unit)) {
        missions.standbyActive = false;
        return;
    }
    // Arming uses up this call; the first stage is played on a later one, from a cleared state.
    if (!missions.standbyActive) return beginStandby(unit);
    if (!takeEvents(unit, state, world.clock.tick).runs) return;
    if (world.navigator && rirozoStandbyCheck(world, unit)) {
        missions.standbyActive = false;
        return;
    }

    std::int32_t pause = 1;
    if (state.stage == firstStage) {
        cancelPath(world, unit);
        state.stage = begunStage;
    } else {
        const std::int32_t target = combat::retailHostScan(world, unit);
        // Once an attack is taken up the mission ends, so a unit that falls idle again starts over
        // from the first stage.
        if (target != 0 && combat::retailMissionAttack(world, unit, target, MissionAttack::Standby)) {
            missions.standbyActive = false;
            return;
        }
        // The random part keeps units that fell idle together from all scanning on the same ticks.
        pause = 7 + world.gameRand(7);
    }
    state.waitMask = mission_event::timer | mission_event::standbyWake;
    state.wakeTick = world.clock.tick + static_cast<std::uint32_t>(pause);
}

std::int32_t retailMoveFallback(const World& world, const Unit& unit) {
    constexpr std::uint32_t remembered = 300;  // ticks since the last hit
    const Unit* const attacker = world.unit(unit.hits.lastAttackerId);
    // A hit at tick 1000 still counts at tick 1300 and is forgotten at 1301.
    if (!attacker || world.clock.tick > static_cast<std::uint32_t>(unit.hits.lastHitTick) + remembered ||
        unit.type->weapons.empty() || !unit.selectable || unit.carrierId != 0 || unit.underConstruction ||
        unit.standing.fireOrder == fire_order::holds)
        return 0;
    const bool isFoe = attacker->id != unit.id && attacker->alive() && attacker->health > Fixed() &&
                       attacker->type && !attacker->underConstruction && attacker->carrierId == 0 &&
                       !world.allied(attacker->owner, unit.owner);
    return isFoe && combat::retailAnswersAttacker(world, unit, *attacker, 0, true) ? attacker->id : 0;
}

}  // namespace vh::sim::missions
