#pragma once

#include "sim/build/reclaim_targets.h"
#include "sim/world/unit.h"

#include <cstdint>

// Builders take features, wrecks and units apart, and raise wrecks from the dead. How targets are named:
// reclaim_targets.h.
namespace vh::sim {

class World;

namespace build {

bool canReclaim(const World& world, const Unit& builder, std::int32_t target);
void reclaim(World& world, std::int32_t builderId, std::int32_t target, bool append);
void reclaimArea(World& world, std::int32_t builderId, float x0, float z0, float x1, float z1, bool append);
// Starts the way to the target when an order to reclaim, capture or raise has become the current one.
void prepareReclaimApproach(World& world, Unit& unit);
// Does one tick of work for a unit that has a reclaim target.
void tickReclaim(World& world, Unit& unit);
// Picks the next job when the front order is to reclaim an area.
void tickReclaimArea(World& world, Unit& unit);
// Stops the work, and ends the order that it was done for.
void endReclaim(World& world, Unit& unit);

// Living units, by their id; the same steps capture them, see ownership.h.
void reclaimUnit(World& world, std::int32_t builderId, std::int32_t targetId, bool append);
void tickReclaimUnit(World& world, Unit& unit);

// A wreck is named by the id of its unit, a feature by minus its own.
void resurrect(World& world, std::int32_t builderId, std::int32_t target, bool append);
bool reviveKind(const World& world, std::int32_t builderId, std::int32_t target);
const UnitType* raisedType(const World& world, std::int32_t reclaimTarget);
// Raises the wrecks whose resurrection is due, for all builders.
void tickAbilities(World& world);

}  // namespace build
}  // namespace vh::sim
