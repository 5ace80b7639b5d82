#pragma once

#include "sim/world/navigator/arrival.h"
#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/core_area.h"
#include "sim/world/navigator/counters.h"
#include "sim/world/navigator/ground.h"
#include "sim/world/navigator/openings.h"
#include "sim/world/navigator/routes.h"
#include "sim/world/navigator/soft.h"
#include "sim/world/navigator/steering.h"

#include <cstdint>

namespace vh::sim::nav {

// All that the group navigator knows, grouped by who writes it. It is a plain value and no record in it holds
// an address, so a copy goes on exactly as its source does. A cache may be left out of a copy only when
// neither an answer nor any charged work depends on its being warm.
struct Navigator {
    Tuning tuning;
    Core core;
    Ground ground;
    Soft soft;
    Openings openings;
    Routes routes;
    Arrival arrival;
    Steering steering;
    Work work;
    Stats stats;
};

// Returns the navigator's share of the World's digest.
std::uint64_t digest(const Navigator& nav);
// Returns how many bytes of its arrays another copy uses too.
std::uint64_t sharedBytes(const Navigator& nav);

}  // namespace vh::sim::nav
