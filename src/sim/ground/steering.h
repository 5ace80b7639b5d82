#pragma once

#include "sim/core/fixed.h"

#include <cstdint>
#include <optional>

// Moves the body of one ground unit by one tick.
namespace vh::sim {

class World;
struct Unit;

struct RetailSteeringPoint {
    Fixed x, z;
};
struct GroundStep {
    Fixed dx, dz;
};

GroundStep retailGroundStep(Bam heading, Fixed speed);
// Squared distance in map units from a point to the line through two others.
std::int32_t retailLineDistance(RetailSteeringPoint point, RetailSteeringPoint from, RetailSteeringPoint to);

namespace ground {

// Turns towards the waypoint along the line from the last one, and goes as fast as the turn and the way to
// the point where the unit has to stand allow. Returns the step; commitGroundStep makes it.
GroundStep steerGround(World& world, Unit& unit, RetailSteeringPoint segmentStart,
                       RetailSteeringPoint waypoint, RetailSteeringPoint stop, Fixed topSpeed);

// Slows down; a unit that stands may turn to face something.
void brakeGround(World& world, Unit& unit, std::optional<Bam> face = {});

// Enters other cells only when they are free; if not, the unit slides about within its own. `checkCorners`
// also wants the two cells free between which a diagonal step slips through.
void commitGroundStep(World& world, Unit& unit, GroundStep step, bool checkCorners);

void updateGroundTerrainFlags(const World& world, Unit& unit);

}  // namespace ground
}  // namespace vh::sim
