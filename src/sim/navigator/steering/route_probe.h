#pragma once

#include "sim/navigator/arrival/claimant.h"

#include <cstdint>

namespace vh::sim::nav {

struct Field;

// One look down a member's route from the cell on which its unit stands.
struct RouteProbe : Claimant {
    const Field& field;
    Cell cell;
    std::int32_t label;     // The group's component, or -1 when the field is complete.
    bool offRoute = false;  // The look needed a value that the field does not have yet.
};

}  // namespace vh::sim::nav
