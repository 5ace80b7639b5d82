#include "server/ai/builder_task.h"

#include "server/ai/build_choice.h"
#include "server/ai/defence.h"
#include "server/ai/flood.h"
#include "server/ai/neighbours.h"
#include "server/ai/open_spots.h"
#include "server/ai/order_reading.h"
#include "server/ai/site_plan.h"
#include "server/ai/site_search.h"
#include "server/ai/stocktaking.h"
#include "server/ai/yards.h"
#include "sim/build/reclaim.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

namespace vh::ai {
namespace {

constexpr Tick minute = 1800;
constexpr float widestSearch = 4096;

// Doubles with each failure, up to sixteen minutes.
Tick backOff(std::uint8_t& failures) {
    const Tick delay = minute << failures;
    if (failures < 4) ++failures;
    return delay;
}

void holdBack(const Turn& turn, KnownType& known, Tick delay = minute) {
    known.sites.noSiteUntil = std::max(known.sites.noSiteUntil, turn.now + delay);
}

void rest(Turn& turn, const Unit& builder, Tick ticks) {
    turn.brain.builders.restUntil[builder.id] = turn.now + ticks;
}

// Either the builder is to blame, or the type.
void noteFailure(Turn& turn, const Unit& builder, KnownType& known, float radius = 0) {
    if (builderReach(turn, builder) != Reach::ReachesBase) return rest(turn, builder, minute);
    const bool sawAllWater = isWaterBound(*known.type) &&
                             radius >= std::min(std::max(turn.mapSize().x, turn.mapSize().z), widestSearch);
    holdBack(turn, known, sawAllWater ? backOff(known.sites.failuresAtSea) : minute);
}

// With enough others to do the work, the commander keeps to the base.
bool hasEnoughBuilders(const Turn& turn) { return turn.brain.base.builderCount > 4; }

bool staysHome(const Turn& turn, const Unit& builder) {
    return builder.type->commander && (hasEnoughBuilders(turn) || turn.now < turn.brain.commander.alarmUntil);
}

bool isTooFarForCommander(const Turn& turn, Point site, float atMost = std::numeric_limits<float>::max()) {
    constexpr float borders = 32 + 128;  // of a map, east and south, on which nobody plays
    const float leash = std::min((turn.mapSize().x + turn.mapSize().z - borders) / 3, atMost);
    return turn.brain.base.centre && distance(site, *turn.brain.base.centre) > leash;
}

// There he would stand under the neighbour's guns.
bool isSafeForCommander(Turn& turn, Point site, float atMost = std::numeric_limits<float>::max()) {
    return !isTooFarForCommander(turn, site, atMost) && !isBeyondBorder(turn, site);
}

void orderBuilding(Turn& turn, const Unit& builder, const KnownType& known, Point site) {
    turn.build(builder.id, *known.type, site);
    if (!turn.temper.smart) return;
    exitFirst(turn, builder);
    noteSite(turn, *known.type, site);
    turn.brain.builders.issued[builder.id] = {known.type, site};
    censusOf(turn).notePlanned(known.facts.armament);
}

void buildClassic(Turn& turn, const Unit& builder) {
    if (staysHome(turn, builder) || !builder.orders.empty()) return;
    const KnownType* const wanted = choose(turn, turn.typeOf(builder), positionOf(builder));
    if (!wanted) return;
    SiteSearch search(turn, builder, *wanted, turn.brain.builders.classicRadius);
    const std::optional<Point> site = search.findSite();
    turn.brain.builders.classicRadius = search.radius();
    if (site && (!builder.type->commander || isSafeForCommander(turn, *site)))
        orderBuilding(turn, builder, *wanted, *site);
}

// After a long battle in the base, its wrecks leave no room for another factory.
void clearWrecks(Turn& turn, const Unit& builder) {
    constexpr std::size_t atOnce = 6;
    constexpr float farthest = 640;
    const Point at = positionOf(builder);
    std::vector<std::pair<double, UnitId>> wrecks;
    for (const auto& [cell, id] : turn.world.combat.corpseByCell) {
        const Unit* const wreck = turn.world.unit(id);
        if (wreck && distance(positionOf(*wreck), at) < farthest &&
            (turn.temper.aggressive || isPeaceful(turn, positionOf(*wreck))) &&
            sim::build::canReclaim(turn.world, builder, -id))
            wrecks.emplace_back(distanceSq(positionOf(*wreck), at), id);
    }
    std::ranges::sort(wrecks);
    for (std::size_t i = 0; i < std::min(atOnce, wrecks.size()); ++i)
        turn.reclaim(builder.id, -wrecks[i].second, i == 0 ? Queue::Replace : Queue::Append);
}

void buildNext(Turn& turn, const Unit& builder) {
    constexpr float narrowing = 480, commanderLeash = 1280;
    KnownType* const wanted = choose(turn, turn.typeOf(builder), positionOf(builder));
    if (!wanted) return;
    SiteMemory& memory = wanted->sites;
    SiteSearch search(turn, builder, *wanted, memory.radius);
    const std::optional<Point> site = search.findSite();
    memory.radius = isWaterBound(*wanted->type) ? std::min(search.radius(), widestSearch) : search.radius();
    if (!site) {
        if (isFactory(*wanted) && !isWaterBound(*wanted->type)) clearWrecks(turn, builder);
        return noteFailure(turn, builder, *wanted, memory.radius);
    }

    memory.failuresAtSea = 0;
    memory.radius = std::max(memory.radius - narrowing, narrowing);
    // Unless that is remembered, it chooses the same type and finds the same site for ever.
    if (builder.type->commander && !isSafeForCommander(turn, *site, commanderLeash))
        memory.tooFarUntil = turn.now + minute;
    else orderBuilding(turn, builder, *wanted, *site);
}

// Sites are drawn by lot. Under fire the way there counts.
std::optional<Point> nearestOfSeveral(Turn& turn, const Unit& builder, const KnownType& wanted) {
    constexpr float nearEnough = 160;
    std::optional<Point> nearest;
    for (int draws = 8; draws > 0; --draws) {
        const std::optional<Point> site = SiteSearch(turn, builder, wanted, 0).findSite();
        if (!site) break;
        const Point at = positionOf(builder);
        if (!nearest || distanceSq(*site, at) < distanceSq(*nearest, at)) nearest = site;
        if (distance(*nearest, at) < nearEnough) break;
    }
    return nearest;
}

// Raiders do not wait until a works is finished. The builder goes on with it afterwards.
bool fortify(Turn& turn, const Unit& builder) {
    if (raidersOf(turn).empty()) return false;
    // Also while he steps aside: two that he has begun would share what energy there is.
    if (std::ranges::any_of(ordersOf(builder), isForTower)) return true;
    KnownType* const tower = chooseTower(turn, turn.typeOf(builder), positionOf(builder));
    if (!tower) return false;
    const std::optional<Point> site = nearestOfSeveral(turn, builder, *tower);
    if (!site) {
        holdBack(turn, *tower);
        return false;
    }
    turn.build(builder.id, *tower->type, *site, Queue::Front);
    noteSite(turn, *tower->type, *site);
    return true;
}

bool wantsShipyard(Turn& turn) {
    std::int32_t factories = 0;
    for (const Unit* const unit : turn.own()) {
        const bool isOfUse = unit->underConstruction || canBuild(turn, *unit);
        if (isFactory(turn.typeOf(*unit)) && isWaterBound(*unit->type) && isOfUse) return false;
        factories += isFactory(turn.typeOf(*unit)) && !unit->underConstruction;
    }
    return factories > 1 && turn.player().economy.metalIncome >= 10;
}

// The commander is often the only builder that can walk into the sea. It leaves its patrol for that.
void buildShipyard(Turn& turn, const Unit& commander) {
    constexpr float leastRadius = 2000;
    CommanderWatch& watch = turn.brain.commander;
    if (turn.now < std::max(watch.alarmUntil, watch.shipyardRetryAt) || hasBuildOrder(commander) ||
        commander.work.buildTarget != 0 || !wantsShipyard(turn))
        return;
    const std::vector<KnownType*>& menu = turn.typeOf(commander).menu;
    const auto yard = std::ranges::find_if(menu, [&](const KnownType* known) {
        return isFactory(*known) && isWaterBound(*known->type) && turn.now >= known->sites.noSiteUntil;
    });
    if (yard == menu.end()) return;
    const std::optional<Point> site =
        SiteSearch(turn, commander, **yard, std::max((*yard)->sites.radius, leastRadius)).findSite();
    if (site && isSafeForCommander(turn, *site)) {
        watch.shipyardFailures = 0;
        return orderBuilding(turn, commander, **yard, *site);
    }
    holdBack(turn, **yard);
    watch.shipyardRetryAt = turn.now + backOff(watch.shipyardFailures);
}

// The builder's last order is over. If nothing has come of it, others keep away from that place for a while.
void reviewLastSite(Turn& turn, const Unit& builder) {
    constexpr float samePlace = 96;
    const auto last = turn.brain.builders.issued.extract(builder.id);
    if (!last) return;
    const Builders::Issued& issued = last.mapped();
    const auto standsThere = [&](const Unit* unit) {
        return unit->type == issued.type && axisDistance(positionOf(*unit), issued.site) <= samePlace;
    };
    if (std::ranges::none_of(turn.own(), standsThere))
        turn.brain.builders.avoidSites.push_back({issued.site, turn.now + 3 * minute});
}

// Where one builder has died, the enemy waits for the next. Each death keeps others away for twice as long.
void noteDeaths(Turn& turn) {
    constexpr float samePlace = 96;
    constexpr Tick shortest = 3 * minute, longest = 48 * minute;
    Builders& builders = turn.brain.builders;
    std::erase_if(builders.issued, [&](const auto& order) {
        const auto& [builder, issued] = order;
        const Unit* const unit = turn.living(builder);
        if (unit && unit->owner == turn.brain.player) return false;
        const auto isThere = [&](const Builders::AvoidedSite& avoided) {
            return distance(avoided.site, issued.site) < samePlace;
        };
        auto place = std::ranges::find_if(builders.avoidSites, isThere);
        if (place == builders.avoidSites.end())
            place = builders.avoidSites.insert(place, {.site = issued.site});
        place->pause = std::clamp(2 * place->pause, shortest, longest);
        place->until = turn.now + place->pause;
        return true;
    });
}

// Stops a builder that has been on its way to a site for too long.
bool stopIfStuck(Turn& turn, const Unit& builder) {
    constexpr Tick patience = 2700;
    const sim::Order* const order = currentOrder(builder);
    if (!order || !order->buildType || turn.world.clock.tick - order->issueTick <= patience) return false;
    noteFailure(turn, builder, turn.brain.types.of(*order->buildType));
    turn.stop(builder.id);
    return true;
}

void buildSmart(Turn& turn, const Unit& builder) {
    if (builder.work.buildTarget == 0) {
        if (!hasBuildOrder(builder)) reviewLastSite(turn, builder);
        if (stopIfStuck(turn, builder)) return;
    }
    if (fortify(turn, builder)) return;
    if (staysHome(turn, builder)) return buildShipyard(turn, builder);
    const auto& restUntil = turn.brain.builders.restUntil;
    const auto resting = restUntil.find(builder.id);
    // A fight that he took up by himself can last as long as the enemy stays. His guns fire beside the work.
    const auto mayWait = [](const sim::Order& order) {
        return sim::isMarchToPoint(order) || order.autoAttack;
    };
    if (!hasOnly(builder, mayWait) || (resting != restUntil.end() && turn.now < resting->second)) return;
    if (builderReach(turn, builder) != Reach::ShutIn) return buildNext(turn, builder);
    if (const std::optional<Point> door = doorPoint(turn, builder)) turn.move(builder.id, *door);
    rest(turn, builder, minute / 2);
}

// Builders on patrol help with whatever they pass.
constexpr float beat = 320;

void patrolFrom(Turn& turn, const Unit& builder, Point first, Point second) {
    turn.move(builder.id, first);
    turn.patrol(builder.id, second, Queue::Append);
}

void patrolNearBase(Turn& turn, const Unit& builder, Point base) {
    const std::optional<Point> near = unitSpot(turn, builder, base);
    if (!near) return;
    if (const std::optional<Point> far =
            openSpot(turn, *builder.type, toward(*near, base, -beat), positionOf(builder)))
        patrolFrom(turn, builder, *near, *far);
}

void patrolBase(Turn& turn, const Unit& builder, Point base) {
    const Point at = positionOf(builder);
    const float away = distance(at, base);
    if (builder.type->commander) {
        if (!hasEnoughBuilders(turn) || turn.now < turn.brain.commander.alarmUntil) return;
        Point turnsAt = away <= 2 * beat ? base * 2 - at : turn.brain.dice.around(base, 2 * beat);
        // The neighbours do not live behind the base.
        if (!turn.temper.aggressive && !sparesHomes(turn, turnsAt)) turnsAt = base * 2 - turnsAt;
        patrolFrom(turn, builder, turnsAt, base);
        return;
    }
    const Point goal = away >= beat       ? base
                       : away >= cellSize ? toward(at, base, beat)
                                          : turn.brain.dice.around(at, beat);
    if (const std::optional<Point> door = doorPoint(turn, builder)) patrolFrom(turn, builder, *door, goal);
    else turn.patrol(builder.id, goal);
}

}  // namespace

void taskBuilders(Turn& turn) {
    Brain& brain = turn.brain;
    // A death is remembered for as long again, so that the next one there counts as the second.
    std::erase_if(brain.builders.avoidSites,
                  [&](const Builders::AvoidedSite& site) { return site.until + site.pause <= turn.now; });
    noteDeaths(turn);
    for (const UnitId id : brain.squads.builders)
        if (const Unit* const builder = turn.living(id))
            turn.temper.smart ? buildSmart(turn, *builder) : buildClassic(turn, *builder);

    if (!brain.base.centre) return;
    for (const UnitId id : brain.squads.builders) {
        const Unit* const builder = turn.living(id);
        if (!builder || !builder->orders.empty() || turn.hasCommanded(id)) continue;
        // Every way there led past others who live in peace.
        const auto fail = brain.army.spotFails.find(id);
        if (!turn.temper.aggressive && fail != brain.army.spotFails.end() && turn.now < fail->second.retryAt)
            continue;
        const Reach reach = builderReach(turn, *builder);
        if (reach == Reach::ReachesBase) patrolBase(turn, *builder, *brain.base.centre);
        if (reach == Reach::CutOff) patrolNearBase(turn, *builder, *brain.base.centre);
    }
}

}  // namespace vh::ai
