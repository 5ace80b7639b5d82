#pragma once

#include "sim/core/fixed.h"

#include <cstddef>
#include <cstdint>

// What a member remembers of its own last steps.
namespace vh::sim::nav {

// The reason for a member's last steering decision. No rule reads it: counted over a crowd, it tells a
// developer why the crowd stands.
enum class Why : std::uint8_t {
    None,
    Steer,          // It follows the field.
    Direct,         // It drives straight at its goal.
    Pass,           // It keeps right for oncoming traffic, or has swapped places with it.
    FlowFirst,      // It was blocked and sets out for a free neighbouring cell.
    FlowBrisk,      // It goes on to that cell at full speed.
    FlowCap,        // It goes on to that cell as fast as the turn allows.
    Sidestep,       // It steps out of the way of a unit that it met head on.
    Room,           // It drives round a mate that has waited long.
    Corner,         // It slides along the corner of a wall.
    RouteBrisk,     // It follows a list of cells at full speed.
    RouteCap,       // It follows the last cells of such a list.
    Press,          // It edges into the reach of its weapons.
    Yield,          // It is being moved out of another's way.
    HoldMovers,     // It is held by bodies that will move on.
    HoldSettled,    // It is held by bodies that have come to rest.
    HoldJam,        // It is held by a jam.
    HoldCorner,     // It is held at the corner of a wall.
    HoldRefused,    // The World refused its step.
    HoldDetour,     // It has found a way round and starts on it in the next tick.
    HoldAsk,        // It has asked others to make way.
    HoldAdmission,  // It waits for its turn at a narrow passage.
    HoldNoAim,      // The field shows no way on from its cell.
    HoldRing,       // It can fire from here, and could not from its place in the ring.
    HoldSpot,       // There is no way to its place in the ring.
    HoldRest,       // Nothing round it has changed, so it skipped this step.
    HoldYielding,   // It stands aside for another unit.
    HoldLivelock,   // It is blocked and has been turning in circles.
    HoldStill,      // It is blocked near a target that stands still.
    Wait,           // It waits for its group's field.
    Trapped,        // No way leads to its goal.
    Nudge,          // It is blocked and slides on within its own cell.
};
constexpr std::size_t whyCount = 32;

// What a member steered by in this tick.
enum class AimSource : std::uint8_t {
    None,
    Field,     // A cell a few steps down the field.
    Lane,      // Its lane through a gate or a passage.
    Pivot,     // A cell beside the inner wall of a bend.
    Passing,   // A cell beside oncoming traffic.
    Waypoint,  // The point of a manoeuvre: a press, a list of steps or a via cell.
    Goal,      // Its goal itself.
};

// The manoeuvre that sent a member to its via cell.
enum class ViaKind : std::uint8_t { Flow, Sidestep, Room };

// The scale on which a member's distance to its goal was last measured. Values of two scales, or of two
// fields, cannot be compared.
enum class ValueSource : std::uint8_t { None, Route, Line };

// The value of a member's `pressX` while it does not press.
constexpr Fixed noPress = Fixed::fromRaw(INT32_MIN);

}  // namespace vh::sim::nav
