#pragma once

#include <cstdint>

// Builders on patrol look for work.
namespace vh::sim {

class World;
struct Unit;

namespace orders {

std::int32_t groundPatrolLook(World& world, Unit& unit);
std::int32_t flyingPatrolLook(World& world, Unit& unit);

}  // namespace orders
}  // namespace vh::sim
