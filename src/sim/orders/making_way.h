#pragma once

#include "sim/core/cells.h"
#include "sim/search/path_grid.h"

#include <cstdint>

// How units without the group navigator get on among friends. Searches go round everybody who has stood for a
// second. In a crowd that is a wall of those who wait themselves, so it says nothing about the ground.
namespace vh::sim {

class World;
struct Unit;

constexpr std::uint32_t settleTicks = 30;  // for which a body has stood before searches go round it

// Whether the unit could stand with its first cell there once its friends have driven on. Enemies who have
// come to rest will not, so a way past friends leads round them.
bool isOpenPastFriends(const World& world, const Unit& unit, Cell first);

// The unit could not make its last step. True when it stands behind friends that get on: then it follows
// them, and a search would bring nothing new.
bool staysInLine(World& world, Unit& unit);

// When the unit last got on, or the queue in which it stands. After a while only its own steps count: friends
// who merely drive past look like a queue that gets on, and would keep it for ever.
std::uint32_t queueGotOnTick(const World& world, const Unit& unit);

// In a jam in which nobody has moved for some seconds the unit gets past those who stand in its way: it takes
// the ground a body's length further on, and they what it has left or the next free ground. True if it did.
bool changesPlaces(World& world, Unit& unit);

// Whether a way that ends before a crowd is of no use to the unit. One that has been sent to the crowd itself
// has arrived at its edge.
bool looksPastFriends(const World& world, const Unit& unit, Fixed x, Fixed z);

// A search has found no way round those who stand about. True when the unit waits for them. Then it keeps its
// way or looks for one as if they were not there, and idle friends on it step aside. False when it has waited
// long enough: nobody has moved in the whole queue in which it stands.
bool waitsForFriends(World& world, Unit& unit, Standing searched, Fixed x, Fixed z);

// The same for a way round them that is longer than the unit's own by so many map units: it waits for as long
// as it would be on the road longer. It goes round friends who are parked on its own way, unless they are few
// and the other way is much longer.
bool prefersItsWay(World& world, Unit& unit, Fixed x, Fixed z, std::int64_t detour);

}  // namespace vh::sim
