#pragma once

#include "sim/core/id_set.h"
#include "sim/world/navigator/cell_set.h"
#include "sim/world/navigator/opening.h"

#include <array>
#include <compare>
#include <cstdint>
#include <deque>
#include <map>
#include <vector>

namespace vh::sim::nav {

// Where an opening lies on its axis.
struct OpeningPlace {
    std::int32_t line = 0, lo = 0, hi = 0;
    constexpr auto operator<=>(const OpeningPlace&) const = default;
};

// All openings that searches have met. None is ever removed, and a reference to one stays good.
struct Openings {
    std::deque<Opening> list;                                     // By id.
    std::array<std::map<OpeningPlace, std::int32_t>, 2> byPlace;  // By axis.
    std::int32_t narrowOpenings = 0;

    IdSet admitted;                             // The members that hold an admission.
    std::vector<std::int32_t> touchedOpenings;  // Those at which admission has work to do, ascending.
    // Holds every cell from which a body can reach into the strip of a touched opening, and some that are out
    // of date. It spares most steps the walk through that list.
    CellSet nearTouched;

    bool contains(std::int32_t id) const { return at(id) < list.size(); }
    Opening& operator[](std::int32_t id) { return list[at(id)]; }
    const Opening& operator[](std::int32_t id) const { return list[at(id)]; }
};

}  // namespace vh::sim::nav
