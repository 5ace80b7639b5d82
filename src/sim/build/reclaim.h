#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Taking things apart: features and wrecks (a positive target), units (minus their id), all that lies in a
// rectangle, and raising wrecks from the dead.
namespace vh::sim {

class World;

struct ReclaimYield {
    float energy = 0, metal = 0;
};

namespace build {

void reclaim(World& world, std::int32_t builderId, std::int32_t target, bool append);
bool reclaimTargetValid(const World& world, std::int32_t target, bool anyType);
void prepareReclaimApproach(World& world, Unit& unit);
void tickReclaim(World& world, Unit& unit);

void reclaimUnit(World& world, std::int32_t builderId, std::int32_t targetId, bool append);
bool reclaimUnitAllowed(const World& world, const Unit& builder, const Unit& target);
void tickReclaimUnit(World& world, Unit& unit);
void creditReclaimDeath(World& world, const Unit& dead);

void reclaimArea(World& world, std::int32_t builderId, float x0, float z0, float x1, float z1, bool append);
void tickReclaimArea(World& world, Unit& unit);

void resurrect(World& world, std::int32_t builderId, std::int32_t target, bool append);
bool reviveKind(const World& world, std::int32_t builderId, std::int32_t target);
const UnitType* raisedType(const World& world, std::int32_t reclaimTarget);
void tickAbilities(World& world);

}  // namespace build
}  // namespace vh::sim
