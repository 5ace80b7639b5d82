#include "sim/build/construction.h"

#include "sim/build/build_orders.h"
#include "sim/build/help.h"
#include "sim/build/production.h"
#include "sim/build/reclaim.h"
#include "sim/build/repair.h"
#include "sim/build/workers.h"
#include "sim/economy/payments.h"
#include "sim/orders/queue.h"
#include "sim/planes/placement.h"
#include "sim/sight/visibility.h"
#include "sim/units/slots.h"
#include "sim/units/units.h"
#include "sim/units/work_animation.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::build {

bool constructionWork(World& world, Unit& builder, Unit& target) {
    noteSiteWork(builder, target);
    Unit* const factory = target.site.yardHostId != 0 ? productionOwnerOf(world, target) : nullptr;
    if (factory) {
        const ProductionStep step = vhProductionWork(world, builder, *factory, target);
        if (step != ProductionStep::Stalled) spray(builder);
        if (step == ProductionStep::Done) finishProduction(world, *factory, target);
        return step == ProductionStep::Done;
    }
    if (economy::econBuildFraction(world, builder, target) < 0) return false;
    spray(builder);
    if (target.site.buildLeft > 0) return false;

    target.underConstruction = false;
    target.health = Fixed::fromInt(target.type->maxDamage);
    units::activateBuilt(world, target.id, true);
    joinBuilderGroup(world, builder, target);
    if (target.type->isFeature) finishAsFeature(world, target.id);
    return true;
}

namespace {

bool isInReach(const Unit& builder, const Unit& target) {
    const UnitType& type = *builder.type;
    const float dx = (target.x - builder.x).toFloat(), dz = (target.z - builder.z).toFloat();
    const float awaySq = dx * dx + dz * dz;
    const auto distance = static_cast<float>(type.buildDistance);
    if (type.canFly) return builder.work.hoverWorkTarget == target.id || awaySq < distance * distance;
    const auto half = static_cast<float>(8 * std::max(target.type->footprintX, target.type->footprintZ));
    const float near = half + std::max(distance, 40.0f);
    return awaySq <= near * near || withinBuildDistance(placed(builder), placed(target));
}

// A builder that comes no nearer for a while gives up.
bool stillComes(Unit& builder, const Unit& target) {
    constexpr std::int32_t patience = 240, progressSq = 400;  // ticks, map units
    const auto awaySq = static_cast<std::int32_t>(
        std::min<std::int64_t>(distanceSq(builder.x, builder.z, target.x, target.z), neverTick));
    if (builder.work.workBestDistance - progressSq > awaySq) {
        builder.work.workStallTicks = 0;
        builder.work.workBestDistance = awaySq;
        return true;
    }
    return ++builder.work.workStallTicks <= patience;
}

// Whether its orders let the builder go on with the work.
bool isMeantToWork(const Unit& builder) {
    const Order* const order = currentOrder(builder);
    return !order || order->buildType || order->guard || builder.type->canFly;
}

void tickConstruction(World& world, Unit& builder) {
    Unit* const target = world.unit(builder.work.buildTarget);
    if (!target || !target->alive() || !target->underConstruction) {
        const bool helped = groundHelpLeg(builder, builder.work.buildTarget) != nullptr;
        leaveWork(world, builder);
        if (helped) leaveFactoryYard(world, builder.id);
        return;
    }
    if (!target->site.helped) noteSiteWork(builder, *target);
    const bool flies = builder.type->canFly;
    if (flies && !builder.orders.empty() && builder.orders.front().padLanding != pad_landing::none) return;
    if (Order* const leg = groundHelpLeg(builder, target->id))
        return tickGroundHelp(world, builder, *target, *leg);
    if (!isMeantToWork(builder)) return leaveWork(world, builder);
    if (!isInReach(builder, *target)) {
        if (stillComes(builder, *target)) return;
        if (!target->site.helped) removeFrame(world, *target);
        return leaveWork(world, builder);
    }

    workOn(builder, target->id);  // what it has waited before counts no longer
    builder.work.workedThisTick = true;
    if (flies) {
        setSlotsManual(world, builder, working);
        tickBuildHover(world, builder, *target, false);
    } else {
        builder.speed = Fixed();
        startWorkAnimation(world, builder, target->x, target->z);
        breakCloak(world, builder, constructionReveals);
        if (!readyToWork(world, builder)) return;
    }
    target->site.helped = true;
    if (constructionWork(world, builder, *target)) leaveWork(world, builder);
}

// A frame would be gone before its builder can move again, above all one that has only just been begun.
void keepSite(World& world, const Unit& paralysed) {
    Unit* const site = world.unit(paralysed.work.buildTarget);
    if (site && site->alive() && site->underConstruction) noteSiteWork(paralysed, *site);
}

}  // namespace

void tickBuilder(World& world, std::int32_t id, StartNext startNext) {
    Unit& unit = *world.unit(id);
    if (unit.orders.empty() || !unit.alive() || unit.underConstruction || unit.carrierId != 0 ||
        unit.paralysisTicks > 0)
        return;
    tickReclaimArea(world, unit);
    prepareReclaimApproach(world, unit);
    prepareHelpApproach(world, unit);
    prepareRepairApproach(world, unit);
    tickBuildOrder(world, id, startNext);
}

void tickWork(World& world) {
    for (Unit& unit : world.roster.units) {
        const UnitWork& work = unit.work;
        const bool isAtWork = work.buildTarget != 0 || work.reclaimTarget != 0 || work.repairTarget != 0;
        if (!isAtWork || !unit.alive() || !unit.type || unit.underConstruction || unit.carrierId != 0)
            continue;
        if (unit.paralysisTicks > 0) {
            keepSite(world, unit);
        } else if (work.buildTarget != 0) {
            tickConstruction(world, unit);
        } else if (work.reclaimTarget != 0) {
            tickReclaim(world, unit);
        } else {
            tickRepair(world, unit);
        }
    }
}

}  // namespace vh::sim::build
