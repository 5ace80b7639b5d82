#include "sim/orders/stances.h"

#include "sim/orders/queue.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

namespace vh::sim {

bool holdsPosition(const Unit& unit) {
    return unit.standing.moveOrder == move_order::holds && unit.standing.stance != stance::holdsFire;
}

namespace orders {
namespace {

void takeStance(UnitStanding& standing, std::int32_t stance) {
    struct Row {
        std::uint8_t moveOrder, fireOrder;
    };
    static constexpr Row rows[] = {{move_order::manoeuvres, fire_order::atWill},
                                   {move_order::holds, fire_order::atWill},
                                   {move_order::holds, fire_order::holds}};
    const Row& row = rows[stance];
    standing.stance = stance;
    standing.moveOrder = row.moveOrder;
    standing.fireOrder = row.fireOrder;
}

const Player* ownerOf(const World& world, const Unit& unit) {
    return world.isPlayer(unit.owner) ? &world.roster.players[static_cast<std::size_t>(unit.owner)] : nullptr;
}

// Computer players set each unit by itself, so their factories hand nothing on.
bool handsOn(const World& world, const Unit& unit) {
    const bool factory =
        unit.type && ((unit.type->builder && unit.type->maxVelocity <= Fixed()) || unit.factory.repeatType);
    const Player* owner = ownerOf(world, unit);
    return factory && !(owner && owner->computer);
}

// An attack that the unit began by itself does not outlive the permission.
void dropOwnAttack(World& world, Unit& unit) {
    if (unit.orders.empty() || !unit.orders.front().autoAttack) return;
    dropLeg(world, unit);
    unit.lastSearchTick = -1;
}

}  // namespace

void startObjectOrders(const World& world, Unit& unit) {
    const UnitType& type = *unit.type;
    UnitStanding& standing = unit.standing;
    standing.moveOrder = static_cast<std::uint8_t>(type.standingMoveOrder);
    standing.fireOrder = static_cast<std::uint8_t>(type.standingFireOrder);
    standing.stance = standing.fireOrder == fire_order::holds   ? stance::holdsFire
                      : standing.moveOrder == move_order::holds ? stance::holdsPost
                                                                : stance::aggressive;
    const Player* owner = ownerOf(world, unit);
    if (type.hasStandingOrders && owner && owner->defensive) takeStance(standing, stance::holdsPost);
}

void setStance(World& world, std::int32_t id, std::int32_t stance) {
    Unit* const unit = world.unit(id);
    if (!unit || !unit->alive() || stance < stance::aggressive || stance > stance::forget) return;
    if (handsOn(world, *unit))
        unit->standing.outputStance = static_cast<std::int8_t>(stance == stance::forget ? -1 : stance);
    if (stance == stance::forget || (unit->type && !unit->type->hasStandingOrders)) return;
    dropOwnAttack(world, *unit);
    takeStance(unit->standing, stance);
}

void takeStandingOrder(UnitStanding& standing, bool fire, std::int32_t value) {
    (fire ? standing.fireOrder : standing.moveOrder) = static_cast<std::uint8_t>(value);
    // From now on the move order is the player's own, and no longer a part of HOLD FIRE.
    if (standing.stance == stance::holdsFire && !(fire && value == fire_order::holds))
        standing.stance = standing.moveOrder == move_order::holds ? stance::holdsPost : stance::aggressive;
}

void setStandingOrder(World& world, std::int32_t id, bool fire, std::int32_t value) {
    Unit* const unit = world.unit(id);
    if (!unit || !unit->alive() || !unit->type || value < 0 || value > 2) return;
    if ((unit->type->orderMask & (fire ? order_mask::fire : order_mask::move)) == 0) return;
    UnitStanding& standing = unit->standing;
    if (handsOn(world, *unit))
        (fire ? standing.outputFireOrder : standing.outputMoveOrder) = static_cast<std::int8_t>(value);
    takeStandingOrder(standing, fire, value);
    if (fire && value != fire_order::atWill) dropOwnAttack(world, *unit);
}

}  // namespace orders
}  // namespace vh::sim
