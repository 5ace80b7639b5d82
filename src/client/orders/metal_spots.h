#pragma once

#include "sim/core/cells.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

// The places on a map where an extractor covers the most metal.
namespace vh::client::metalspots {

// The metal of each cell, row by row. `surface` is what ordinary ground holds.
struct Cells {
    std::span<const std::uint8_t> data;
    int width = 0, height = 0;
    int surface = 0;
};

struct Spot {
    sim::Cell first;         // The north-western cell of the footprint.
    std::int32_t metal = 0;  // The sum of metal + 1 over the footprint; 0 for a place on a vent.
    float x = 0, z = 0;      // The centre of the footprint in map units.
};

Spot spotAt(sim::Cell first, int footprintX, int footprintZ, std::int32_t metal);

// False on maps without deposits, and on those whose ground is so rich that any place will do.
bool hasDeposits(const Cells& cells);

// The best places of every deposit, sorted by row and then by column. `fits` says whether the ground suits a
// footprint with that first cell; an empty function accepts all.
std::vector<Spot> find(const Cells& cells, int footprintX, int footprintZ,
                       const std::function<bool(sim::Cell)>& fits);

}  // namespace vh::client::metalspots
