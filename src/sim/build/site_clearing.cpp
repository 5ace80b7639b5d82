#include "sim/build/site_clearing.h"

#include "sim/build/production.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/orders/wards.h"
#include "sim/planes/bodies.h"
#include "sim/planes/build_site.h"
#include "sim/planes/footprint.h"
#include "sim/planes/ground_speed.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/planes/spatial.h"
#include "sim/search/path_grid.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

namespace vh::sim::build {
namespace {

// Whether all units but one that stand on the cells pass the test.
template <class Test>
bool allBodiesOn(const World& world, const CellRect& cells, std::int32_t except, Test&& test) {
    const SearchBodyRect bodies(world, cells, except);
    for (std::int32_t z = cells.z; z < cells.z + cells.height; ++z)
        for (std::int32_t x = cells.x; x < cells.x + cells.width; ++x) {
            const Unit* const body = bodies.at({x, z});
            if (body && !test(*body)) return false;
        }
    return true;
}

bool canDriveTo(const World& world, const Unit& unit, MapPoint to) {
    if (unit.type->canFly) return true;
    return passable(world.terrain, unit.type, {to.x / cellSize, to.z / cellSize}) &&
           pathExists(world.terrain, unit.type, static_cast<float>(to.x), static_cast<float>(to.z),
                      unit.x.toFloat(), unit.z.toFloat());
}

// Whether the unit drives, or will as soon as it knows its way. In a crowd one can be stuck for good.
bool getsOn(const World& world, const Unit& unit) {
    constexpr std::uint32_t patience = 60;
    const Order* const order = currentOrder(unit);
    if (!order || order->guard || order->buildType) return false;
    return pathPending(world, unit) ||
           world.clock.tick <= std::max(unit.motion.bodyMovedTick, order->issueTick) +
                                   std::max(patience, 2 * ticksPerCell(world, unit));
}

// Whether the body stands on a cell that the building takes, not only on one that its yard map leaves out.
bool standsOnSite(const UnitType& type, const CellRect& site, const CellRect& body) {
    return overlap(site, body) && !everyYardCell(type, site, [&](char, Cell cell) {
               return !overlap(body, {cell.x, cell.z, 1, 1});
           });
}

std::vector<std::int32_t> yieldingOnSite(const World& world, const Unit& builder, const UnitType& type,
                                         const CellRect& site, Fixed x, Fixed z) {
    constexpr std::int32_t widestBody = 64 * 8;  // from its middle
    const std::int32_t reach = 8 * std::max(site.width, site.height) + widestBody;
    std::vector<std::int32_t> ids;
    spatial::forUnitsNear(world, x, z, reach, [&](std::size_t position) {
        const Unit& unit = world.roster.units[position];
        if (unit.id != builder.id && yieldsToSite(unit, builder.owner) &&
            (!unit.type->canFly || unit.flightState == flight_state::onGround) &&
            standsOnSite(type, site, footprintOf(unit)))
            ids.push_back(unit.id);
        return true;
    });
    std::ranges::sort(ids);
    return ids;
}

// The player's other builders that wait for room at a site near this one.
std::vector<const Unit*> othersWaiting(const World& world, const Unit& builder, const CellRect& site, Fixed x,
                                       Fixed z) {
    constexpr std::int32_t farthest = 64 * 8;  // from the border of the site
    std::vector<const Unit*> others;
    spatial::forUnitsNear(world, x, z, 8 * std::max(site.width, site.height) + farthest,
                          [&](std::size_t position) {
                              const Unit& unit = world.roster.units[position];
                              if (unit.owner == builder.owner && unit.id != builder.id && unit.alive() &&
                                  standsAtSite(unit) && unit.orders.front().siteRetries != 0)
                                  others.push_back(&unit);
                              return true;
                          });
    return others;
}

// Whoever went to another builder's site would only be sent back.
std::vector<CellRect> otherSites(const World& world, const Unit& builder, const CellRect& site, Fixed x,
                                 Fixed z) {
    std::vector<CellRect> sites;
    for (const Unit* const other : othersWaiting(world, builder, site, x, z)) {
        const Order& order = other->orders.front();
        const CellRect theirs = footprintOf(*order.buildType, order.siteX, order.siteZ);
        if (std::ranges::find(sites, theirs) == sites.end()) sites.push_back(theirs);
    }
    return sites;
}

}  // namespace

CellRect bodyAt(const Unit& unit, MapPoint point) {
    return footprintOf(*unit.type, Fixed::fromInt(point.x), Fixed::fromInt(point.z));
}

bool isFreeSpot(const World& world, const Unit& unit, MapPoint spot, std::span<const CellRect> claimed) {
    const auto onMap = [](std::int32_t at, std::int32_t cells) {
        return at > 15 && at < cellSize * (cells - 1);
    };
    if (!onMap(spot.x, world.terrain.mapWidth) || !onMap(spot.z, world.terrain.mapHeight)) return false;
    const CellRect body = bodyAt(unit, spot);
    return std::ranges::none_of(claimed, [&](const CellRect& other) { return overlap(body, other); }) &&
           nobodyOn(world, body, unit.id) && canDriveTo(world, unit, spot);
}

void stepAside(World& world, Unit& unit, MapPoint to) {
    std::vector<Order> later;
    if (const Order* const order = currentOrder(unit); order && order->exitSet) dropLeg(world, unit);
    if (!unit.orders.empty()) {
        orders::guardStandAside(unit);
        later = std::exchange(unit.orders, {});
        cancelPath(world, unit);
        unit.lastSearchTick = 0;
    }
    orders::order(world, unit.id, static_cast<float>(to.x), static_cast<float>(to.z), false);
    markAsExit(unit);
    unit.orders.insert(unit.orders.end(), std::make_move_iterator(later.begin()),
                       std::make_move_iterator(later.end()));
}

std::optional<MapPoint> pointOutside(const World& world, const Unit& unit, const OutsideQuery& query) {
    constexpr std::int64_t lastResort = std::int64_t{1} << 40;
    const std::int32_t wide = unit.type->footprintX, high = unit.type->footprintZ;
    const std::int32_t margin = std::max(8 * std::max(wide, high), 16) + 8;
    const std::int32_t x = unit.x.floorInt(), z = unit.z.floorInt();
    const MapPoint sides[] = {{query.rect.x0 - margin - 8 * wide, z},
                              {query.rect.x1 + margin + 8 * wide, z},
                              {x, query.rect.z0 - margin - 8 * high},
                              {x, query.rect.z1 + margin + 8 * high}};

    std::optional<MapPoint> best;
    std::int64_t leastCost = 0;
    for (std::size_t side = 0; side < 4; ++side)
        for (const std::int32_t step : {0, 1, -1, 2, -2, 3, -3, 4, -4}) {
            MapPoint spot = sides[side];
            (side < 2 ? spot.z : spot.x) += cellSize * step * (side < 2 ? high : wide);
            const std::int64_t dx = spot.x - query.near.x, dz = spot.z - query.near.z;
            const std::int64_t cost = dx * dx + dz * dz + (query.avoid[side] ? lastResort : 0);
            if ((best && cost >= leastCost) || !isFreeSpot(world, unit, spot, query.claimed)) continue;
            best = spot;
            leastCost = cost;
        }
    return best;
}

namespace {

MapPoint centreOfBody(const CellRect& body) {
    return {footprintCentre(body.x, body.width).floorInt(), footprintCentre(body.z, body.height).floorInt()};
}

enum class Friends { Bar, MakeWay };

struct WayOut {
    MapPoint end;
    std::vector<CellRect> cells;  // Those that the unit takes on its way, from the end.
};

// Follows the ground that the unit could drive over now, or once its friends have made way. Leads to the wish
// if there is a way, else to the nearest free place off the taken ground.
std::optional<WayOut> wayOut(const World& world, const Unit& unit, std::span<const CellRect> taken,
                             std::optional<MapPoint> wish, Friends friends) {
    constexpr std::int32_t reach = 40, side = 2 * reach + 1;  // cells
    constexpr int rough = 4;                                  // of a score; what has less is closed
    const CellRect body = footprintOf(unit);
    const SearchBodyRect bodies(
        world, {body.x - reach, body.z - reach, side + body.width, side + body.height}, unit.id);
    const auto isFree = [&](const CellRect& at) {
        return cellScore(world, unit, {at.x, at.z}, bodies) >= rough;
    };
    const auto isOpen = [&](const CellRect& at) {
        return isFree(at) ||
               (friends == Friends::MakeWay && groundScore(world, unit, {at.x, at.z}) >= rough &&
                allBodiesOn(world, at, unit.id, [&](const Unit& other) {
                    return other.owner == unit.owner && !isStructure(*other.type);
                }));
    };

    struct Step {
        CellRect at;
        std::size_t from;
    };
    std::vector<Step> steps{{body, 0}};
    std::vector<bool> seen(std::size_t{side} * side);
    const auto isFresh = [&](const CellRect& at) {
        const std::int32_t x = at.x - body.x + reach, z = at.z - body.z + reach;
        if (std::min(x, z) < 0 || std::max(x, z) >= side) return false;
        const auto slot = static_cast<std::size_t>(z * side + x);
        const bool fresh = !seen[slot];
        seen[slot] = true;
        return fresh;
    };
    const CellRect wished = wish ? bodyAt(unit, *wish) : CellRect{};
    std::size_t end = 0;
    isFresh(body);
    for (std::size_t next = 0; next < steps.size(); ++next) {
        const CellRect here = steps[next].at;
        if (here == wished) {
            end = next;
            break;
        }
        if (end == 0 && isFree(here) &&
            std::ranges::none_of(taken, [&](const CellRect& other) { return overlap(here, other); })) {
            end = next;
            if (!wish) break;
        }
        for (const Cell step : {Cell{1, 0}, Cell{0, 1}, Cell{-1, 0}, Cell{0, -1}}) {
            const CellRect to{here.x + step.x, here.z + step.z, here.width, here.height};
            if (isFresh(to) && isOpen(to)) steps.push_back({to, next});
        }
    }
    if (end == 0) return std::nullopt;
    const CellRect& last = steps[end].at;
    WayOut way{centreOfBody(last), {}};
    if (last == wished) way.end = *wish;
    for (std::size_t at = end; at != 0; at = steps[at].from) way.cells.push_back(steps[at].at);
    return way;
}

struct Clearing {
    std::vector<CellRect> taken;  // The sites, and the places to which units were sent.
    bool someoneLeaves = false;
};

// In a crowd those farthest out have to go first. Whoever finds no place beside the way follows the one
// before him to the free ground at its end, so that a full crowd moves up by a body's length. Returns whether
// anybody on the way goes.
bool clearWay(World& world, const Unit& unit, const WayOut& way, Clearing& clearing) {
    std::vector<std::int32_t> inTheWay;
    for (const CellRect& cells : way.cells)
        allBodiesOn(world, cells, unit.id, [&](const Unit& body) {
            const bool sharesItsPlace = overlap(footprintOf(body), footprintOf(unit));
            if (!sharesItsPlace && std::ranges::find(inTheWay, body.id) == inTheWay.end())
                inTheWay.push_back(body.id);
            return true;
        });
    std::vector<CellRect> barred = clearing.taken;
    barred.insert(barred.end(), way.cells.begin(), way.cells.end());
    bool goes = false;
    CellRect gap = way.cells.front();  // empty when the one before stays
    for (const std::int32_t id : inTheWay) {
        Unit& other = *world.unit(id);
        const CellRect body = footprintOf(other);
        const bool follows = gap.width >= body.width && gap.height >= body.height;
        const bool leaves = getsOn(world, other);
        goes |= leaves;
        std::optional<MapPoint> to;
        if (!leaves && yieldsToSite(other, unit.owner)) {
            if (const auto aside = wayOut(world, other, barred, {}, Friends::Bar)) to = aside->end;
            else if (follows) to = centreOfBody(gap);
        }
        gap = to ? body : CellRect{};
        if (!to) continue;
        barred.push_back(bodyAt(other, *to));
        clearing.taken.push_back(barred.back());
        stepAside(world, other, *to);
        goes = true;
    }
    clearing.someoneLeaves |= goes;
    return goes;
}

// Whoever flies needs no way, and finds ground beyond the crowd.
std::optional<MapPoint> flightOut(const World& world, const Unit& unit, OutsideQuery query) {
    constexpr std::int32_t step = 4 * cellSize, farthest = 40 * cellSize;
    std::optional<MapPoint> spot = pointOutside(world, unit, query);
    for (std::int32_t more = step; !spot && more <= farthest; more += step) {
        query.rect = {query.rect.x0 - step, query.rect.x1 + step, query.rect.z0 - step, query.rect.z1 + step};
        spot = pointOutside(world, unit, query);
    }
    return spot;
}

// The place to which the unit goes now. None if it cannot get out, or has to wait until others have gone.
std::optional<MapPoint> placeOff(World& world, const Unit& unit, OutsideQuery query, Clearing& clearing) {
    query.claimed = clearing.taken;
    if (unit.type->canFly) return flightOut(world, unit, query);
    const auto beside = pointOutside(world, unit, query);
    // In a crowd the border is full, or others stand before the place.
    auto way = wayOut(world, unit, clearing.taken, beside, Friends::Bar);
    if (!way) {
        way = wayOut(world, unit, clearing.taken, beside, Friends::MakeWay);
        if (!way || clearWay(world, unit, *way, clearing)) return std::nullopt;
    }
    return way->end;
}

}  // namespace

bool isOwnCrowd(const World& world, int player, const CellRect& site) {
    return allBodiesOn(world, site, 0, [&](const Unit& body) { return body.owner == player; });
}

bool clearBuildSite(World& world, const Unit& builder, const UnitType* type, Fixed x, Fixed z) {
    if (!type) return false;
    const CellRect site = footprintOf(*type, x, z);
    const MapRect ground = groundOf(site);
    const std::int32_t builderX = builder.x.floorInt(), builderZ = builder.z.floorInt();
    Clearing clearing{.taken = otherSites(world, builder, site, x, z)};
    clearing.taken.push_back(site);
    // A search looks at thousands of cells, and a large site holds a thousand units: the others have their
    // turn when these are on their way.
    constexpr int mostAsked = 16;
    int asked = 0;
    for (const std::int32_t id : yieldingOnSite(world, builder, *type, site, x, z)) {
        Unit& unit = *world.unit(id);
        if (getsOn(world, unit)) {
            clearing.someoneLeaves = true;
            continue;
        }
        if (++asked > mostAsked) break;
        const Order* const order = currentOrder(unit);
        const Unit* const ward = order ? world.unit(order->targetId) : nullptr;
        const Unit& near = ward ? *ward : unit;
        const auto spot = placeOff(world, unit,
                                   {.rect = ground,
                                    .near = {near.x.floorInt(), near.z.floorInt()},
                                    .avoid = {builderX < ground.x0, builderX >= ground.x1,
                                              builderZ < ground.z0, builderZ >= ground.z1}},
                                   clearing);
        if (!spot) continue;
        clearing.taken.push_back(bodyAt(unit, *spot));
        clearing.someoneLeaves = true;
        stepAside(world, unit, *spot);
    }
    return clearing.someoneLeaves;
}

const Order* askedByOthers(const World& world, const Unit& builder, const Order& order) {
    constexpr int enough = 4;
    const CellRect site = footprintOf(*order.buildType, order.siteX, order.siteZ);
    const Order* mostPatient = nullptr;
    int asking = 0;
    for (const Unit* const other : othersWaiting(world, builder, site, order.siteX, order.siteZ)) {
        const Order& theirs = other->orders.front();
        const bool stillAsks = theirs.siteNextTick >= world.clock.tick;  // not, say, while it is paralysed
        if (other->id > builder.id || !stillAsks || theirs.buildType != order.buildType ||
            theirs.siteX != order.siteX || theirs.siteZ != order.siteZ)
            continue;
        ++asking;
        if (!mostPatient || theirs.siteRetries < mostPatient->siteRetries) mostPatient = &theirs;
    }
    return asking < enough ? nullptr : mostPatient;
}

void clearSiteExit(World& world, const Unit& unit, const RetailRectGoal& goal) {
    const UnitType& type = *unit.type;
    const CellRect now = footprintOf(type, unit.x, unit.z);
    std::optional<Cell> best;
    std::int64_t nearest = 0;
    const auto consider = [&](Cell first) {
        const std::int64_t dx = first.x - now.x, dz = first.z - now.z, away = dx * dx + dz * dz;
        if (best && away >= nearest) return;
        const Cell middle{first.x + type.footprintX / 2, first.z + type.footprintZ / 2};
        if (!passable(world.terrain, &type, middle) ||
            !allBodiesOn(world, {first.x, first.z, type.footprintX, type.footprintZ}, unit.id,
                         [&](const Unit& other) { return yieldsToSite(other, unit.owner); }))
            return;
        best = first;
        nearest = away;
    };
    consider({(goal.x0 + goal.x1) / 2, goal.z1});  // where its way is to end
    for (std::int32_t x = goal.x0; x <= goal.x1; ++x) {
        consider({x, goal.z0});
        consider({x, goal.z1});
    }
    for (std::int32_t z = goal.z0 + 1; z < goal.z1; ++z) {
        consider({goal.x0, z});
        consider({goal.x1, z});
    }
    if (best)
        clearBuildSite(world, unit, &type, footprintCentre(best->x, type.footprintX),
                       footprintCentre(best->z, type.footprintZ));
}

}  // namespace vh::sim::build
