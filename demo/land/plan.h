#pragma once

#include "demo/land/relief.h"
#include "demo/writers/land.h"
#include "demo/writers/tdf.h"

#include <string>
#include <string_view>
#include <vector>

namespace vh::demo {

struct Meadow {
    Spot middle;
    double radius = 0;
};

// All that makes one map. Places are those of the first seat; the others get theirs by turning the map.
struct Plan {
    std::string file, title, description;
    std::string_view planet = "Green Planet";
    Relief relief;
    int seaLevel = 0;
    std::vector<Spot> starts;
    std::vector<int> seats = {2};  // the numbers of players that it can be played with
    std::vector<Spot> deposits, vents = {};
    std::vector<Spot> relics = {};               // old pumps; the scenario places them, not the map
    std::vector<std::vector<Spot>> tracks = {};  // worn by whoever was here before
    double woods = 0;                            // from 0 = bare to 1 = nothing but woods
    std::vector<Meadow> meadows = {};            // where none grow
    int leastWind = 1000, mostWind = 1000, tides = 0;
    std::string_view aiProfile = "default";
    bool paved = false;   // its tracks are roads
    bool walled = false;  // the crests of its highest ridges are closed to all, whatever they can climb
    std::string_view more = {};        // further lines of the scenario's header, "key=value;" each
    std::string_view weather = {};     // and of each way to play it
    std::string_view filedUnder = {};  // the planet that its scenario names, where that is another
    std::vector<double> variety =
        {};  // for each cell, how much of shade and dry patches its ground may show; empty = all
};

// In the order of seats: whoever plays with few has the others far away.
std::vector<Spot> startsOf(const Plan& plan);

// Heights first, then what grows on them, then the picture of both.
MapFile buildMap(Plan plan);

TdfSection scenarioOf(const Plan& plan);
Bytes writeScenario(const Plan& plan, std::string_view path);

}  // namespace vh::demo
