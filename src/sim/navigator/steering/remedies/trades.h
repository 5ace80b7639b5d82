#pragma once

#include "sim/navigator/steering/mover.h"

// The last resort in a jam of friends. Swapping takes two of one size that both want it, and making way takes
// room. In a trade a member gets a place a body's length further on, and whoever stood there gets the nearest
// free ground, which is mostly what the member has left. Sizes and orders do not matter.
//
// A trade must shorten the ways of those in it by more than it lengthens them, so none undoes another.
namespace vh::sim::nav {

// Makes the best trade for a member whose step into `wanted` has failed, if it has stood for long enough.
// Returns false, and changes nothing, when it has not or there is none.
bool tradesPlaces(Mover& mover, Standstill& standstill, Cell wanted);

}  // namespace vh::sim::nav
