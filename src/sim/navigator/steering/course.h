#pragma once

#include "sim/world/navigator/navigator_state.h"
#include "sim/world/unit.h"

#include <cstdint>
#include <cstdlib>

// A member steers by a course of its own. Its body follows that more calmly, and may look elsewhere while the
// member dodges.
namespace vh::sim::nav {

constexpr std::int32_t eighthTurn = 0x2000, quarterTurn = 0x4000, halfTurn = 0x8000;

// Returns the shorter turn from one direction to the other, with its sign.
constexpr std::int32_t turnBetween(std::int32_t from, std::int32_t to) {
    return static_cast<std::int16_t>(to - from);
}
inline std::int32_t angleBetween(std::int32_t a, std::int32_t b) { return std::abs(turnBetween(a, b)); }

// Returns the member's course, or the heading when something else has turned the unit since its last step.
inline Bam courseOf(const Unit& unit, const Member& member) {
    return member.courseHeading == unit.heading ? member.courseBase : static_cast<Bam>(unit.heading);
}
inline Bam courseOf(const Navigator& nav, const Unit& unit) {
    const Member* const member = nav.core.members.find(unit.id);
    return member ? courseOf(unit, *member) : static_cast<Bam>(unit.heading);
}

}  // namespace vh::sim::nav
