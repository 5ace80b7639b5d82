/*
 * Packs the commands of a tick into a bundle as the net carries it, and plays such a bundle:
 * decode, apply each command in order, then advance the world.
 */
#include "bench/vhbench/played_ticks.h"

#include "net/wire/bundle.h"
#include "sim/commands/commands.h"
#include "sim/world/world.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <stdexcept>
#include <string>

namespace vh::bench {

Bytes bundleOf(const sim::World& world, const std::vector<net::Command>& commands) {
    net::Writer writer;
    net::putBundle(writer, world.clock.tick, commands, {});
    return std::move(writer.payload);
}

void TickClock::Figures::add(double milliseconds) {
    sum += milliseconds;
    worst = std::max(worst, milliseconds);
}

void TickClock::play(sim::World& world, const sim::TypeRegistry& types, const Bytes& encoded) {
    using Clock = std::chrono::steady_clock;
    const Clock::time_point begin = Clock::now();
    const std::clock_t used = std::clock();
    net::Reader reader(encoded);
    std::uint32_t tick = 0;
    net::Bundle bundle;
    // bundleOf stamps the bundle with the world's tick, so it must be made after the last tick and
    // played before the next: one stamped 7 is refused when the world stands at 8.
    if (!net::getBundle(reader, tick, bundle, true) || tick != world.clock.tick)
        throw std::logic_error("the commands of tick " + std::to_string(world.clock.tick) + " are damaged");
    for (const net::Command& command : bundle.commands) sim::applyCommand(world, types, command);
    world.tick();
    // Processor time counts all threads of the process, so with workers it may exceed the wall
    // time.
    processor.add(static_cast<double>(std::clock() - used) * 1000 / CLOCKS_PER_SEC);
    wall.add(std::chrono::duration<double, std::milli>(Clock::now() - begin).count());
    ++ticks;
}

}  // namespace vh::bench
