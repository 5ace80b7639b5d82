#pragma once

#include "sim/navigator/arrival/claimant.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

namespace vh::sim::nav {

struct Field;
struct Point;

// Returns in how many lanes the crowd of a point may go through a narrow place.
std::int32_t laneCap(const Point& point);

// One look down a member's route from the cell on which its unit stands.
struct RouteProbe : Claimant {
    const Field& field;
    Cell cell;
    std::int32_t label;     // The group's component, or -1 when the field is complete.
    bool offRoute = false;  // The look needed a value that the field does not have yet.

    // Returns the route value of a cell, or nothing while that is not final.
    std::optional<std::uint32_t> valueAt(Cell place);
    // Returns all that a look from here depends on.
    RouteSituation situation() const;
};

// Within this route value of its goal, some 32 cells, a member makes for its own place and keeps no lane.
constexpr std::uint32_t lanelessRange = 32 * straightCost;

// The cells of the way down from a probe's cell, as far as they have been asked for.
class RoutePath {
  public:
    static constexpr std::size_t longest = 129;

    explicit RoutePath(RouteProbe& probe);

    // Follows the way until it has so many cells. Returns false when it ends before.
    bool extendTo(std::size_t length);

    std::span<const Cell> cells() const { return {way.data(), count}; }
    std::size_t size() const { return count; }
    Cell operator[](std::size_t index) const { return way[index]; }

  private:
    RouteProbe& look;
    std::array<Cell, longest> way;
    std::size_t count = 1;
    bool ended = false;
};

}  // namespace vh::sim::nav
