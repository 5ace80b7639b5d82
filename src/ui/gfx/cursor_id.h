#pragma once

#include <cstddef>
#include <cstdint>

namespace vh {

// The pictures that the pointer can have.
enum class CursorId : std::uint32_t {
    Normal,
    Select,
    Move,
    Attack,
    AirStrike,
    TooFar,
    Patrol,
    Defend,
    Repair,
    Load,
    Unload,
    Reclaim,
    Revive,
    FindSite,
    Green,
    Red,
    Hourglass,
    PathIcon,
    Capture,
    Teleport,
    Pickup
};
constexpr std::size_t cursorCount = 21;

}  // namespace vh
