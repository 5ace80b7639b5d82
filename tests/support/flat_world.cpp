#include "tests/support/flat_world.h"

#include "sim/planes/terrain.h"
#include "sim/units/units.h"

#include <stdexcept>

namespace vh::test {

FlatWorld::FlatWorld(int players, int cells) {
    world.roster.players.resize(static_cast<std::size_t>(players));
    for (int i = 0; i < players; ++i) {
        sim::Player& player = world.roster.players[static_cast<std::size_t>(i)];
        player.present = true;
        player.team = i;
    }
    const std::vector<std::uint8_t> level(static_cast<std::size_t>(cells * cells), 50);
    sim::setTerrain(world.terrain, level, cells, cells, 0);
}

sim::UnitType& FlatWorld::type(const std::string& name) {
    const auto [place, fresh] = types.try_emplace(name);
    sim::UnitType& type = place->second;
    if (!fresh) return type;
    type.name = type.displayName = name;
    type.index = static_cast<std::uint16_t>(types.size() - 1);
    type.maxDamage = 500;
    type.maxVelocity = sim::Fixed::fromInt(2);
    type.turnRate = 500;
    type.canMove = type.mobile = true;
    return type;
}

sim::UnitType& FlatWorld::scripted(const std::string& name, const ScriptSource& script) {
    sim::UnitType& unit = type(name);
    unit.script = std::make_shared<const cob::File>(script.load(name));
    return unit;
}

sim::Unit& FlatWorld::add(const sim::UnitType& type, float x, float z, int owner, bool complete) {
    const std::int32_t id = sim::units::spawn(world, &type, x, z, 0.0f, owner, complete);
    if (id < 0) throw std::logic_error("the test put a unit where none can be");
    return *world.unit(id);
}

void FlatWorld::run(int ticks) {
    for (int i = 0; i < ticks; ++i) world.tick();
}

}  // namespace vh::test
