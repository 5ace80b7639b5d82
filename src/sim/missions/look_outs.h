#pragma once

#include <cstdint>

// Builders on patrol look out for work. What they find goes in front of the patrol, which waits for it.
namespace vh::sim {

class World;
struct Unit;

namespace missions {

enum PatrolFind : std::int32_t { ReclaimJob = -3, NothingToDo = 2, HelpJob = 3, RepairJob = 6 };

PatrolFind groundPatrolLook(World& world, Unit& unit);
PatrolFind flyingPatrolLook(World& world, Unit& unit);

}  // namespace missions
}  // namespace vh::sim
