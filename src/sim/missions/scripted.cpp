#include "sim/missions/scripted.h"

#include "sim/build/production.h"
#include "sim/combat/hits.h"
#include "sim/combat/own_attacks.h"
#include "sim/combat/targets.h"
#include "sim/core/cells.h"
#include "sim/core/require.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/types/unit_type.h"
#include "sim/world/order_facts.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::missions {
namespace {

using Kind = ScriptedOrder::Kind;

// Orders name their record by 16 bits, and 0 means none.
constexpr std::size_t mostRecords = 65535;

// Keeps the records that orders still name. Copies of an order go on sharing theirs.
void dropUnnamed(World& world) {
    std::vector<ScriptedOrder>& records = world.scripts.scriptedOrders;
    std::vector<std::uint16_t> moved(records.size() + 1);
    std::vector<ScriptedOrder> kept;
    const auto keep = [&](Order& order) {
        if (order.scriptedIndex == 0) return;
        std::uint16_t& place = moved[order.scriptedIndex];
        if (place == 0) {
            kept.push_back(records[order.scriptedIndex - 1U]);
            place = static_cast<std::uint16_t>(kept.size());
        }
        order.scriptedIndex = place;
    };
    for (Unit& unit : world.roster.units) {
        for (Order& order : unit.orders) keep(order);
        for (Order& order : unit.standing.rallyOrders) keep(order);
    }
    records = std::move(kept);
}

Unit* taker(World& world, std::int32_t id, bool append) {
    Unit* const unit = world.unit(id);
    if (!unit || !unit->alive() || !unit->type) return nullptr;
    if (!append) orders::clearOrders(world, *unit);
    return unit;
}

void give(const World& world, Unit& unit, Order order) {
    order.x = unit.x;
    order.z = unit.z;
    order.base = true;
    order.issueTick = world.clock.tick;
    orders::appendOrder(world, unit, std::move(order));
}

void give(World& world, Unit& unit, const ScriptedOrder& record, Order order = {}) {
    std::vector<ScriptedOrder>& records = world.scripts.scriptedOrders;
    if (records.size() >= mostRecords) dropUnnamed(world);
    if (records.size() >= mostRecords) return;
    records.push_back(record);
    order.scriptedIndex = static_cast<std::uint16_t>(records.size());
    give(world, unit, std::move(order));
}

void endFront(Unit& unit) { unit.orders.erase(unit.orders.begin()); }

// ---------------------------------------------------------------------------------------------------------

bool seesEnemyWithin(const World& world, const Unit& unit, std::int64_t radius) {
    const Player& player = world.roster.players[static_cast<std::size_t>(unit.owner)];
    return std::ranges::any_of(player.visibleEnemies, [&](std::uint32_t id) {
        const Unit* const enemy = world.unit(static_cast<std::int32_t>(id));
        return enemy && enemy->alive() && enemy->health > Fixed() &&
               distanceSq(enemy->x, enemy->z, unit.x, unit.z) <= radius * radius;
    });
}

// Looks round every now and then, not every tick.
bool alertWaitOver(World& world, const Unit& unit, ScriptedOrder& wait, std::uint32_t& nextLook) {
    if (nextLook != noTimer && world.clock.tick < nextLook) return false;
    if (wait.count <= 0 || seesEnemyWithin(world, unit, wait.radius)) return true;
    const std::int32_t pause = 7 + world.gameRand(7);
    wait.count -= pause;
    nextLook = world.clock.tick + static_cast<std::uint32_t>(pause);
    return false;
}

bool isWaitOver(World& world, Unit& unit, ScriptedOrder* record) {
    Order& front = unit.orders.front();
    if (record && record->kind == Kind::Wait)
        return alertWaitOver(world, unit, *record, front.missionA.wakeTick);
    if (record && record->kind == Kind::WaitForUnit) {
        const Unit* const watched = world.unit(record->unitId);
        return !watched || !watched->alive() || watched->hits.lastHitTick != record->hitTick;
    }
    return front.waitAttack || --front.waitTicks <= 0;
}

// One of the nearer ones: every distance counts for up to a half less.
std::int32_t pickOfType(World& world, const Unit& unit, const UnitType* type) {
    std::int32_t picked = 0;
    std::int64_t nearest = 0;
    for (const Unit& other : world.roster.units) {
        if (other.type != type || !other.alive() || other.health <= Fixed() || other.owner == unit.owner ||
            other.carrierId != 0 || !combat::canAttackTarget(world, unit, other))
            continue;
        const std::int64_t away = distanceSq(other.x, other.z, unit.x, unit.z);
        const std::int64_t counted = away - world.gameRand(saturate32(away / 2));
        if (picked != 0 && counted > nearest) continue;
        picked = other.id;
        nearest = counted;
    }
    return picked;
}

void attackType(World& world, Unit& unit, const UnitType* type) {
    RetailMissionState& mission = unit.orders.front().missionA;
    if (unit.type->weapons.empty()) return endFront(unit);
    if (mission.stage == firstStage) {
        mission.stage = begunStage;
        mission.wakeTick = world.clock.tick + 1 + static_cast<std::uint32_t>(world.gameRand(90));
    }
    if (world.clock.tick < mission.wakeTick) return;
    const std::int32_t target = pickOfType(world, unit, type);
    if (target == 0 || !combat::retailIssueAutoAttack(world, unit, target, true)) return endFront(unit);
    // The attack stands in front now. After it comes the next one.
    if (unit.orders.size() > 1) unit.orders[1].missionA.stage = firstStage;
}

void trainAll(World& world, Unit& unit, const ScriptedOrder& job) {
    const std::vector<const UnitType*>& queue = unit.factory.productionQueue;
    std::uint8_t& stage = unit.orders.front().missionA.stage;
    bool goesOn = job.count > 0 && unit.type->builder && unit.type->maxVelocity <= Fixed();
    if (goesOn && stage == firstStage) {
        const std::size_t before = queue.size();
        build::train(world, unit.id, job.unitType, job.count);
        stage = begunStage;
        goesOn = queue.size() != before;
    }
    if (!goesOn || std::ranges::find(queue, job.unitType) == queue.end()) endFront(unit);
}

}  // namespace

void orderWait(World& world, std::int32_t id, float seconds, bool append, std::int32_t radius) {
    Unit* const unit = taker(world, id, append);
    if (!unit) return;
    const std::int32_t ticks = std::max(0, toInt32(ticksPerSecond * static_cast<double>(seconds) + 0.5));
    Order order;
    if (radius > 0) {
        order.waitTicks = 1;
        return give(world, *unit, {.kind = Kind::Wait, .count = ticks, .radius = radius}, std::move(order));
    }
    order.waitTicks = ticks;
    if (ticks > 0) give(world, *unit, std::move(order));
}

void orderWaitAttack(World& world, std::int32_t id, bool append, std::int32_t watchedId) {
    Unit* const unit = taker(world, id, append);
    if (!unit) return;
    ScriptedOrder record{.kind = Kind::WaitForUnit};
    const Unit* const watched = watchedId == 0 ? unit : world.unit(watchedId);
    if (watched && watched->alive()) {
        record.unitId = watched->id;
        record.hitTick = watched->hits.lastHitTick;
    }
    Order order;
    order.waitAttack = true;
    give(world, *unit, record, std::move(order));
}

void orderAttackType(World& world, std::int32_t id, const UnitType* type, bool append) {
    if (!type) return;
    if (Unit* const unit = taker(world, id, append))
        give(world, *unit, {.kind = Kind::AttackType, .unitType = type});
}

void orderSelfDestruct(World& world, std::int32_t id, bool append) {
    if (Unit* const unit = taker(world, id, append)) give(world, *unit, {.kind = Kind::SelfDestruct});
}

void orderMakeSelectable(World& world, std::int32_t id) {
    if (Unit* const unit = taker(world, id, true)) give(world, *unit, {.kind = Kind::Selectable});
}

void orderTrain(World& world, std::int32_t factoryId, const UnitType* type, std::int32_t count, bool append) {
    if (!type) return;
    if (Unit* const unit = taker(world, factoryId, append))
        give(world, *unit, {.kind = Kind::Train, .unitType = type, .count = count});
}

void tickScriptedOrder(World& world, Unit& unit) {
    require(!unit.orders.empty(), "a unit without orders carries out its script's");
    if (!keepsStill(unit.orders.front()) || unit.paralysisTicks > 0) return;
    const Order& front = unit.orders.front();
    ScriptedOrder* const record = scriptedOrderOf(world, front);
    if (isWait(front)) {
        if (isWaitOver(world, unit, record)) endFront(unit);
        return;
    }
    require(record, "an order has lost what its script wants");
    switch (record->kind) {
        case Kind::AttackType:
            return attackType(world, unit, record->unitType);
        case Kind::Train:
            return trainAll(world, unit, *record);
        case Kind::SelfDestruct:
            endFront(unit);
            return combat::vhDamageRecord(world, &unit, unit, combat::fatalDamage,
                                          combat::damage_kind::selfDestruct);
        case Kind::Selectable:
            unit.selectable = true;
            return endFront(unit);

        case Kind::WaitForUnit:
        case Kind::Wait:
            return;
    }
}

}  // namespace vh::sim::missions
