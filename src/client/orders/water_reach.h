#pragma once

namespace vh::sim {
struct UnitType;
}

namespace vh::client {

struct Moment;
struct UnitR;

// Whether some weapon gets to the target through the water, or above it. The World drops an attack for which
// there is none: guns and bombs do not reach under water, and torpedoes pass under what hovers.
bool reachesThroughWater(const Moment& m, const sim::UnitType& attacker, const UnitR& target);

}  // namespace vh::client
