#include "server/ai/defence.h"

#include "server/ai/marching.h"
#include "server/ai/neighbours.h"
#include "server/ai/open_spots.h"
#include "server/ai/order_reading.h"
#include "server/ai/yards.h"
#include "sim/combat/targets.h"
#include "sim/world/world.h"

#include <array>
#include <functional>

namespace vh::ai {
namespace {

constexpr float tooNear = 768;  // to a building

struct Intruder {
    const Unit* unit = nullptr;
    std::int32_t defenders = 0;
};

std::vector<Intruder> intrudersOf(Turn& turn, const Settlement& base, float reach) {
    std::vector<Intruder> found;
    for (const Unit* const enemy : turn.enemies()) {
        const Point at = positionOf(*enemy);
        if (distance(at, base.centre) > base.radius + reach || !isMobile(*enemy->type) ||
            enemy->carrierId != 0 || enemy->underConstruction)
            continue;
        const auto isNear = [&](Point building) { return distanceSq(building, at) < reach * reach; };
        if (std::ranges::any_of(base.buildings, isNear) && !isOthersGround(turn, at))
            found.push_back({enemy});
    }
    return found;
}

// Counts the defenders that are still needed, and calls back the others.
void reviewDefenders(Turn& turn, std::vector<Intruder>& intruders, Point rally) {
    std::erase_if(turn.brain.army.defenders, [&](const auto& duty) {
        const auto intruder = std::ranges::find(intruders, turn.living(duty.second), &Intruder::unit);
        if (intruder == intruders.end()) moveTo(turn, duty.first, rally);
        if (intruder == intruders.end() || !turn.living(duty.first)) return true;
        ++intruder->defenders;
        return false;
    });
}

void eachOffDuty(Turn& turn, std::initializer_list<const Squad*> squads, const auto& visit) {
    for (const Squad* const squad : squads)
        for (const UnitId id : *squad)
            if (const Unit* const unit = turn.living(id); unit && !turn.brain.army.defenders.contains(id))
                visit(*unit);
}

void sendIdleOut(Turn& turn, const Settlement& base, Point rally) {
    constexpr std::int32_t scatter = 160;
    const Squads& squads = turn.brain.squads;
    const auto isInBase = [&](const Unit& unit) {
        return distance(positionOf(unit), base.centre) <= base.radius;
    };
    // Where a neighbour has built since, nobody may stay either.
    const auto isIdle = [&](const Unit& unit) {
        return unit.orders.empty() && (isInBase(unit) || !sparesHomes(turn, positionOf(unit)));
    };
    const auto offset = [&] { return static_cast<float>(turn.brain.dice.below(2 * scatter + 1) - scatter); };
    // In a base as wide as the map, everybody would be sent about for ever, and past the neighbours.
    eachOffDuty(turn, {&squads.land.strikers, &squads.land.recruits}, [&](const Unit& unit) {
        if (!isIdle(unit)) return;
        const Point at = positionOf(unit);
        const bool disturbs = !sparesHomes(turn, at);
        if (const std::optional<Point> spot = unitSpot(turn, unit, rally)) {
            if (disturbs || distance(*spot, at) >= 2 * scatter)
                moveTo(turn, unit.id, *spot + Point{offset(), offset()});
        } else if (disturbs && !isInBase(unit) && !wasSentLately(turn, unit)) {
            // Every way leads past the neighbours, and so does staying.
            turn.move(unit.id, base.centre);
            turn.brain.army.marchTick[unit.id] = turn.now;
        }
    });
    eachOffDuty(turn, {&squads.sea.strikers, &squads.sea.recruits}, [&](const Unit& ship) {
        const std::optional<Point> spot = isIdle(ship) ? unitSpot(turn, ship, rally) : std::nullopt;
        if (spot && distance(*spot, positionOf(ship)) >= scatter) moveTo(turn, ship.id, *spot);
    });
}

// When the army's own crowd shuts the straight way, the next one may lead past the neighbours.
void stopWhoWouldPassOthers(Turn& turn, Point rally) {
    constexpr Tick pause = 1800;
    const auto stopIf = [&](const Unit& unit, const auto& isSuch) {
        const auto leadsPastOthers = [&](const sim::Order& order) {
            return isSuch(order) && !sparesHomes(turn, goalOf(order));
        };
        if (!sparesHomes(turn, positionOf(unit)) || std::ranges::none_of(unit.orders, leadsPastOthers))
            return;
        turn.stop(unit.id);
        turn.brain.army.spotFails[unit.id] = {turn.now + pause, rally};
    };
    const Squads& squads = turn.brain.squads;
    eachOffDuty(turn, {&squads.land.strikers, &squads.land.recruits},
                [&](const Unit& unit) { stopIf(unit, sim::isMarchToPoint); });
    eachOffDuty(turn, {&squads.builders}, [&](const Unit& unit) {
        stopIf(unit, [](const sim::Order& order) { return order.patrol; });
    });
}

// Most towers reach no farther than his own ground.
bool mayDisturbOthers(Turn& turn, const Unit& unit) {
    return !unit.type->weapons.empty() && (unit.type->orderMask & sim::order_mask::fire) != 0 &&
           (isMobile(*unit.type) ||
            reachesOthersGround(turn, positionOf(unit), static_cast<float>(groundRange(*unit.type))));
}

void assignToNearest(Turn& turn, const Unit& unit, std::vector<Intruder>& intruders) {
    constexpr std::int32_t enough = 3, enoughForCommander = 12;
    constexpr double farthest = 2500;
    Intruder* nearest = nullptr;
    double leastSq = farthest * farthest;
    for (Intruder& intruder : intruders) {
        const double awaySq = distanceSq(positionOf(unit), positionOf(*intruder.unit));
        const bool isCommander = intruder.unit->type->commander;
        if (intruder.defenders >= (isCommander ? enoughForCommander : enough) || awaySq >= leastSq ||
            !canFight(turn, unit, *intruder.unit))
            continue;
        nearest = &intruder;
        leastSq = awaySq;
    }
    if (!nearest) return;
    ++nearest->defenders;
    turn.brain.army.defenders[unit.id] = nearest->unit->id;
    turn.attack(unit.id, nearest->unit->id);
    exitFirst(turn, unit);
}

// Beside the nearest tower: a shot at somebody behind it would go through both. Without towers it is the
// base.
std::optional<Point> refugeFrom(Turn& turn, const Unit& enemy, Point at) {
    constexpr float beside = 112;
    const auto away = [&](UnitId id) { return distanceSq(positionOf(*turn.world.unit(id)), at); };
    const Squad& towers = turn.brain.squads.towers;
    if (towers.empty()) return turn.brain.base.centre;
    const Point tower = positionOf(*turn.world.unit(std::ranges::min(towers, {}, away)));
    const Point ahead = toward({}, positionOf(enemy) - tower, beside);
    const Point left = tower + Point{ahead.z, -ahead.x}, right = tower + Point{-ahead.z, ahead.x};
    return distanceSq(left, at) < distanceSq(right, at) ? left : right;
}

// Returns how near the enemy may come before its D-gun is a danger, or 0 for an enemy without one.
float duelReach(const Unit& enemy) {
    constexpr std::int32_t longestToAvoid = 400;  // Nobody outruns a longer one, or would ever work again.
    constexpr float headStart = 110;
    const int slot = sim::combat::dgunSlot(*enemy.type);
    if (slot < 0) return 0;
    const sim::Weapon& gun = enemy.type->weapons[static_cast<std::size_t>(slot)];
    return static_cast<float>(std::min(gun.range, longestToAvoid)) + headStart;
}

// Returns a place a few steps on, out of the enemy's reach if there is one, and rather near the base.
std::optional<Point> spotAwayFrom(Turn& turn, const Unit& commander, Point enemy, float reach) {
    constexpr int directions = 12;
    constexpr float aWay = 200, homesickness = 0.2f;
    const Point at = positionOf(commander), home = turn.brain.base.centre.value_or(at);
    std::array<Point, directions> places;
    for (int i = 0; i < directions; ++i) {
        const float angle = fullTurn * static_cast<float>(i) / directions;
        places[static_cast<std::size_t>(i)] = at + Point{detmath::sin(angle), detmath::cos(angle)} * aWay;
    }
    std::ranges::stable_sort(places, std::greater(), [&](Point place) {
        return std::min(distance(place, enemy), reach + aWay / 4) - homesickness * distance(place, home);
    });
    const SiteBox map{32, 32, turn.mapSize().x - 64, turn.mapSize().z - 160};
    for (const Point place : places) {
        if (!map.contains(place)) continue;
        const std::optional<Point> spot = openSpot(turn, *commander.type, place, at);
        if (spot && distance(*spot, enemy) >= distance(at, enemy)) return spot;
    }
    return std::nullopt;
}

// He goes on with his work afterwards, but does not wait for an enemy who has settled down beside it.
bool keepsWork(const Turn& turn, const Unit& commander, const Unit& enemy) {
    constexpr Tick patience = 600;
    const auto isWork = [](const sim::Order& order) { return !sim::isMarchToPoint(order); };
    const auto work = std::ranges::find_if(commander.orders, isWork);
    return work != commander.orders.end() &&
           (enemy.speed != sim::Fixed() || turn.now - work->issueTick < patience);
}

// Towers and side arms reach farther than a D-gun, so a commander who keeps away from it wins against it.
// Returns whether he has to.
bool avoidDuel(Turn& turn, const Unit& commander) {
    constexpr float samePlace = 64;
    const Point at = positionOf(commander);
    const Unit* const duellist = duellistNear(turn, at);
    const bool isAtTower = commander.work.buildTarget != 0 && buildsTower(commander);
    if (!duellist || isAtTower) return false;

    const Point enemy = positionOf(*duellist);
    const float reach = duelReach(*duellist);
    const sim::Order* const order = currentOrder(commander);
    const bool marches = order && sim::isMarchToPoint(*order);
    if (marches && distance(goalOf(*order), enemy) > reach && distance(goalOf(*order), at) > samePlace)
        return true;
    const std::optional<Point> spot = spotAwayFrom(turn, commander, enemy, reach);
    if (!spot) return false;
    if (!marches || distance(goalOf(*order), *spot) > samePlace)
        turn.move(commander.id, *spot, keepsWork(turn, commander, *duellist) ? Queue::Front : Queue::Replace);
    return true;
}

}  // namespace

const Unit* duellistNear(Turn& turn, Point at) {
    const auto threatens = [&](const Unit* enemy) {
        return !enemy->underConstruction && distance(at, positionOf(*enemy)) < duelReach(*enemy);
    };
    const auto found = std::ranges::find_if(turn.enemies(), threatens);
    return found == turn.enemies().end() ? nullptr : *found;
}

const std::vector<const Unit*>& raidersOf(Turn& turn) {
    if (turn.raiders) return *turn.raiders;
    std::vector<const Unit*>& raiders = turn.raiders.emplace();
    const std::optional<Settlement> base = turn.temper.wary ? settlementOf(turn) : std::nullopt;
    if (!base) return raiders;
    constexpr float earlyEnough = 1200;  // to build a tower before they come
    for (const Intruder& intruder : intrudersOf(turn, *base, earlyEnough))
        if (!intruder.unit->type->weapons.empty() && !isAirborne(*intruder.unit))
            raiders.push_back(intruder.unit);
    return raiders;
}

void taskDefend(Turn& turn) {
    const std::optional<Settlement> base = settlementOf(turn);
    if (!base) return;
    std::vector<Intruder> intruders = intrudersOf(turn, *base, tooNear);
    const Point rally = rallyPoint(turn).value_or(base->centre);
    reviewDefenders(turn, intruders, rally);
    if (!turn.temper.aggressive) {
        sendIdleOut(turn, *base, rally);
        stopWhoWouldPassOthers(turn, rally);
    }
    if (intruders.empty()) return;
    const Squads& squads = turn.brain.squads;
    const auto assign = [&](const Unit& unit) { assignToNearest(turn, unit, intruders); };
    for (const Force* const force : {&squads.land, &squads.sea}) {
        if (!force->striking) eachOffDuty(turn, {&force->strikers}, assign);
        eachOffDuty(turn, {&force->recruits}, assign);
    }
    eachOffDuty(turn, {&squads.flyers}, assign);
}

void taskPeace(Turn& turn) {
    constexpr Tick aWhile = 5400, lately = 60;
    const std::optional<Settlement> base = settlementOf(turn);
    if (!base) return;
    const auto wasHitWithin = [&](const Unit& unit, Tick ticks) {
        return unit.hits.lastHitTick > 0 && static_cast<Tick>(unit.hits.lastHitTick) + ticks > turn.now;
    };
    const auto isArmed = [](const Intruder& intruder) { return !intruder.unit->type->weapons.empty(); };
    const auto isShelled = [&](const Unit* unit) {
        return !isMobile(*unit->type) && wasHitWithin(*unit, lately);
    };
    Tick& atWarUntil = turn.brain.army.atWarUntil;
    if (std::ranges::any_of(intrudersOf(turn, *base, tooNear), isArmed) ||
        std::ranges::any_of(turn.own(), isShelled))
        atWarUntil = turn.now + aWhile;
    // His units hold their posts, and who does that never fires back unless he may fire at will.
    for (const Unit* const unit : turn.own()) {
        const std::uint8_t wanted = turn.now < atWarUntil || wasHitWithin(*unit, aWhile)
                                        ? sim::fire_order::atWill
                                        : sim::fire_order::returns;
        // A tower that has once found a target does not let go of it, so it is told while it is being built.
        const bool listens = !unit->underConstruction || !isMobile(*unit->type);
        if (unit->standing.fireOrder != wanted && listens && mayDisturbOthers(turn, *unit))
            turn.setFireOrder(unit->id, wanted);
    }
}

bool crowdsOthers(Turn& turn) {
    constexpr std::ptrdiff_t tolerable = 8;
    if (turn.temper.aggressive || turn.now < turn.brain.army.atWarUntil) return false;
    const auto disturbs = [&](UnitId id) {
        const Unit* const unit = turn.living(id);
        return unit && !sparesHomes(turn, positionOf(*unit));
    };
    const Force& land = turn.brain.squads.land;
    return std::ranges::count_if(land.strikers, disturbs) + std::ranges::count_if(land.recruits, disturbs) >=
           tolerable;
}

void taskRetreat(Turn& turn) {
    constexpr Tick aMoment = 60;
    constexpr float aFewSteps = 96;
    CommanderWatch& watch = turn.brain.commander;
    const Unit* const commander = turn.living(watch.id);
    if (!commander || avoidDuel(turn, *commander) || turn.now >= watch.alarmUntil) return;
    if (!raidersOf(turn).empty()) watch.alarmUntil = std::max(watch.alarmUntil, turn.now + aMoment);

    const Point at = positionOf(*commander);
    const Unit* const enemy = nearestEnemy(turn, at, Among::All);
    const std::optional<Point> refuge = enemy ? refugeFrom(turn, *enemy, at) : std::nullopt;
    if (!refuge || buildsTower(*commander)) return;
    // Whoever walks up and down there is harder to hit. What he was building he goes on with afterwards.
    const sim::Order* const order = currentOrder(*commander);
    const bool hasWork = !hasOnly(*commander, sim::isMarchToPoint);
    if (order && sim::isMarchToPoint(*order) &&
        (hasWork || distance(goalOf(*order), *refuge) < 2 * aFewSteps))
        return;
    // In a base that is built up he gets as near to it as he can, and does not stay under fire.
    const Point spot =
        openSpot(turn, *commander->type, turn.brain.dice.around(*refuge, aFewSteps), at).value_or(*refuge);
    turn.move(commander->id, spot, hasWork ? Queue::Front : Queue::Replace);
}

}  // namespace vh::ai
