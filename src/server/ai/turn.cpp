#include "server/ai/turn.h"

#include "sim/world/world.h"

namespace vh::ai {

const Unit* Turn::living(UnitId id) const {
    const Unit* const unit = world.unit(id);
    return unit && unit->alive() && unit->type ? unit : nullptr;
}

bool Turn::isEnemy(const Unit& unit) const {
    return world.isPlayer(unit.owner) && unit.owner != brain.player &&
           !world.allied(unit.owner, brain.player);
}

void Turn::listUnits() {
    if (std::exchange(listed, true)) return;
    for (const Unit& unit : world.roster.units) {
        if (!unit.alive() || !unit.type) continue;
        if (unit.owner == brain.player) ownUnits.push_back(&unit);
        else if (isEnemy(unit)) enemyUnits.push_back(&unit);
    }
}

std::span<const Unit* const> Turn::own() {
    listUnits();
    return ownUnits;
}

std::span<const Unit* const> Turn::enemies() {
    listUnits();
    return enemyUnits;
}

const sim::Player& Turn::player() const {
    return world.roster.players[static_cast<std::size_t>(brain.player)];
}

float Turn::wind() const { return static_cast<float>(world.weather.wind.speed); }

Point Turn::mapSize() const {
    return {static_cast<float>(cellSize * world.terrain.mapWidth),
            static_cast<float>(cellSize * world.terrain.mapHeight)};
}

void Turn::move(UnitId unit, Point to, Queue queue) { send(net::Cmd::Move, unit, to, 0, queue); }
void Turn::patrol(UnitId unit, Point to, Queue queue) { send(net::Cmd::Patrol, unit, to, 0, queue); }
void Turn::attack(UnitId unit, UnitId target, Queue queue) {
    send(net::Cmd::Attack, unit, {}, target, queue);
}
void Turn::build(UnitId unit, const UnitType& type, Point site, Queue queue) {
    send(net::Cmd::Build, unit, site, 0, queue, type.name);
}
void Turn::reclaim(UnitId unit, std::int32_t target, Queue queue) {
    send(net::Cmd::Reclaim, unit, {}, target, queue);
}
void Turn::train(UnitId unit, std::string_view name) {
    send(net::Cmd::Train, unit, {}, 1, Queue::Replace, name);
}
void Turn::stop(UnitId unit) { send(net::Cmd::Stop, unit, {}, 0, Queue::Replace); }
void Turn::selfDestruct(UnitId unit) { send(net::Cmd::SelfDestruct, unit, {}, 0, Queue::Replace); }
void Turn::activate(UnitId unit, bool on) { send(net::Cmd::Activate, unit, {}, on ? 1 : 0, Queue::Replace); }
void Turn::setFireOrder(UnitId unit, std::uint8_t order) {
    constexpr auto fire = Queue::Append;  // The field says which of the two standing orders is meant.
    send(net::Cmd::StandingOrder, unit, {}, order, fire);
}

bool Turn::hasCommanded(UnitId unit) const { return std::ranges::find(commanded, unit) != commanded.end(); }

void Turn::send(net::Cmd type, UnitId unit, Point at, std::int32_t param, Queue queue,
                std::string_view name) {
    net::Command command;
    command.type = type;
    command.player = static_cast<std::uint8_t>(brain.player);
    command.unit = unit;
    command.param = param;
    command.x = at.x;
    command.z = at.z;
    command.flags = static_cast<std::uint8_t>(queue);
    command.setTypeName(name);
    commanded.push_back(unit);
    emit(command);
}

}  // namespace vh::ai
