#pragma once

#include "sim/core/prefetch.h"
#include "sim/world/unit_facts.h"

#include <cstddef>
#include <span>

namespace vh::sim {

// Calls visit(unit, order) for the units that have orders, with their current one. In a big battle those lie
// in no cache, so it loads what comes next meanwhile.
template <class Visit>
void eachCurrentOrder(std::span<const Unit> units, Visit&& visit) {
    constexpr std::size_t roundsOfLoad = 8;
    for (std::size_t i = 0; i < units.size(); ++i) {
        if (i + 2 * roundsOfLoad < units.size()) prefetch<2 * cacheLine>(&units[i + 2 * roundsOfLoad]);
        if (i + roundsOfLoad < units.size() && !units[i + roundsOfLoad].orders.empty())
            prefetch<offsetof(Order, missionA)>(units[i + roundsOfLoad].orders.data());
        if (!units[i].orders.empty()) visit(units[i], currentOf(units[i]));
    }
}

}  // namespace vh::sim
