/*
 * Turns a dragged box into orders for the selected units. areaBoxAt tells a box from a click,
 * planBox sorts the selection into a transport with its cargo or into attackers and reclaimers,
 * and issueBoxPlan turns that plan into commands. Planning issues nothing; it also picks the
 * cursor that tells what the box would do. A plan either loads or works, and a set transport is
 * the sign of the first. The order of the target lists matters, because it becomes the order in
 * the units' queues.
 */
#include "client/orders/box_plan.h"

#include "client/orders/water_reach.h"
#include "client/view/moment.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace vh::client {
namespace {

using net::Cmd;
using Units = std::vector<const UnitR*>;

// Knows for each attacking type which of the enemies it can hurt at all.
class Enemies {
  public:
    Enemies(const Moment& moment, const Units& units) : m(moment), all(units) {}

    // Builds the list once per attacker type and then hands out the stored one, even if it is
    // empty. The reference stays valid while other types are added, because a std::map does not
    // move its entries.
    const Units& hurtBy(const sim::UnitType& attacker) {
        const auto [entry, isNew] = byAttacker.try_emplace(&attacker);
        if (!isNew) return entry->second;
        // Whether damage is possible depends only on the enemy's type and on whether it flies, so
        // one answer serves all alike. The water test looks at the single enemy and has to run for
        // each.
        std::map<std::pair<const sim::UnitType*, bool>, bool> answers;
        for (const UnitR* const enemy : all) {
            const auto [answer, isFirst] = answers.try_emplace({enemy->type, isFlying(*enemy)});
            if (isFirst) answer->second = canHurt(attacker, *enemy->type, isFlying(*enemy));
            if (answer->second && reachesThroughWater(m, attacker, *enemy)) entry->second.push_back(enemy);
        }
        return entry->second;
    }

    // The list is shared by all attackers of a type, but reach depends on where this one stands,
    // so it is tested anew for each unit.
    bool anyInReachOf(const UnitR& attacker) {
        return std::ranges::any_of(hurtBy(*attacker.type),
                                   [&](const UnitR* enemy) { return reachesFromHere(attacker, *enemy); });
    }

  private:
    const Moment& m;
    const Units& all;
    std::map<const sim::UnitType*, Units> byAttacker;
};

void sortNearestFirst(Units& units, WorldPoint to) {
    // Squared distances sort the same as true ones and save the root. Being stable, the sort
    // leaves equally distant units in the order they had.
    std::ranges::stable_sort(units, {}, [&](const UnitR* unit) { return distanceSq(unit->point(), to); });
}

// The list must not be empty, since the sum is divided by its size.
WorldPoint centroidOf(const Units& units) {
    WorldPoint sum;
    for (const UnitR* const unit : units) sum = {sum.x + unit->x, sum.z + unit->z};
    const auto count = static_cast<float>(units.size());
    return {sum.x / count, sum.z / count};
}

void planLoading(const Moment& m, const Units& units, std::span<const UnitR* const> inBox, BoxPlan& plan) {
    const auto carries = [](const UnitR* unit) { return unit->type->canLoad; };
    // With two transports selected it would be open which one is meant, so the plan stays empty
    // and the cursor normal.
    if (std::ranges::count_if(units, carries) != 1) return;
    const UnitR& transport = **std::ranges::find_if(units, carries);
    for (const UnitR* const unit : inBox)
        if (canLoadPassenger(m, *unit, transport)) plan.loadTargets.push_back(unit);
    if (plan.loadTargets.empty()) return;
    sortNearestFirst(plan.loadTargets, transport.point());
    // The transport is set only once there is cargo, because issueBoxPlan takes a set transport to
    // mean a loading plan.
    plan.transport = &transport;
    plan.cursor = CursorId::Load;
}

void planWork(const Moment& m, const Units& units, ArmedOrder armed, std::span<const UnitR* const> inBox,
              BoxPlan& plan) {
    Units targets;
    for (const UnitR* const unit : inBox)
        if (isShown(m, *unit) && cursorHoverKind(m, unit) == HoverKind::Enemy) targets.push_back(unit);
    Enemies enemies(m, targets);
    for (const UnitR* const unit : units) {
        // Attacking goes before reclaiming: a unit able to do both attacks if some enemy is in its
        // reach, and otherwise clears the area. An armed Reclaim rules out the first, an armed
        // Attack the second.
        if (armed != ArmedOrder::Reclaim && isCursorAttacker(*unit) && enemies.anyInReachOf(*unit))
            plan.attackers.push_back(unit);
        else if (armed != ArmedOrder::Attack && isReclaimer(*unit->type)) plan.reclaimers.push_back(unit);
    }
    // This cursor holds only if nobody attacks; the attack cursors below replace it in a mixed
    // group.
    if (!plan.reclaimers.empty()) plan.cursor = CursorId::Reclaim;
    if (plan.attackers.empty()) return;

    const bool onlyBombs =
        std::ranges::all_of(plan.attackers, [](const UnitR* unit) { return unit->type->isBomber(); });
    plan.cursor = onlyBombs ? CursorId::AirStrike : CursorId::Attack;
    // `enemies` refers to `targets`, so it must not be asked again after this move.
    plan.attackTargets = std::move(targets);
    sortNearestFirst(plan.attackTargets, centroidOf(plan.attackers));
}

// Orders that are put in front of a queue must be given last first.
Units inIssueOrder(Units targets, std::uint8_t queue) {
    // For targets A, B, C the orders go out as C, B, A. Each is put before the last one, and the
    // queue begins with A again.
    if ((queue & net::queueModeMask) == net::queueFront) std::ranges::reverse(targets);
    return targets;
}

void issueLoads(OrderIssuer& orders, const Moment& m, const BoxPlan& plan, std::uint8_t queue) {
    for (const UnitR* const cargo : inIssueOrder(plan.loadTargets, queue)) {
        orders.issue(m, {.type = Cmd::Load, .unit = cargo->id, .param = plan.transport->id, .flags = queue});
        // Only the first load may replace what was queued. The next ones are appended, or each
        // would wipe out the load before it.
        if ((queue & net::queueModeMask) != net::queueFront) queue = net::queueAppend;
    }
}

// Returns the attackers in the order of their first commands.
std::vector<std::int32_t> issueAttacks(OrderIssuer& orders, const Moment& m, const BoxPlan& plan,
                                       std::uint8_t queue) {
    const bool replaces = (queue & net::queueModeMask) == net::queueReplace;
    std::vector<std::int32_t> ordered;
    // Kept for each attacker because they skip different targets. One that cannot attack the first
    // target still replaces its old queue with its order for the second, and appends from then on.
    std::vector<bool> hasOrder(plan.attackers.size());
    for (const UnitR* const target : inIssueOrder(plan.attackTargets, queue))
        for (std::size_t i = 0; i < plan.attackers.size(); ++i) {
            const UnitR& attacker = *plan.attackers[i];
            if (!cursorCanAttackEnemy(attacker, *target) || !reachesThroughWater(m, *attacker.type, *target))
                continue;
            const std::uint8_t flags = hasOrder[i] && replaces ? net::queueAppend : queue;
            orders.issue(m, {.type = Cmd::Attack, .unit = attacker.id, .param = target->id, .flags = flags});
            if (!hasOrder[i]) ordered.push_back(attacker.id);
            hasOrder[i] = true;
        }
    return ordered;
}

}  // namespace

bool areaBoxAt(const Moment& m, const DragStart& start, ViewPoint pointer) {
    // The scale counts as at least 0.25, so the least size runs from 8 units upwards and is 32 at
    // a scale of 1.
    const float least = 32 * std::max(0.25f, m.prefs.uiScale);
    const Rect box = dragBox(m, start, pointer);
    // The box alone is not enough: its first corner is fixed to the map, so a moving camera can
    // stretch it under a still hand. The pointer must also have left its starting place on the
    // screen.
    const bool handMoved =
        std::abs(pointer.x - start.screen.x) >= least || std::abs(pointer.y - start.screen.y) >= least;
    return handMoved && box.w >= least && box.h >= least;
}

Rect dragBox(const Moment& m, const DragStart& start, ViewPoint pointer) {
    const ViewPoint first = m.camera.project(start.anchor, 0);
    // The smaller coordinates and absolute differences give a proper rectangle whichever way the
    // drag went.
    return {std::min(first.x, pointer.x), std::min(first.y, pointer.y), std::abs(pointer.x - first.x),
            std::abs(pointer.y - first.y)};
}

BoxPlan planBox(const Moment& m, UnitIds selection, ArmedOrder armed, std::span<const UnitR* const> inBox) {
    const Units units = ownClickUnits(m, selection);
    const bool anyWorker = std::ranges::any_of(units, [](const UnitR* unit) {
        // A unit that can resurrect counts as a worker too, so with no order armed such a
        // selection does not fall back to loading.
        return isCursorAttacker(*unit) || isReclaimer(*unit->type) || unit->type->canResurrect != 0;
    });
    BoxPlan plan;
    if (armed == ArmedOrder::Load || (armed == ArmedOrder::None && !anyWorker))
        planLoading(m, units, inBox, plan);
    else planWork(m, units, armed, inBox, plan);
    return plan;
}

Reply issueBoxPlan(OrderIssuer& orders, const Moment& m, const BoxPlan& plan, WorldPoint from, WorldPoint to,
                   std::uint8_t queue) {
    // The batch is held until the function returns, so all orders of the box and the
    // acknowledgement fall within it.
    const OrderIssuer::Batch batch = orders.openBatch();
    if (plan.transport) {
        issueLoads(orders, m, plan, queue);
        return {orders.ackUnit({&plan.transport->id, 1}), "move"};
    }
    const std::vector<std::int32_t> attackers = issueAttacks(orders, m, plan, queue);
    if (plan.reclaimers.empty()) return {orders.ackUnit(attackers), "attack"};

    std::vector<std::int32_t> reclaimers;
    for (const UnitR* const unit : plan.reclaimers) {
        reclaimers.push_back(unit->id);
        // Reclaimers get the whole area in one command each instead of a list of targets. If there
        // are any, they give the reply, even when attackers have received orders as well.
        orders.issue(m, {.type = Cmd::ReclaimArea,
                         .unit = unit->id,
                         .x = from.x,
                         .z = from.z,
                         .flags = queue,
                         .x2 = to.x,
                         .z2 = to.z});
    }
    orders.postNotice("CLEAR AREA");
    return {orders.ackUnit(reclaimers), "move"};
}

}  // namespace vh::client
