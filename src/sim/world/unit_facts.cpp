#include "sim/world/unit_facts.h"

#include "sim/core/require.h"
#include "sim/types/unit_type.h"
#include "sim/world/order_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <utility>

namespace vh::sim {

bool isOn(const World& world, const Unit& unit) {
    const UnitScript& script = scriptOf(world, unit);
    return script ? script.activated : unit.activated;
}

Unit* culprit(World& world, std::int32_t id, int player) {
    Unit* const unit = world.unit(id);
    if (!unit || !unit->type || unit->owner != player) return nullptr;
    return unit->alive() || unit->death.deathBegun ? unit : nullptr;
}

Fixed terrainFactor(const Unit& unit) {
    if (unit.motion.terrainFlags & TerrainFlag::OnRoad) return unit.type->roadMultiplier;
    if (unit.motion.terrainFlags & TerrainFlag::BelowSea) return unit.type->waterMultiplier;
    return Fixed::fromInt(1);
}

std::int64_t topSpeedHere(const Unit& unit) {
    return std::int64_t{unit.maxSpeed.raw()} * terrainFactor(unit).raw() >> 16;
}

bool isHurtBySea(const World& world, const UnitType& type) {
    return world.rules.waterDamage > 0 && !type.canFly && !type.floater && !type.canHover;
}

const Order* currentOrder(const Unit& unit) { return unit.orders.empty() ? nullptr : &currentOf(unit); }

bool movedAside(const Unit& unit) {
    const Order* const order = currentOrder(unit);
    return order && (order->exitSet || order->seekPoint || order->seekWard);
}

// A computer's group hides the squad, also when that group is no formation.
std::int32_t rirozoFormationGroup(const World& world, const Unit& unit) {
    constexpr std::int32_t lastAiGroup = 99;
    if (unit.owner < 0 || unit.owner >= specialPlayer) return 0;
    if (unit.aiGroup <= 0) return std::max(-unit.squad, 0);
    const auto owner = static_cast<std::size_t>(unit.owner), group = static_cast<std::size_t>(unit.aiGroup);
    if (unit.aiGroup > lastAiGroup || owner >= world.roster.players.size()) return 0;
    return (world.roster.players[owner].aiGroupMask[group / 64] >> group % 64 & 1) != 0 ? unit.aiGroup : 0;
}

void syncUnitLists(World& world) {
    Roster& roster = world.roster;
    if (roster.listedUnits == 0) {
        roster.flyerIds.clear();
        roster.immobileIds.clear();
    }
    for (; roster.listedUnits < roster.units.size(); ++roster.listedUnits) {
        const Unit& unit = roster.units[roster.listedUnits];
        if (unit.type->canFly) roster.flyerIds.push_back(unit.id);
        if (unit.type->maxVelocity <= Fixed()) roster.immobileIds.push_back(unit.id);
    }
}

UnitScript& scriptOf(World& world, const Unit& unit) {
    const auto place = static_cast<std::size_t>(&unit - world.roster.units.data());
    require(place < world.scripts.unitScripts.size(), "a unit of no World is asked for its script");
    return world.scripts.unitScripts[place];
}

const UnitScript& scriptOf(const World& world, const Unit& unit) {
    return scriptOf(const_cast<World&>(world), unit);
}

const Order* groundMissionOrder(const Unit& unit, bool withFightAndPatrol) {
    if (!unit.type || unit.type->canFly || unit.orders.empty()) return nullptr;
    const Order& current = currentOf(unit);
    const bool drives =
        isGroundWay(unit.orders.front(), withFightAndPatrol) && isGroundWay(current, withFightAndPatrol);
    return drives && current.groundMission ? &current : nullptr;
}

Order* groundMissionOrder(Unit& unit, bool withFightAndPatrol) {
    return const_cast<Order*>(groundMissionOrder(std::as_const(unit), withFightAndPatrol));
}

const Order* navigationMissionOrder(const Unit& unit) {
    if (const Order* mission = groundMissionOrder(unit, true)) return mission;
    if (!unit.type || unit.type->canFly || unit.orders.empty()) return nullptr;
    const Order& current = currentOf(unit);
    return current.rectGoal || current.load || current.ringGoal ? &current : nullptr;
}

Order* navigationMissionOrder(Unit& unit) {
    return const_cast<Order*>(navigationMissionOrder(std::as_const(unit)));
}

}  // namespace vh::sim
