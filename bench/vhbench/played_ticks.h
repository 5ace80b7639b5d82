#pragma once

#include "base/bytes.h"
#include "net/wire/command.h"

#include <vector>

namespace vh::sim {
class TypeRegistry;
class World;
}  // namespace vh::sim

namespace vh::bench {

struct Scene {
    int units = 5000;
    int ticks = 1800;
    int workers = 0;      // threads beside the first
    bool rirozo = false;  // with the group navigator
};

// What the server would send for the next tick.
Bytes bundleOf(const sim::World& world, const std::vector<net::Command>& commands);

// Plays ticks as a match over the net does, from encoded bundles, and keeps the time that they take.
class TickClock {
  public:
    struct Figures {
        double sum = 0, worst = 0;  // milliseconds
        void add(double milliseconds);
    };

    void play(sim::World& world, const sim::TypeRegistry& types, const Bytes& encoded);
    void beginAnew() { *this = {}; }

    Figures wall, processor;
    int ticks = 0;
};

}  // namespace vh::bench
