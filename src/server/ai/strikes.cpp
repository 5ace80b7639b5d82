#include "server/ai/strikes.h"

#include "server/ai/marching.h"
#include "server/ai/order_reading.h"
#include "server/ai/site_plan.h"
#include "server/ai/squads.h"
#include "server/ai/stocktaking.h"
#include "server/ai/yards.h"
#include "sim/combat/targets.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

namespace vh::ai {
namespace {

double awaySq(const Turn& turn, UnitId id, Point from) {
    const Unit* const unit = turn.world.unit(id);
    return unit ? distanceSq(positionOf(*unit), from) : 0;
}

// Where the strike is. Whoever has no target, as tanks on an island, would hold the others back at home.
std::optional<Point> middleOfStrike(const Turn& turn, const Squad& strikers) {
    Squad fighting = strikers;
    std::erase_if(fighting, [&](UnitId id) { return !turn.brain.army.strikeTargetOf.contains(id); });
    return centroid(turn, fighting.empty() ? strikers : fighting);
}

// Stragglers fall back among the recruits, and recruits that have come near move up.
void closeRanks(const Turn& turn, Force& force) {
    Squad &strikers = force.strikers, &recruits = force.recruits;
    const auto allowedSq = [&] { return static_cast<double>(force.spread * std::ssize(strikers)); };
    if (strikers.empty() && !recruits.empty()) {
        strikers.push_back(recruits.front());
        recruits.erase(recruits.begin());
    }
    std::optional<Point> middle = middleOfStrike(turn, strikers);
    while (middle && strikers.size() >= 2) {
        const auto farthest =
            std::ranges::max_element(strikers, {}, [&](UnitId id) { return awaySq(turn, id, *middle); });
        if (awaySq(turn, *farthest, *middle) < allowedSq()) break;
        recruits.push_back(*farthest);
        strikers.erase(farthest);
        middle = middleOfStrike(turn, strikers);
    }
    if (!middle) return;
    const double nearSq = allowedSq();
    std::erase_if(recruits, [&](UnitId id) {
        const bool joins = awaySq(turn, id, *middle) < nearSq;
        if (joins) strikers.push_back(id);
        return joins;
    });
}

const Unit* livingFoe(const Turn& turn, UnitId id) {
    const Unit* const unit = turn.living(id);
    return unit && unit->owner != turn.brain.player && !turn.world.allied(unit->owner, turn.brain.player)
               ? unit
               : nullptr;
}

const Unit* attackingTarget(const Turn& turn, const Unit& unit) {
    const sim::Order* const order = currentOrder(unit);
    return order && isGivenAttack(*order) ? livingFoe(turn, order->targetId) : nullptr;
}

// The enemy at the end of the unit's waypoints.
const Unit* detourTarget(const Turn& turn, const Unit& unit) {
    return hasWaypoints(unit) && !unit.orders.back().autoAttack ? livingFoe(turn, unit.orders.back().targetId)
                                                                : nullptr;
}

enum class Review { Everybody, WhoseTargetDied };

// Splits the strikers into wings along their longer axis, and gives each wing the enemy nearest to it.
class TargetChoice {
  public:
    TargetChoice(Turn& t, Review r) : turn(t), review(r) {}

    void run(const Squad& strikers) {
        constexpr std::size_t smallestWing = 6, mostWings = 4;
        const std::vector<const Unit*> members = inLine(strikers);
        if (members.empty()) return;
        const std::size_t count = members.size(),
                          wings = std::clamp<std::size_t>(count / smallestWing, 1, mostWings);
        for (std::size_t i = 0; i < wings; ++i) {
            const std::size_t first = i * count / wings;
            lead(std::span(members).subspan(first, (i + 1) * count / wings - first));
        }
    }

  private:
    std::vector<const Unit*> inLine(const Squad& strikers) const {
        std::vector<const Unit*> members;
        for (const UnitId id : strikers)
            if (const Unit* const unit = turn.living(id)) members.push_back(unit);
        if (members.empty()) return members;
        SiteBox extent = SiteBox::around(positionOf(*members.front()), 0);
        for (const Unit* const member : members) extent = extent.with(positionOf(*member));
        std::ranges::stable_sort(
            members, {}, extent.maxX - extent.minX >= extent.maxZ - extent.minZ ? &Unit::x : &Unit::z);
        return members;
    }

    void lead(std::span<const Unit* const> wing) {
        Mean mean;
        for (const Unit* const member : wing) mean.add(positionOf(*member));
        const Point middle = *mean.point();
        const Unit* const target = nearestEnemy(turn, middle, Among::NotAirborne);
        for (const Unit* const member : wing) {
            if (!target) targetOf.erase(member->id);
            if (!target || staysOnDetour(*member)) continue;
            canFight(turn, *member, *target) ? joinWing(*member, *target, middle) : fightAlone(*member);
        }
    }

    bool staysOnDetour(const Unit& member) {
        if (!turn.brain.detours.detouring.contains(member.id)) return false;
        if (const Unit* const target = detourTarget(turn, member)) {
            targetOf[member.id] = target->id;
            return true;
        }
        targetOf.erase(member.id);
        return !member.orders.empty() && member.orders.back().targetId == 0;
    }

    void joinWing(const Unit& member, const Unit& target, Point middle) {
        const auto known = targetOf.find(member.id);
        if (review == Review::WhoseTargetDied && (known == targetOf.end() || turn.living(known->second)))
            return;
        const Unit* own = attackingTarget(turn, member);
        if (!own) own = detourTarget(turn, member);
        if (!own || !mayChase(member, *own)) return send(member, target);
        const bool isAsNear =
            distance(positionOf(*own), middle) <= 1.125f * distance(positionOf(target), middle);
        if (isAsNear || (wasSentLately(turn, member) && engageable(turn, member, *own)))
            targetOf[member.id] = own->id;
        else send(member, target);
    }

    void fightAlone(const Unit& member) {
        constexpr float spread = 256;
        if (const Unit* const target = nearestItCanFight(member)) {
            if (target == attackingTarget(turn, member)) targetOf[member.id] = target->id;
            else send(member, *target);
            return;
        }
        targetOf.erase(member.id);
        if (rally && (!member.orders.empty() || nearFactory(turn, positionOf(member))))
            moveTo(turn, member.id, *rally, spread);
    }

    // Only so many are asked for a way: beyond them lie the enemy's other islands.
    const Unit* nearestItCanFight(const Unit& member) const {
        constexpr std::size_t mostTries = 16;
        using Candidate = std::pair<double, const Unit*>;
        std::vector<Candidate> nearest;
        for (const Unit* const enemy : turn.enemies()) {
            const double away = distanceSq(positionOf(member), positionOf(*enemy));
            if (nearest.size() == mostTries && away >= nearest.back().first) continue;
            if (!mayChase(member, *enemy) || !sim::combat::canHitNow(turn.world, member, *enemy)) continue;
            if (nearest.size() == mostTries) nearest.pop_back();
            nearest.emplace(std::ranges::upper_bound(nearest, away, {}, &Candidate::first), away, enemy);
        }
        for (const auto& [away, enemy] : nearest)
            if (engageable(turn, member, *enemy)) return enemy;
        return nullptr;
    }

    static bool mayChase(const Unit& member, const Unit& target) {
        return member.type->canFly || !isAirborne(target);
    }

    void send(const Unit& member, const Unit& target) {
        turn.attack(member.id, target.id);
        exitFirst(turn, member);
        targetOf[member.id] = target.id;
        turn.brain.army.marchTick[member.id] = turn.now;
    }

    Turn& turn;
    const Review review;
    std::map<UnitId, UnitId>& targetOf = turn.brain.army.strikeTargetOf;
    const std::optional<Point> rally = forwardRallyPoint(turn);
};

void strikeAsOne(Turn& turn, const Squad& strikers) {
    const std::optional<Point> middle = centroid(turn, strikers);
    if (const Unit* const target = middle ? nearestEnemy(turn, *middle, Among::All) : nullptr)
        for (const UnitId id : strikers) turn.attack(id, target->id);
}

}  // namespace

void taskStrike(Turn& turn, Force& force) {
    constexpr std::size_t enoughToLaunch = 6, enoughToGoOn = 4;
    closeRanks(turn, force);
    if (force.strikers.empty()) return;
    const bool isTooSmall = force.strikers.size() < (force.striking ? enoughToGoOn : enoughToLaunch) &&
                            expectsReinforcements(turn);
    if (const std::optional<Point> rally = isTooSmall ? rallyPoint(turn) : std::nullopt) {
        force.striking = false;
        return moveSquad(turn, force.strikers, *rally);
    }
    if (!turn.temper.aggressive) return;
    force.striking = true;
    turn.temper.smart ? TargetChoice(turn, Review::Everybody).run(force.strikers)
                      : strikeAsOne(turn, force.strikers);
}

void retarget(Turn& turn, const Force& force) {
    const auto& targetOf = turn.brain.army.strikeTargetOf;
    const auto lostItsTarget = [&](UnitId id) {
        return targetOf.contains(id) && !turn.living(targetOf.at(id));
    };
    if (force.striking && std::ranges::any_of(force.strikers, lostItsTarget))
        TargetChoice(turn, Review::WhoseTargetDied).run(force.strikers);
}

}  // namespace vh::ai
