#include "sim/build/build_orders.h"

#include "base/ascii.h"
#include "sim/build/construction.h"
#include "sim/build/reclaim.h"
#include "sim/build/workers.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/planes/build_site.h"
#include "sim/planes/features.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/search/path_grid.h"
#include "sim/units/work_animation.h"
#include "sim/world/order_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace vh::sim::build {

void setBuildRestrictions(World& world, std::vector<std::string> names, bool on) {
    world.rules.buildRestricted = on;
    if (!on) names.clear();
    for (std::string& name : names) name = lowered(name);
    std::ranges::sort(names);
    names.erase(std::ranges::unique(names).begin(), names.end());
    world.rules.buildRestrictions = std::move(names);
}

bool buildAllowed(const World& world, const UnitType* type) {
    return type && (!world.rules.buildRestricted ||
                    std::ranges::binary_search(world.rules.buildRestrictions, type->name));
}

bool canProduce(const World& world, const Unit& factory, const UnitType& type, bool allowImmobile) {
    return factory.alive() && factory.type && factory.type->builder &&
           (allowImmobile || !isStructure(type)) && buildAllowed(world, &type) &&
           std::ranges::find(factory.type->buildOptions, type.name) != factory.type->buildOptions.end();
}

bool canHelpBuild(const Unit& builder, const Unit& target) {
    return builder.id != target.id && builder.owner == target.owner && builder.alive() && builder.type &&
           builder.type->builder && !isStructure(*builder.type) && target.alive() && target.type &&
           target.underConstruction && target.health > Fixed();
}

bool canPlaceProduction(const World& world, std::int32_t factoryId, const UnitType& type, float x, float z) {
    const Unit* const factory = world.unit(factoryId);
    if (!factory || !factory->type || isStructure(type)) return false;
    // Only a script opens a yard for what is made in it.
    if (!factory->type->script) return placementCheck(world, &type, x, z, {.asBody = true});
    const CellRect body = footprintOf(type, Fixed::fromFloat(x), Fixed::fromFloat(z));
    return mobilePlacement(world, type, 0, {body.x, body.z});
}

// ---------------------------------------------------------------------------------------------------------

namespace {

// A metal extractor may be ordered where a lesser one of the player stands that the builder takes down first.
bool replacesExtractor(const World& world, const Unit& builder, const UnitType& type, float x, float z,
                       OldExtractor removal) {
    if (type.extractsMetal <= 0 || !yardTerrainFits(world.terrain, &type, x, z)) return false;
    const CellRect site = footprintOf(type, Fixed::fromFloat(x), Fixed::fromFloat(z));
    const auto isLesser = [&](const Unit* old) {
        return old && old->alive() && old->type && old->owner == builder.owner &&
               old->type->extractsMetal > 0 && old->type->extractsMetal < type.extractsMetal &&
               overlap(site, footprintOf(*old));
    };
    if (removal == OldExtractor::ReclaimFollows)
        return std::ranges::any_of(world.roster.units, [&](const Unit& unit) { return isLesser(&unit); });
    return std::ranges::any_of(builder.orders,
                               [&](const Order& order) { return isLesser(world.unit(order.workTarget)); });
}

using Features = std::vector<std::int32_t>;

// The features that the builder has to take away before it can build there, the nearest first. Nothing when
// that would not help.
std::optional<Features> inTheWay(const World& world, const Unit& builder, const UnitType& type, float x,
                                 float z) {
    if (!builder.type->canReclamate || !builder.type->mobile) return std::nullopt;
    std::optional<Features> found = clearableForPlacement(world, &type, x, z, builder.owner);
    if (found)
        std::ranges::sort(*found, {}, [&](std::int32_t id) {
            const Feature& feature = *features::feature(world, id);
            return std::pair{distanceSq(feature.x, feature.z, builder.x, builder.z), id};
        });
    return found;
}

Order makeBuildOrder(const World& world, const Unit& builder, const UnitType& type, Fixed x, Fixed z) {
    const CellRect site = footprintOf(type, x, z);
    Order order;
    aimAtBorder(order, *builder.type, site);
    order.buildType = &type;
    order.siteX = footprintCentre(site.x, type.footprintX);
    order.siteZ = footprintCentre(site.z, type.footprintZ);
    order.base = true;
    order.issueTick = world.clock.tick;
    order.missionFlags = mission_flag::build;
    return order;
}

}  // namespace

void queueBuild(World& world, std::int32_t builderId, const UnitType* type, float x, float z, bool append,
                OldExtractor removal) {
    Unit* const builder = world.unit(builderId);
    if (!buildAllowed(world, type) || !builder || !builder->alive() || !builder->type ||
        !builder->type->builder || isStructure(*builder->type) || builder->underConstruction)
        return;
    std::optional<Features> toClear = Features();
    // A line of buildings may lead over the builder, which the line's first order has made too busy to make
    // way.
    const bool isFree = append ? placementCheck(world, type, x, z,
                                                {.ignoreUnit = builder->id, .yieldingPlayer = builder->owner})
                               : canPlaceOrder(world, type, x, z, builder->owner, builder->id);
    if (!isFree && !((append || removal == OldExtractor::ReclaimFollows) &&
                     replacesExtractor(world, *builder, *type, x, z, removal)))
        toClear = inTheWay(world, *builder, *type, x, z);
    if (!toClear) return;
    if (!append) {
        cancelBuilds(world, builderId);
        orders::clearOrders(world, *builder);
    }
    for (const std::int32_t feature : *toClear) reclaim(world, builderId, feature, true);
    orders::appendOrder(world, *builder,
                        makeBuildOrder(world, *builder, *type, Fixed::fromFloat(x), Fixed::fromFloat(z)));
}

void popBuildOrder(Unit& unit) {
    if (standsAtSite(unit)) unit.orders.erase(unit.orders.begin());
}

void leaveSiteForNow(const Unit& builder, Order& order) {
    if (order.rectGoal) return;  // it has not got there yet
    order.buildResume = builder.work.buildTarget;
    aimAtBorder(order, *builder.type, footprintOf(*order.buildType, order.siteX, order.siteZ));
}

void cancelBuilds(World& world, std::int32_t id) {
    Unit* const unit = world.unit(id);
    if (!unit) return;
    stopWorkAnimation(world, *unit);
    removeOrders(*unit, isWork);
    unit->work.reclaimTarget = unit->work.repairTarget = 0;
    if (Unit* const frame = world.unit(std::exchange(unit->work.buildTarget, 0));
        frame && frame->alive() && frame->underConstruction && !frame->site.helped)
        removeFrame(world, *frame);
}

}  // namespace vh::sim::build
