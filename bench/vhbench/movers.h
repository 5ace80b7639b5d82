#pragma once

#include "sim/world/world.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <vector>

namespace vh::bench {

// Counts the living units that have got somewhere between two looks. Their speeds do not tell: whoever pushes
// against a tree keeps some.
class Movers {
  public:
    // Whoever stands more than `cells` away after `ticks` has moved.
    Movers(std::uint32_t ticks, std::int32_t cells) : interval(ticks), slack(cells) {}

    // Wants to be called after every tick.
    void watch(const sim::World& world) {
        if ((world.clock.tick - 1) % interval != 0) return;
        const bool isFirst = places.empty();
        places.resize(world.roster.unitIndex.size());
        for (const sim::Unit& unit : world.roster.units) {
            const sim::Cell now = sim::cellAt(unit.x, unit.z);
            sim::Cell& before = places[static_cast<std::size_t>(unit.id)];
            moved += !isFirst && unit.alive() &&
                     std::max(std::abs(now.x - before.x), std::abs(now.z - before.z)) > slack;
            before = now;
        }
        looks += !isFirst;
    }
    void beginAnew() { moved = looks = 0; }
    int average() const { return moved / std::max(looks, 1); }

  private:
    std::uint32_t interval;
    std::int32_t slack;
    std::vector<sim::Cell> places;  // by unit id
    int moved = 0, looks = 0;
};

}  // namespace vh::bench
