#pragma once

#include <cstdint>
#include <span>
#include <string>

// The orders with which the units of a mission begin: a text of commands between commas, such as
// "w 30, ma 400 900, p 1200 900".
//
//   m x z    move              ma x z   move and fight        p x z      patrol
//   a x z    fire at a point   a name   attack a type or unit g name     guard
//   i name   start on board    u x z    unload                b name n   produce (a builder: b name n x z)
//   w s r    wait s seconds, or until an enemy is within r cells         wa name  wait until it is hit
//   o f m    standing orders   v level  start as a veteran    c          cloak
//   d        self-destruct     s        obey the player from here on
namespace vh::sim {

class TypeRegistry;
class World;

namespace scenario {

struct Placement {
    std::string ident, unitName;  // Orders may call the unit by either.
    std::int32_t unitId = 0;
    std::string orders;
};

// A unit that gets orders does not obey the player until it has carried them out. What cannot be read or done
// is left out without a word. `coordinateScale` is the map units for 1 in the text.
void giveInitialOrders(World& world, const TypeRegistry& registry, std::span<const Placement> placements,
                       std::int32_t coordinateScale);

}  // namespace scenario
}  // namespace vh::sim
