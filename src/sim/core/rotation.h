#pragma once

#include "sim/core/fixed.h"

#include <cstdint>

namespace vh::sim {

// Turns a pair of 16.16 coordinates in place. Exact to the last bit, unlike the short sine table: where a
// unit's pieces and corners stand decides what a shot hits.
void retailRotatePair(std::int32_t& x, std::int32_t& z, Bam angle);

// Sine and cosine of an angle as 4.60 numbers.
struct RotationCoefficients {
    std::int64_t sine, cosine;
};
const RotationCoefficients& retailRotationCoefficients(Bam angle);

}  // namespace vh::sim
