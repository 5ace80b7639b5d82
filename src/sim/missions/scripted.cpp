#include "sim/missions/scripted.h"

#include "sim/build/production.h"
#include "sim/combat/hits.h"
#include "sim/combat/own_attacks.h"
#include "sim/combat/targets.h"
#include "sim/core/cells.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/types/unit_type.h"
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
    if (world.clock.tick < nextLook) return false;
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

// ---------------------------------------------------------------------------------------------------------

constexpr int fullStock = 200;

// A shot is paid for in steps of a few ticks of its reload time.
bool payForStep(UnitAccount& account, const Weapon& weapon, ScriptedOrder& job) {
    constexpr std::int32_t stepTicks = 5;
    const std::int32_t whole = weapon.reloadTicks, paid = std::min(job.progress + stepTicks, whole);
    const auto share = [&](float cost) {
        const auto upTo = [&](std::int32_t ticks) {
            return whole == 0 ? 0 : toInt32(static_cast<double>(cost) * ticks / whole);
        };
        return static_cast<float>(upTo(paid) - upTo(job.progress));
    };
    const float energy = share(weapon.energyPerShot), metal = share(weapon.metalPerShot);
    account.energyDemand += energy;
    account.metalDemand += metal;
    if (account.energyShortfall > 0 || account.metalShortfall > 0) return false;
    account.energyUsed += energy;
    account.metalUsed += metal;
    job.progress = paid;
    return true;
}

void buildShots(World& world, Unit& unit, ScriptedOrder& job) {
    RetailMissionState& mission = unit.orders.front().missionA;
    const auto sleep = [&](std::uint32_t ticks) { mission.wakeTick = world.clock.tick + ticks; };
    if (mission.wakeTick != noTimer && world.clock.tick < mission.wakeTick) return;

    const auto slot = static_cast<std::size_t>(job.slot);
    const Weapon& weapon = unit.type->weapons[slot];
    std::uint8_t& stock = unit.weapons.stockpile[slot];
    while (job.count > 0) {
        if (mission.stage == firstStage) {
            if (stock >= fullStock) return sleep(300);
            job.progress = 0;
            mission.stage = begunStage;
        }
        if (!payForStep(unit.account, weapon, job)) return sleep(10);
        if (job.progress < weapon.reloadTicks) return sleep(5);
        ++stock;
        --job.count;
        mission.stage = firstStage;
    }
    endFront(unit);
}

ScriptedOrder* stockJob(World& world, const Order& order, int slot) {
    ScriptedOrder* const record = scriptedOrderOf(world, order);
    return record && record->kind == Kind::Stockpile && record->slot == slot ? record : nullptr;
}

void takeBackShots(World& world, Unit& unit, int slot, std::int64_t shots) {
    while (shots > 0) {
        const auto last = std::find_if(unit.orders.rbegin(), unit.orders.rend(),
                                       [&](const Order& order) { return stockJob(world, order, slot); });
        if (last == unit.orders.rend()) return;
        ScriptedOrder& job = *stockJob(world, *last, slot);
        if (job.count > shots) {
            job.count -= static_cast<std::int32_t>(shots);
            return;
        }
        shots -= job.count;
        const auto order = std::prev(last.base());
        if (order == unit.orders.begin()) cancelPath(world, unit);
        unit.orders.erase(order);
    }
}

}  // namespace

void orderWait(World& world, std::int32_t id, float seconds, bool append, std::int32_t radius) {
    Unit* const unit = taker(world, id, append);
    if (!unit) return;
    const std::int32_t ticks = std::max(0, toInt32(30.0 * static_cast<double>(seconds) + 0.5));
    Order order;
    if (radius > 0) {
        order.waitTicks = 1;
        order.missionA.wakeTick = 0;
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

void orderBuildWeapon(World& world, std::int32_t id, int slot, std::int32_t count) {
    Unit* const unit = taker(world, id, true);
    if (!unit || unit->underConstruction || slot < 0 || slot >= weaponSlots ||
        static_cast<std::size_t>(slot) >= unit->type->weapons.size() ||
        !unit->type->weapons[static_cast<std::size_t>(slot)].has(WeaponFlag::Stockpile))
        return;
    if (count <= 0) return takeBackShots(world, *unit, slot, -std::int64_t{count});
    ScriptedOrder* const last = unit->orders.empty() ? nullptr : stockJob(world, unit->orders.back(), slot);
    if (last) {
        last->count = saturate32(std::int64_t{last->count} + count);
    } else {
        give(world, *unit, {.kind = Kind::Stockpile, .count = count, .slot = slot});
    }
}

std::int32_t queuedStock(const World& world, const Unit& unit, int slot) {
    std::int64_t shots = 0;
    for (const Order& order : unit.orders) {
        const ScriptedOrder* const record = scriptedOrderOf(world, order);
        if (record && record->kind == Kind::Stockpile && record->slot == slot) shots += record->count;
    }
    return saturate32(shots);
}

void tickScriptedOrder(World& world, Unit& unit) {
    if (!keepsStill(unit.orders.front()) || unit.paralysisTicks > 0) return;
    const Order& front = unit.orders.front();
    ScriptedOrder* const record = scriptedOrderOf(world, front);
    if (front.waitTicks > 0 || front.waitAttack) {
        if (isWaitOver(world, unit, record)) endFront(unit);
        return;
    }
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
        case Kind::Stockpile:
            return buildShots(world, unit, *record);
        case Kind::WaitForUnit:
        case Kind::Wait:
            return;
    }
}

}  // namespace vh::sim::missions
