#include "server/ai/defence.h"

#include "server/ai/marching.h"
#include "server/ai/neighbours.h"
#include "server/ai/open_spots.h"
#include "server/ai/order_reading.h"
#include "server/ai/yards.h"
#include "sim/world/world.h"

namespace vh::ai {
namespace {

struct Intruder {
    const Unit* unit = nullptr;
    std::int32_t defenders = 0;
};

std::vector<Intruder> intrudersOf(Turn& turn, const Settlement& base, float tooNear) {
    std::vector<Intruder> found;
    for (const Unit* const enemy : turn.enemies()) {
        const Point at = positionOf(*enemy);
        if (distance(at, base.centre) > base.radius + tooNear || !isMobile(*enemy->type) ||
            enemy->carrierId != 0 || enemy->underConstruction)
            continue;
        const auto isNear = [&](Point building) { return distanceSq(building, at) < tooNear * tooNear; };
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
    const auto leadsPastOthers = [&](const sim::Order& order) {
        return sim::isMarchToPoint(order) && !sparesHomes(turn, goalOf(order));
    };
    eachOffDuty(
        turn, {&turn.brain.squads.land.strikers, &turn.brain.squads.land.recruits}, [&](const Unit& unit) {
            if (!sparesHomes(turn, positionOf(unit)) || std::ranges::none_of(unit.orders, leadsPastOthers))
                return;
            turn.stop(unit.id);
            turn.brain.army.spotFails[unit.id] = {turn.now + pause, rally};
        });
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

}  // namespace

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
    constexpr float tooNear = 768;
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

void taskRetreat(Turn& turn) {
    constexpr Tick aMoment = 60;
    constexpr float aFewSteps = 96;
    CommanderWatch& watch = turn.brain.commander;
    const Unit* const commander = turn.living(watch.id);
    if (!commander || turn.now >= watch.alarmUntil) return;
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
    if (const std::optional<Point> spot =
            openSpot(turn, *commander->type, turn.brain.dice.around(*refuge, aFewSteps), at))
        turn.move(commander->id, *spot, hasWork ? Queue::Front : Queue::Replace);
}

}  // namespace vh::ai
