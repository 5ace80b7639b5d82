#pragma once

#include "sim/build/build_orders.h"
#include "sim/build/construction.h"
#include "sim/economy/stores.h"
#include "sim/planes/nav_classes.h"
#include "tests/support/flat_world.h"

namespace vh::test {

// Builders on ground that everybody knows, with all the money that they need.
struct BuildingSite : FlatWorld {
    BuildingSite() {
        sim::UnitType& tank = type("tank");
        tank.footprintX = tank.footprintZ = 2;
        sim::UnitType& truck = type("truck");
        truck.footprintX = truck.footprintZ = 2;
        truck.builder = true;
        truck.buildDistance = 60;
        truck.workerTime = 100;
        truck.buildOptions = {"house"};
        sim::UnitType& house = type("house");
        house.footprintX = house.footprintZ = 3;
        house.maxVelocity = sim::Fixed();
        house.mobile = house.canMove = false;
        house.buildTime = 300;
        house.buildCostEnergy = 2000;
        house.maxDamage = 1000;
        buildNavClasses(world.terrain, types);
        for (int player = 0; player < world.playerCount(); ++player)
            sim::setStartResources(world, player, 100'000, 100'000);
        run(60);  // before that nobody looks for a way
        world.sight.exploredPlane.assign(world.sight.exploredPlane.size(), 0xFFFF);
    }

    void build(std::int32_t truck, float x, float z, bool append = true) {
        sim::build::queueBuild(world, truck, &type("house"), x, z, append);
    }

    // The frame or house that stands at the point, 0 for none.
    std::int32_t houseAt(float x, float z) const {
        for (const sim::Unit& unit : world.roster.units)
            if (unit.alive() && unit.type->name == "house" && unit.x.toFloat() == x && unit.z.toFloat() == z)
                return unit.id;
        return 0;
    }

    // How many ticks pass until then, at most so many.
    template <class Condition>
    int ticksUntil(Condition&& condition, int most = 2000) {
        int ticks = 0;
        for (; ticks < most && !condition(); ++ticks) run(1);
        return ticks;
    }
};

}  // namespace vh::test
