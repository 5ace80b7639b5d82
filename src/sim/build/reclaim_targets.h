#pragma once

#include "sim/core/cells.h"
#include "sim/world/unit.h"

#include <cstdint>
#include <optional>

// What builders take apart or raise: features, and the wrecks of units. One number names either: the id of a
// feature, or minus the id of the unit whose wreck it is.
namespace vh::sim {

class World;
struct Feature;
struct FeatType;

namespace build {

bool isReclaimer(const Unit& unit);

struct Remains {
    CellRect cells;
    float worth = 0;  // decides how long the work takes
    float energy = 0, metal = 0;
};
std::optional<Remains> remainsOf(const World& world, std::int32_t target);

// The features that may be reclaimed, burning ones too; null for all others.
const Feature* reclaimableFeature(const World& world, std::int32_t id);
// What the unit has left on the map, or will when it is about to die; null when somebody has taken it.
const FeatType* wreckType(const World& world, const Unit& unit);

// Whether it lies there and nothing is happening to it. `anyType` also takes wrecks that are good for nothing
// but to be raised.
bool reclaimTargetValid(const World& world, std::int32_t target, bool anyType);

// The unit whose wreck it is or will be, null for features.
const Unit* wreckedUnit(const World& world, std::int32_t target);

}  // namespace build
}  // namespace vh::sim
