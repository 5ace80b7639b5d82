#include "sim/missions/guard.h"

#include "sim/build/build_orders.h"
#include "sim/build/construction.h"
#include "sim/build/repair.h"
#include "sim/combat/firing_spots.h"
#include "sim/combat/own_attacks.h"
#include "sim/combat/ranges.h"
#include "sim/combat/targets.h"
#include "sim/core/cells.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/orders/wards.h"
#include "sim/planes/nav_classes.h"
#include "sim/types/unit_type.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <iterator>
#include <utility>

namespace vh::sim::missions {
namespace {

// A ward that is itself being built, or what it builds. Nothing else of its work concerns the guard while
// `settled`.
struct WardJob {
    std::int32_t site = 0;
    bool settled = false;
};
WardJob wardJob(const World& world, const Unit& guard, const Unit& ward) {
    const auto helpable = [&](std::int32_t id, bool needsWork) {
        const Unit* const site = world.unit(id);
        const bool can = site && (!needsWork || site->site.siteWorked) && build::canHelpBuild(guard, *site);
        return WardJob{can ? id : 0, true};
    };
    if (ward.underConstruction && ward.health > Fixed() && guard.type->builder && guard.type->mobile)
        return {ward.id, true};
    if (!guard.type->canFly && ward.type->canFly) return {0, true};
    if (ward.work.buildTarget != 0) return helpable(ward.work.buildTarget, true);
    if (ward.factory.childId != 0 && !ward.factory.productionQueue.empty())
        return helpable(ward.factory.childId, false);
    return {};
}

// Sent there once in vain, a guard does not try again before its ward has moved on or found other work.
bool failedBefore(const World& world, Unit& guard, const Unit& ward, std::int32_t site) {
    constexpr std::int64_t movedSq = 4095;  // map units
    UnitMissions& memory = guard.missions;
    if (memory.guardJobTarget == 0) return false;
    const std::int64_t dx = ward.x.floorInt() - memory.guardJobWardX,
                       dz = ward.z.floorInt() - memory.guardJobWardZ;
    if (memory.guardJobWard != ward.id || wardJob(world, guard, ward).site != memory.guardJobTarget ||
        dx * dx + dz * dz > movedSq)
        memory.guardJobTarget = memory.guardJobWard = 0;
    return memory.guardJobTarget != 0 && memory.guardJobTarget == site;
}

bool canReach(const World& world, const Unit& guard, const Unit& target) {
    return guard.type->canFly || pathExists(world.terrain, guard.type, target.x.toFloat(), target.z.toFloat(),
                                            guard.x.toFloat(), guard.z.toFloat());
}

// Guards stay within their leash round the ward: whoever hits it from afar draws nobody away.
bool mayLeaveFor(const World& world, const Unit& guard, const Unit& ward, const Unit& attacker) {
    if (guard.standing.moveOrder == move_order::holds || guard.type->weapons.empty() ||
        categoryMatch(guard.type->noChaseCategory, *attacker.type) ||
        !combat::canAttackTarget(world, guard, attacker) || combat::hasGivenUpOn(guard, attacker))
        return false;
    const int slot = combat::approachSlot(guard);
    const std::int64_t reach = combat::leashOf(*guard.type) * 9 / 10 +
                               std::int64_t{guard.type->weapons[static_cast<std::size_t>(slot)].range};
    return distanceSq(ward.x, ward.z, attacker.x, attacker.z) < reach * reach &&
           (guard.type->canFly || combat::slotInRange(world, guard, attacker, slot) ||
            (attacker.flightState != flight_state::airborne &&
             combat::canGetAt(world, guard, attacker, slot)));
}

}  // namespace

void tickGuardHelp(World& world, Unit& unit) {
    if (unit.orders.empty() || unit.type->maxVelocity <= Fixed() || unit.underConstruction ||
        unit.carrierId != 0 || unit.paralysisTicks > 0 || unit.factory.repeatType ||
        unit.work.buildTarget != 0 || unit.work.repairTarget != 0 || unit.work.reclaimTarget != 0)
        return;
    const Order& order = currentOf(unit);
    const Unit* const ward = order.guard ? world.unit(order.targetId) : nullptr;
    if (!ward || !ward->alive() || !ward->type || keepsStill(unit.orders.front())) return;
    if (unit.type->canFly) return tickFlyingGuard(world, unit);

    const std::uint32_t now = world.clock.tick;
    std::uint32_t& nextLook = unit.missions.guardNextTick;
    const auto hitTick = static_cast<std::uint32_t>(ward->hits.lastHitTick);
    if (unit.missions.wardHitSeen < hitTick) {
        unit.missions.wardHitSeen = hitTick;
        if (guardDefend(world, unit, *ward)) {
            nextLook = now + 1;
            return;
        }
    }
    if (now < nextLook || !unit.type->builder) return;
    GuardJob job = guardHelpPick(world, unit, *ward);
    if (failedBefore(world, unit, *ward, job.helpTarget)) job.helpTarget = 0;
    if (job) {
        nextLook = now + 1;
        guardInsertJob(world, unit, job);
    } else {
        nextLook = now + 15 + static_cast<std::uint32_t>(world.gameRand(15));
    }
}

GuardJob guardHelpPick(const World& world, const Unit& guard, const Unit& ward) {
    if (build::canRepairUnit(world, guard, ward)) return {0, canReach(world, guard, ward) ? ward.id : 0};
    const WardJob job = wardJob(world, guard, ward);
    if (job.settled) return {job.site, 0};
    const Unit* const patient = world.unit(ward.work.repairTarget);
    if (patient && patient != &guard && build::canRepairUnit(world, guard, *patient) &&
        canReach(world, guard, *patient))
        return {0, patient->id};
    return {};
}

bool guardDefend(World& world, Unit& guard, const Unit& ward) {
    const Unit* const attacker = world.unit(ward.hits.lastAttackerId);
    if (!attacker || !attacker->alive() || attacker->health <= Fixed() || !attacker->type ||
        world.allied(attacker->owner, guard.owner))
        return false;
    if (guard.standing.fireOrder == fire_order::holds ||
        categoryMatch(guard.type->noTargetCategory, *attacker->type))
        return false;
    if (!mayLeaveFor(world, guard, ward, *attacker)) {
        combat::guardSlotRetarget(world, guard, *attacker);
        return false;
    }
    Order& order = orders::guardStandAside(guard);
    if (guard.type->canFly)
        order.missionA.wakeTick = world.clock.tick + 30 + static_cast<std::uint32_t>(world.gameRand(15));
    if (!combat::retailIssueAutoAttack(world, guard, attacker->id, true)) return false;
    Order& attack = guard.orders.front();
    const RetailGroundPoint post = wholePoint(ward.x, ward.z);
    attack.autoAttack = attack.zoneAttack = true;
    attack.zoneRadius = combat::leashOf(*guard.type);
    attack.zoneX = post.x;
    attack.zoneZ = post.z;
    return true;
}

void guardInsertJob(World& world, Unit& unit, const GuardJob& job) {
    orders::guardStandAside(unit);
    std::vector<Order> later = std::exchange(unit.orders, {});
    cancelPath(world, unit);
    unit.lastSearchTick = 0;
    if (job.repairTarget != 0) {
        build::repair(world, unit.id, job.repairTarget, true);
        if (!unit.orders.empty() && unit.orders.back().repairTarget == job.repairTarget)
            unit.orders.back().guardJob = true;
    } else if (const Unit* const site = world.unit(job.helpTarget)) {
        unit.work.buildTarget = job.helpTarget;
        unit.work.workStallTicks = 0;
        unit.work.workBestDistance = neverTick;
        build::helpApproach(world, unit, *site, false);
    }
    unit.orders.insert(unit.orders.end(), std::make_move_iterator(later.begin()),
                       std::make_move_iterator(later.end()));
}

}  // namespace vh::sim::missions
