#pragma once

#include "sim/navigator/steering/lanes/route_probe.h"
#include "sim/world/navigator/navigator_state.h"

#include <cstdint>

// How far from the inner wall, in cells, each member of a crowd takes a bend. Those who stand further out get
// the outer ribbons, so that nobody has to cross another's way.
namespace vh::sim::nav {

constexpr std::int16_t unassignedRibbon = 0, noRibbon = -1;
constexpr std::size_t largestRibbonPoint = 256;  // Members. A larger crowd fills any bend by itself.
constexpr std::int32_t sameBendWithin = 12;      // Cells.

// True for a member whose crowd has its ribbons shared out together.
bool isCrowded(const Navigator& nav, const Member& member);
// True when the cell does not belong to the bend that the member passed last.
bool isNewBend(const Member& member, Cell corner, std::int32_t mapWidth);

// Gives a ribbon to the member and to every mate that will take the bend which the member has recorded.
void shareRibbons(const RouteProbe& probe);
// Returns the ribbon of a member that is not crowded, from where it stands among its mates. `side` is 1 when
// the bend turns from +x towards +z, else -1.
std::int16_t ownRibbon(const RouteProbe& probe, Cell corner, std::int32_t side);

}  // namespace vh::sim::nav
