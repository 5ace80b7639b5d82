#include "sim/build/build_orders.h"
#include "sim/build/construction.h"
#include "sim/build/flying_builders.h"
#include "sim/build/reclaim.h"
#include "sim/build/site_clearing.h"
#include "sim/build/workers.h"
#include "sim/orders/current_order.h"
#include "sim/orders/queue.h"
#include "sim/planes/build_site.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/units/units.h"
#include "sim/units/work_animation.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace vh::sim::build {
namespace {

// A builder that was called away comes back to its old site, if it still grows. True: the order has given way
// to one to help there, or is done.
bool resumeBuild(World& world, Unit& builder) {
    const std::size_t current = currentIndex(builder);
    Order& order = builder.orders[current];
    const std::int32_t resumed = std::exchange(order.buildResume, 0);
    const std::int32_t id = resumed < 0 ? -resumed : resumed;
    const Unit* const site = world.unit(id);
    if (!site || !site->alive() || site->type != order.buildType || site->owner != builder.owner)
        return false;
    const auto place = builder.orders.begin() + static_cast<std::ptrdiff_t>(current);
    if (!site->underConstruction || resumed < 0) {
        builder.orders.erase(place);
        return true;
    }
    if (!canHelpBuild(builder, *site)) return false;
    order.buildResume = -id;  // tells the second look that the help is over
    std::vector<Order> later(std::make_move_iterator(place), std::make_move_iterator(builder.orders.end()));
    builder.orders.erase(place, builder.orders.end());
    assist(world, builder.id, id, true);
    builder.orders.insert(builder.orders.end(), std::make_move_iterator(later.begin()),
                          std::make_move_iterator(later.end()));
    return true;
}

void setOut(World& world, Unit& builder, Order& order) {
    if (builder.type->canFly) flyToWork(world, builder, order, order.siteX, order.siteZ);
    order.missionA.stage = begunStage;
    startApproach(world, builder, order);
}

// Whether the builder is where its current building can begin. One that it cannot reach it gives up, and
// looks at its next order at once.
bool reachesSite(World& world, Unit& builder, StartNext startNext) {
    while (!builder.orders.empty()) {
        const Order& front = builder.orders.front();
        if (keepsStill(front)) return false;
        Order& order = currentOf(builder);
        if (!order.buildType) return false;
        if (order.missionA.stage == firstStage) {
            if (order.buildResume != 0 && resumeBuild(world, builder)) return false;
            setOut(world, builder, order);
        }
        const std::uint32_t events = takeEvents(builder, order.missionA, world.clock.tick).events;
        if (events == 0) return false;
        if ((events & mission_event::pathFailed) == 0 ||
            withinBuildDistance(placed(builder), {*order.buildType, order.siteX, order.siteZ}))
            return true;
        say(world, builder, WorkNotice::SiteOutOfReach);
        dropLeg(world, builder);
        startNext(world, builder);
    }
    return false;
}

void giveUpSite(World& world, Unit& builder) {
    say(world, builder, WorkNotice::SiteBlocked);
    popBuildOrder(builder);
}

// The units in the way are asked to leave, every ten ticks. Those of others may stay for ten seconds in all,
// the player's own for longer: they will go, but it takes a while to get out of a large crowd.
void waitForRoom(World& world, Unit& builder, Order& order) {
    constexpr std::uint8_t mostTries = 90, triesOfOthers = 3, betweenStepsAside = 5;
    constexpr std::uint32_t betweenTries = 10, leavingPerTry = 4;
    const CellRect site = footprintOf(*order.buildType, order.siteX, order.siteZ);
    if (order.siteRetries >= mostTries) return giveUpSite(world, builder);
    order.siteNextTick = world.clock.tick + betweenTries;
    order.flightGoal.reset();
    const std::uint32_t round = world.clock.tick / betweenTries;
    const bool isFirst = order.siteRetries == 0;
    if (const Order* const asked = askedByOthers(world, builder, order)) {
        order.siteRetries = std::max(order.siteRetries, asked->siteRetries);
    } else {
        const bool someoneLeaves = clearBuildSite(world, builder, order.buildType, order.siteX, order.siteZ);
        if (!isOwnCrowd(world, builder.owner, site)) order.siteRetries += triesOfOthers;
        else if (isFirst || !someoneLeaves || round % leavingPerTry == 0) ++order.siteRetries;
    }

    // It may stand there itself.
    if (builder.type->canFly || !(isFirst || round % betweenStepsAside == 0) ||
        !overlap(site, footprintOf(builder)))
        return;
    aimAtBorder(order, *builder.type, site);
    order.missionA.stage = firstStage;
    // Members of the navigator would stand before each other for long until they trade places.
    if (!isStructure(*order.buildType) || world.navigator) clearSiteExit(world, builder, *order.rectGoal);
}

// Something has come to lie there since the order was given: it is taken away, as it would have been then.
bool clearsSite(World& world, Unit& builder, Order& order) {
    constexpr std::uint8_t mostTries = 3;
    std::vector<std::int32_t> inTheWay;
    if (!isReclaimer(builder) || !isStructure(*order.buildType) ||
        !placementCheck(world, order.buildType, order.siteX.toFloat(), order.siteZ.toFloat(),
                        {.yieldingPlayer = builder.owner, .toClear = &inTheWay, .clearsWrecks = true}) ||
        inTheWay.empty() || ++order.approachRetries > mostTries)
        return false;
    putOff(world, builder, order);
    aimAtBorder(order, *builder.type, footprintOf(*order.buildType, order.siteX, order.siteZ));
    std::vector<Order> later = std::exchange(builder.orders, {});
    for (const std::int32_t target : inTheWay) reclaim(world, builder.id, target, true);
    builder.orders.insert(builder.orders.end(), std::make_move_iterator(later.begin()),
                          std::make_move_iterator(later.end()));
    return true;
}

// Others of the player's units have to go first, and he should know.
void waitForLimit(World& world, Unit& builder, Order& order) {
    constexpr std::uint32_t betweenLooks = 30;
    constexpr std::uint8_t saidSo = begunStage + 1;
    if (std::exchange(order.missionA.stage, saidSo) != saidSo) say(world, builder, WorkNotice::UnitLimit);
    order.siteNextTick = world.clock.tick + betweenLooks;
    order.siteRetries = std::max<std::uint8_t>(order.siteRetries, 1);  // so that a flyer stops in the air
    order.flightGoal.reset();
}

void begin(World& world, std::int32_t id) {
    Unit& builder = *world.unit(id);
    Order& order = builder.orders.front();
    const UnitType& type = *order.buildType;
    const Fixed siteX = order.siteX, siteZ = order.siteZ;
    const float x = siteX.toFloat(), z = siteZ.toFloat();
    if (!buildAllowed(world, &type)) return popBuildOrder(builder);
    if (!units::mayMakeAnother(world, builder.owner)) return waitForLimit(world, builder, order);
    if (!placementCheck(world, &type, x, z)) {
        const bool onlyUnitsInTheWay = placementCheck(world, &type, x, z, {.structuresOnly = true});
        if (onlyUnitsInTheWay) return waitForRoom(world, builder, order);
        if (!clearsSite(world, builder, order)) giveUpSite(world, builder);
        return;
    }
    order.siteRetries = 0;
    const std::int32_t frame = units::spawn(world, &type, x, z, {}, builder.owner, false);

    Unit& worker = *world.unit(id);
    workOn(worker, frame);
    if (!worker.type->canFly) startWorkAnimation(world, worker, siteX, siteZ);
}

}  // namespace

void tickBuildOrder(World& world, std::int32_t id, StartNext startNext) {
    Unit& builder = *world.unit(id);
    if (builder.work.buildTarget != 0) return;
    if (standsAtSite(builder)) {
        if (world.clock.tick < builder.orders.front().siteNextTick) return;
    } else {
        if (!reachesSite(world, builder, startNext)) return;
        stayForWork(world, builder).rectGoal.reset();
    }
    begin(world, id);
}

}  // namespace vh::sim::build
