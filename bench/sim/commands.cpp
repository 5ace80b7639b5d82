// One click that sends 5,000 tanks elsewhere: from the bytes of its tick to a new order for each of them.

#include "sim/commands/commands.h"

#include "sim/planes/nav_classes.h"
#include "sim/types/type_registry.h"
#include "tests/support/flat_world.h"

#include <benchmark/benchmark.h>
#include <random>

namespace vh::sim {
namespace {

constexpr int members = 5000;

// One army in a world of the given number of cells a side, either strewn over the whole map or
// packed into a block.
struct Army : test::FlatWorld {
    Army(bool scattered, int cells) : FlatWorld(2, cells) {
        // The limit has to admit the whole army.
        world.rules.unitLimit = members;
        world.runtime.wantedWorkers = 0;
        UnitType& tank = type("tank");
        tank.footprintX = tank.footprintZ = 2;
        buildNavClasses(world.terrain, types);
        std::minstd_rand random(3);
        // In map units, 16 a cell: 128 cells are 2048 units.
        const auto side = static_cast<unsigned>(cells * 16);
        for (int i = 0; i < members; ++i) {
            if (scattered)
                add(tank, static_cast<float>(random() % side), static_cast<float>(random() % side));
            else add(tank, static_cast<float>(500 + i % 70 * 36), static_cast<float>(500 + i / 70 * 36));
        }
    }

    // Packs one order for all units into a bundle for tick 0, and returns the bytes as the
    // benchmark reads them.
    Bytes click(float x, float z) const {
        auto order = std::make_shared<net::SelectionOrder>();
        order->number = 1;
        order->templateCommand.x = x;
        order->templateCommand.z = z;
        order->shape = net::OrderShape::Spread;
        for (const Unit& unit : world.roster.units) order->members.push_back(unit.id);
        net::Command command;
        command.type = net::Cmd::Selection;
        command.order = order;
        net::Writer writer;
        net::putBundle(writer, 0, {command}, {});
        return writer.payload;
    }
};

void clickOfAnArmy(benchmark::State& state) {
    Army army(state.range(0) != 0, static_cast<int>(state.range(1)));
    const TypeRegistry types;
    const Bytes clicks[] = {army.click(9000, 8000), army.click(4000, 12000)};
    std::size_t turn = 0;
    for (auto _ : state) {
        // The two clicks alternate, beginning with the second, so that an iteration does not
        // repeat the destination of the one before it.
        net::Reader reader{ByteView(clicks[++turn % 2])};
        net::Bundle bundle;
        std::uint32_t tick = 0;
        // A bundle that cannot be read would leave nothing to measure, so the run stops.
        if (!getBundle(reader, tick, bundle, true)) std::abort();
        for (const net::Command& command : bundle.commands) applyCommand(army.world, types, command);
    }
    // However many clicks there were, the last unit must hold one order: a click replaces the
    // orders before it and does not queue behind them.
    if (army.world.roster.units.back().orders.size() != 1) std::abort();
}
BENCHMARK(clickOfAnArmy)
    ->Unit(benchmark::kMillisecond)
    ->ArgNames({"scattered", "cells"})
    ->Args({0, 1024})
    ->Args({1, 1024})
    ->Args({1, 128});  // where they do not all find room

}  // namespace
}  // namespace vh::sim

BENCHMARK_MAIN();
