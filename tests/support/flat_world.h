#pragma once

#include "sim/types/unit_type.h"
#include "sim/world/world.h"
#include "tests/support/script_source.h"

#include <map>
#include <string>

namespace vh::test {

// A match on dry, level ground: every player is a team of its own. A test says only what it is about:
//
//     FlatWorld flat;
//     Unit& tank = flat.add(flat.type("tank"), 100, 100);
struct FlatWorld {
    explicit FlatWorld(int players = 2, int cells = 64);

    // A type of that name with a few sound values, made at the first call. Change it before it has units.
    sim::UnitType& type(const std::string& name);
    sim::UnitType& scripted(const std::string& name, const ScriptSource& script);

    sim::Unit& add(const sim::UnitType& type, float x, float z, int owner = 0, bool complete = true);
    void run(int ticks);

    std::map<std::string, sim::UnitType> types;  // outlives the World
    sim::World world;
};

}  // namespace vh::test
