#pragma once

#include "demo/land/ground.h"
#include "demo/land/relief.h"
#include "demo/writers/land.h"

#include <string>
#include <vector>

namespace vh::demo {

// All that makes one map. Places are those of the first seat; the others get theirs by turning the map.
struct Plan {
    std::string file, title, description;
    Relief relief;
    int seaLevel = 0;
    Spot start;
    std::vector<Spot> deposits, vents = {};
    std::vector<std::vector<Spot>> tracks = {};  // worn by whoever was here before
    double woods = 0;                            // from 0 = bare to 1 = nothing but woods
    int leastWind = 1000, mostWind = 1000, tides = 0;
};

// Where each seat begins, in seat order.
std::vector<Spot> startsOf(const Plan& plan);

// Heights first, then what grows on them, then the picture of both.
MapFile buildMap(Plan& plan);

Bytes writeScenario(const Plan& plan, std::string_view path);

}  // namespace vh::demo
