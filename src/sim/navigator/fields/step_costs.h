#pragma once

#include "sim/core/prefetch.h"
#include "sim/world/navigator/navigator_state.h"

#include <algorithm>
#include <cstdint>
#include <span>

namespace vh::sim {
class World;
}

// What makes a step of a field dearer than its length: units that stand still, and zones to keep out of. A
// step costs its length times the sum of its crowding and its avoid level.
namespace vh::sim::nav {

// The units that stand still as one field sees them. Keep it no longer than the present call of the service.
class CrowdingView {
  public:
    CrowdingView(World& world, const Plane& plane, const Field& field);

    // False when every cell is free.
    bool active() const { return words != nullptr; }

    // Takes the low corner of a footprint on the map.
    Crowding at(Cell cell) const {
        const std::uint32_t word = words ? words[plane.indexOf(cell)] : 0;
        if (word == 0) return Crowding::Free;
        if ((word & mayBeFriends) != 0) return byOwners(cell);
        return soft_count::of(word, soft_count::under) != 0 ? Crowding::Under : Crowding::Beside;
    }

    // Sends for what `at` will read two rows above and below a cell of the map, where a search goes on from
    // it.
    void warmAround(Cell cell) const {
        if (!words) return;
        prefetch(&words[plane.indexOf({cell.x, std::max(cell.z - 2, 0)})]);
        prefetch(&words[plane.indexOf({cell.x, std::min(cell.z + 2, plane.height - 1)})]);
    }

  private:
    Crowding byOwners(Cell corner) const;

    const World& world;
    const Plane& plane;
    std::uint64_t key;
    const std::uint32_t* words = nullptr;
    std::uint32_t mayBeFriends = 0;  // The counts of a word that may stand for units which are no obstacle.
};

// Returns the surcharge of the dearest zone that the footprint on this cell lies in or beside; 0 for none.
std::uint32_t avoidLevel(std::span<const AvoidZone> zones, const Plane& plane, Cell cell);

}  // namespace vh::sim::nav
