#pragma once

#include <cstdint>

// Asks a flyer that stands idle in the way of ground units to hover for a while.
namespace vh::sim {

class World;
struct Unit;

namespace flight {

constexpr std::uint32_t liftTicks = 90;  // A lift lasts this long after its last reason.
// Only those whose way the flyer would land in can keep it up for longer than this.
constexpr std::uint32_t longestLiftTicks = 1800;

// True for a finished flyer that has nothing to do, to carry or to land for.
bool isIdleFlyer(const Unit& unit);
// True when the flyer would take off for a unit of this player, or has done so.
bool rirozoLiftable(const World& world, const Unit& unit, int player);

enum class LiftNeed { Ahead, Underneath };  // Where the asking unit is.
void requestRirozoLift(const World& world, Unit& unit, LiftNeed need);

}  // namespace flight
}  // namespace vh::sim
