#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace vh::tdf {
struct Node;
}

namespace vh::sim {

struct UnitType;

// Limits that several unit types share. A key that the file leaves out stays open. Types without a class
// write the same keys into their own file.
struct MoveClass {
    std::string name;  // lower case
    std::optional<std::int32_t> maxSlope, maxWaterSlope, maxWaterDepth, minWaterDepth;
    std::optional<std::int32_t> badSlope, badWaterSlope, badMaxWaterDepth, badMinWaterDepth;

    bool operator==(const MoveClass&) const = default;
};

// Reads the limits of a section; the name is left to the caller.
MoveClass readLimits(const tdf::Node& section);

// How and where a type moves. `own` are the limits in its own file, `moveClass` its class or null.
void resolveMovement(const MoveClass& own, const MoveClass* moveClass, UnitType& type);

}  // namespace vh::sim
