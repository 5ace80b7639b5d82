#include "server/ai/marching.h"

#include "server/ai/open_spots.h"
#include "server/ai/order_reading.h"
#include "server/ai/squads.h"
#include "server/ai/yards.h"
#include "sim/combat/ranges.h"
#include "sim/combat/targets.h"
#include "sim/planes/nav_classes.h"
#include "sim/world/world.h"

namespace vh::ai {
namespace {

bool isMarching(const Unit& unit) { return !unit.orders.empty() && hasOnly(unit, sim::isMarchToPoint); }

// The longer its way still is, the less a small change of the goal matters.
bool keepsMarching(const Unit& unit, Point to) {
    constexpr float sameGoal = 128;
    if (!isMarching(unit)) return false;
    const Point goal = goalOf(unit.orders.back());
    return distance(goal, to) <= std::max(sameGoal, distance(positionOf(unit), goal) / 4);
}

// One of 17 x 17 places from -1 to 1, always the same for a unit.
Point placeInPattern(UnitId id) {
    const auto along = [id](std::uint32_t factor) {
        return (static_cast<float>(factor * static_cast<std::uint32_t>(id) % 17) - 8) / 8;
    };
    return {along(37), along(61)};
}

// Gives nothing for a unit that is better left alone.
std::optional<Point> smartGoal(Turn& turn, const Unit& unit, Point to) {
    if (!unit.orders.empty() && turn.brain.detours.detouring.contains(unit.id)) return std::nullopt;
    if (isMarching(unit) && wasSentLately(turn, unit)) return std::nullopt;
    if (!unit.type->canFly) {
        const std::optional<Point> spot = unitSpot(turn, unit, to);
        if (!spot &&
            (!turn.temper.aggressive || std::exchange(turn.brain.army.spotFails[unit.id].sentAnyway, true)))
            return std::nullopt;
        to = spot.value_or(to);
    }
    return keepsMarching(unit, to) ? std::nullopt : std::optional(to);
}

bool canStandAndReach(const sim::Terrain& terrain, const UnitType& type, Point from, Point place) {
    const std::int32_t size = bodySize(type);
    return isPassable(navFor(terrain, &type), cellsAround(place, size, size)) &&
           pathExists(terrain, &type, place.x, place.z, from.x, from.z);
}

bool comesWithinRange(const sim::World& world, const UnitType& type, Point from, const Unit& enemy) {
    const Point target = positionOf(enemy);
    if (type.canFly || canStandAndReach(world.terrain, type, from, target)) return true;
    const float range = 0.8f * static_cast<float>(rangeAgainst(world, type, enemy));
    return range > 0 && (distance(from, target) <= range ||
                         canStandAndReach(world.terrain, type, from, toward(target, from, range)));
}

const Unit* nearestOf(std::span<const Unit* const> units, Point from, auto&& test) {
    const Unit* nearest = nullptr;
    double leastSq = std::numeric_limits<double>::max();
    for (const Unit* const unit : units) {
        const double awaySq = distanceSq(from, positionOf(*unit));
        if (awaySq >= leastSq || !test(*unit)) continue;
        nearest = unit;
        leastSq = awaySq;
    }
    return nearest;
}

}  // namespace

std::int32_t rangeAgainst(const sim::World& world, const UnitType& type, const Unit& target) {
    std::int32_t longest = 0;
    for (const sim::Weapon& weapon : type.weapons)
        if (sim::combat::canHit(world, weapon, target)) longest = std::max(longest, weapon.range);
    return longest;
}

void moveTo(Turn& turn, UnitId id, Point to, float spread) {
    const Unit* const unit = turn.living(id);
    if (!unit) return;
    std::optional<Point> goal = to + placeInPattern(id) * spread;
    if (turn.temper.smart) goal = smartGoal(turn, *unit, *goal);
    if (!goal) return;
    turn.move(id, *goal);
    exitFirst(turn, *unit);
    turn.brain.army.marchTick[id] = turn.now;
}

void moveSquad(Turn& turn, const Squad& squad, Point to) {
    for (const UnitId id : squad)
        if (!turn.brain.army.defenders.contains(id)) moveTo(turn, id, to);
}

bool wasSentLately(const Turn& turn, const Unit& unit) {
    constexpr Tick lately = 900;
    const auto sent = turn.brain.army.marchTick.find(unit.id);
    return sent != turn.brain.army.marchTick.end() && turn.now - sent->second < lately;
}

void taskFollow(Turn& turn, const Force& force) {
    if (const std::optional<Point> leaders = centroid(turn, force.strikers))
        moveSquad(turn, force.recruits, *leaders);
}

const Unit* nearestEnemy(Turn& turn, Point from, Among among) {
    return nearestOf(turn.enemies(), from,
                     [&](const Unit& enemy) { return among != Among::NotAirborne || !isAirborne(enemy); });
}

const Unit* nearestTarget(Turn& turn, const UnitType& type, Point from) {
    return nearestOf(turn.enemies(), from,
                     [&](const Unit& enemy) { return rangeAgainst(turn.world, type, enemy) > 0; });
}

bool canFight(const Turn& turn, const Unit& unit, const Unit& target) {
    return sim::combat::canHitNow(turn.world, unit, target) && engageable(turn, unit, target);
}

bool engageable(const Turn& turn, const Unit& unit, const Unit& target) {
    return comesWithinRange(turn.world, *unit.type, positionOf(unit), target);
}

bool reachesEnemies(Turn& turn, const UnitType& type, Point from) {
    const auto isGoal = [&](const Unit* enemy) {
        const bool staysThere = !isMobile(*enemy->type) || (enemy->type->commander && !isAirborne(*enemy));
        return staysThere && !sim::combat::isSubmerged(turn.world, *enemy);
    };
    const auto comesNear = [&](const Unit* enemy) {
        return comesWithinRange(turn.world, type, from, *enemy);
    };
    if (std::ranges::any_of(turn.enemies(), isGoal))
        return type.canFly || std::ranges::any_of(turn.enemies(), [&](const Unit* enemy) {
                   return isGoal(enemy) && comesNear(enemy);
               });
    // What is left hides, swims or flies, and then not every gun is of use: no bomber sinks a submarine.
    return std::ranges::any_of(turn.enemies(), [&](const Unit* enemy) {
        return rangeAgainst(turn.world, type, *enemy) > 0 && comesNear(enemy);
    });
}

std::optional<Settlement> settlementOf(Turn& turn) {
    Settlement made;
    Mean mean;
    for (const Unit* const unit : turn.own())
        if (!isMobile(*unit->type)) mean.add(made.buildings.emplace_back(positionOf(*unit)));
    if (made.buildings.empty()) return std::nullopt;
    made.centre = *mean.point();
    for (const Point building : made.buildings)
        made.radius = std::max(made.radius, distance(building, made.centre));
    return made;
}

std::optional<Point> forwardRallyPoint(Turn& turn) {
    constexpr float beforeBase = 320;
    const std::optional<Settlement> base = settlementOf(turn);
    if (!base) return centroid(turn, turn.brain.squads.builders);
    const Unit* const enemy = nearestEnemy(turn, base->centre, Among::All);
    if (!enemy) return base->centre;
    const Point there = positionOf(*enemy);
    const Point front =
        toward(base->centre, there, std::min(distance(base->centre, there) / 2, beforeBase + base->radius));
    const Point least{32, 32}, most = turn.mapSize() - Point{64, 160};
    return Point{std::max(least.x, std::min(front.x, most.x)), std::max(least.z, std::min(front.z, most.z))};
}

std::optional<Point> rallyPoint(Turn& turn) {
    if (turn.temper.smart && !turn.temper.aggressive) return forwardRallyPoint(turn);
    const Squads& squads = turn.brain.squads;
    for (const Squad* const squad : {&squads.towers, &squads.buildings, &squads.builders})
        if (const std::optional<Point> middle = centroid(turn, *squad)) return middle;
    return std::nullopt;
}

}  // namespace vh::ai
