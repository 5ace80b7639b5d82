#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace vh::sim {

// Limits that several unit types share. A key that the file leaves out stays open.
struct MoveClass {
    std::string name;  // lower case
    std::optional<std::int32_t> maxSlope, maxWaterSlope, maxWaterDepth, minWaterDepth;
    std::optional<std::int32_t> badSlope, badWaterSlope, badMaxWaterDepth, badMinWaterDepth;
};

}  // namespace vh::sim
