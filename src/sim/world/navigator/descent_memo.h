#pragma once

#include "sim/world/navigator/basics.h"

#include <array>
#include <cstdint>

namespace vh::sim::nav {

// The next steps down a member's field. Its steering looks dozens of cells ahead in every tick, and all but
// the last of them are those of the tick before.
struct DescentMemo {
    static constexpr std::int32_t maxSteps = 49;

    // All that the path depends on, but for the ground. The default equals no real one, as no field has the
    // serial 0.
    struct Key {
        FieldId field = noField;
        std::uint64_t fieldVersion = 0;
        CellIndex goalCell = noCell;
        bool operator==(const Key&) const = default;
    };

    Key key;
    std::uint64_t planeVersion = 0;  // The last for which the path is known to hold.
    CellIndex from = noCell;
    std::uint8_t length = 0;
    bool ended = false;  // The last cell has no lower neighbour.
    // The steering's own notes about the cells ahead. They are cleared whenever `from` changes.
    std::uint8_t aimBoxTested = 0, aimBoxClear = 0;  // Bit n is about step n.
    std::array<std::uint8_t, maxSteps> codes{};      // Indices into neighbourSteps.
};

}  // namespace vh::sim::nav
