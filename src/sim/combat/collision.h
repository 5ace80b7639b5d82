#pragma once

#include "sim/core/cells.h"
#include "sim/world/tick_output.h"

#include <cstdint>

// What a shot meets where it is.
namespace vh::sim {

class World;
struct Unit;
struct Weapon;

namespace combat {

enum class Contact : std::uint8_t { Nothing, MapEdge, Hit };

struct Collision {
    Contact contact = Contact::Nothing;
    std::int32_t unitId = 0;  // 0: the ground, the water or a feature
};

// `climb` is the shot's vertical speed: one that bounces off the ground leaves with another.
Collision collisionAt(const World& world, const Point3& at, Fixed& climb, const Weapon& weapon,
                      std::int32_t ownerPlayer);
// Sends for the memory that `collisionAt` will read for a shot over this point. It changes no result.
void prefetchCollision(const World& world, Fixed x, Fixed z);

// Returns the flyer that holds this cell of the air, if any.
const Unit* flyerAt(const World& world, Cell cell);

// Returns the square of the distance in whole map units.
constexpr std::int64_t distanceSq(const Point3& a, const Point3& b) {
    return vh::sim::distanceSq(a[0], a[2], b[0], b[2]) + vh::sim::distanceSq(a[1], {}, b[1], {});
}

}  // namespace combat
}  // namespace vh::sim
