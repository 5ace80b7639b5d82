#pragma once

#include "demo/land/plan.h"

#include <string_view>
#include <vector>

namespace vh::demo {

struct MissionUnit {
    int from;  // the easiest way to play that has it: 0 easy, 1 medium, 2 hard
    int player;
    std::string_view unit;
    double x, z;  // cells
    std::string_view orders = {};
    std::string_view name = {};  // by which orders speak of it
};

struct Mission {
    Plan plan;
    std::string_view goals;    // lines of the scenario's header, "key=value;" each
    std::string_view allowed;  // what may be built, by unit code
    std::vector<MissionUnit> units;
    std::string_view briefing;
    double pitch;  // of the signal that comes with it
};

std::vector<Mission> missions();

}  // namespace vh::demo
