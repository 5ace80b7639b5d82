#pragma once

#include "sim/core/fixed.h"

#include <array>
#include <cstdint>
#include <vector>

namespace vh::tdo {
struct Model;
}
namespace vh::cob {
struct File;
}

// What the simulation needs of a unit's model: where its pieces hang, how high it stands, what it stands on.
// All in the file's own 16.16 integers.
namespace vh::sim {

struct RetailModelPiece {
    std::array<std::int32_t, 3> offset{};  // x, y, z from the parent
    std::int32_t parent = -1;
    std::int32_t script = -1;  // piece of that name in the unit's script
    std::array<std::array<std::int32_t, 3>, 2> firstVertices{};
    std::int32_t vertexCount = 0;
};

struct ModelFacts {
    std::vector<RetailModelPiece> modelPieces;  // parents before their children
    std::int32_t modelTop = 0;
    std::array<std::array<std::int32_t, 2>, 4> groundSupport{};  // x, z of the corners it stands on
    bool hasGroundSupport = false;

    // The rectangle whose corners a unit rests on: two at one end, two at the other.
    void standOn(std::int32_t minX, std::int32_t maxX, std::int32_t minZ, std::int32_t maxZ);

    std::int16_t modelTopUnits() const;
    std::uint8_t eyeHeight() const;
};

std::int32_t retailModelTop(const tdo::Model& model);
ModelFacts factsOf(const tdo::Model& model, const cob::File* script);

}  // namespace vh::sim
