/*
 * Lets a test play a short match through commands, as a player would. The constructor sets up two
 * hostile sides, add puts a finished unit on the map, tell and send order it by way of give, and
 * runUntil advances the World while it keeps the economies full. An id must name a unit that still
 * exists, except for isGone and isHurt, which look first.
 */
#pragma once

#include "sim/commands/commands.h"
#include "sim/planes/features.h"
#include "sim/planes/placement.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "tests/support/demo_match.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <string>
#include <string_view>

namespace vh::test {

// A short game on the demo's units, played by commands alone. Two enemies are rich, and their commanders keep
// out of it.
class Play : public testing::Test {
  public:
    Play() : Play("plainfield") {
        for (sim::Feature& rock : world.terrain.features) sim::features::swapFeature(world, rock, -1);
    }
    explicit Play(const std::string& map, sim::PathfindingMode mode = sim::PathfindingMode::Retail)
        : match(map, 2, mode) {
        world.roster.players[1].team = 1;
        for (const std::int32_t commander : {1, 2}) tell(commander, net::Cmd::Stance, sim::stance::holdsFire);
    }

    std::int32_t add(const std::string& name, float x, float z, int owner = 0) {
        const sim::UnitType& type = *match.types.find(name);
        const std::int32_t id = sim::units::spawn(world, &type, x, z, 0.0f, owner, true);
        sim::units::activateBuilt(world, id, true);
        return id;
    }
    sim::Unit& unit(std::int32_t id) { return *world.unit(id); }
    // Changes the type itself, so it holds for its units of either owner, present and future.
    sim::UnitType& change(const std::string& name) {
        return const_cast<sim::UnitType&>(*match.types.find(name));
    }
    bool isGone(std::int32_t id) { return !world.unit(id) || !unit(id).alive(); }
    // Rounds down, so 99.5 of 100 already counts as hurt.
    bool isHurt(std::int32_t id) {
        return isGone(id) || unit(id).health.floorInt() < unit(id).type->maxDamage;
    }

    // Fills in the unit, its owner and the type name, over whatever the command held.
    void give(std::int32_t id, net::Command command, std::string_view name = {}) {
        command.unit = id;
        command.player = static_cast<std::uint8_t>(unit(id).owner);
        command.setTypeName(name);
        sim::applyCommand(world, match.types, command);
    }
    void tell(std::int32_t id, net::Cmd type, std::int32_t param = 0, std::string_view name = {}) {
        give(id, {.type = type, .param = param, .order = {}}, name);
    }
    void send(std::int32_t id, net::Cmd type, float x, float z, std::string_view name = {}) {
        give(id, {.type = type, .x = x, .z = z, .order = {}}, name);
    }
    // With Shift held.
    void tellNext(std::int32_t id, net::Cmd type, std::int32_t param = 0) {
        give(id, {.type = type, .param = param, .flags = net::queueAppend, .order = {}});
    }
    void sendNext(std::int32_t id, net::Cmd type, float x, float z) {
        give(id, {.type = type, .x = x, .z = z, .flags = net::queueAppend, .order = {}});
    }

    template <class Done>
    bool runUntil(int ticks, Done done) {
        // Asks before each tick and once more after the last. So a condition that holds at the
        // start costs no tick, and one that the last tick fulfils still counts.
        for (; ticks > 0 && !done(); --ticks) {
            for (sim::Player& player : world.roster.players)
                player.economy.storageOverride = player.economy.energy = player.economy.metal = 50000;
            world.tick();
        }
        return done();
    }
    void run(int ticks) {
        runUntil(ticks, [] { return false; });
    }
    int countOf(const std::string& name) {
        return static_cast<int>(std::ranges::count_if(world.roster.units, [&](const sim::Unit& u) {
            return u.alive() && !u.underConstruction && u.type->name == name;
        }));
    }
    // Leaves a wreck, however hard its explosion would have been.
    void wreck(std::int32_t id) {
        // Sets the cause along with the health, and then gives the death 150 ticks to run its
        // course.
        unit(id).health = sim::Fixed();
        unit(id).death.deathCause = sim::death_cause::killed;
        run(150);
    }

    // Has to stand before world, which is bound to a part of it: members are initialised in the
    // order of their declaration.
    DemoMatch match;
    sim::World& world = match.world;
};

}  // namespace vh::test
