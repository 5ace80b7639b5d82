#pragma once

#include "data/scripts/cob.h"
#include "sim/types/model_facts.h"
#include "sim/world/tick_output.h"

#include <memory>
#include <string>
#include <vector>

namespace vh::tdo {
struct Object;
}

namespace vh::client {

struct Anim;
struct UnitR;

// What is worked out once about a type's script and how it fits its model. All units of the type share it.
struct CobCache {
    // The model has to outlive it.
    CobCache(std::shared_ptr<const cob::File> script, const tdo::Model& model);

    std::shared_ptr<const cob::File> file;
    std::vector<std::uint8_t> explosionReach, gaitCode;
    std::vector<sim::RetailModelPiece> modelPieces;

    // These three have an entry for each piece of the script.
    std::vector<std::string> pieceNames;                // In lower case.
    std::vector<const tdo::Object*> objects;            // Null when the model has no piece of that name.
    std::vector<std::vector<std::int32_t>> dependents;  // The pieces that hang on it, however far below.

    bool hasActivate, hasBeginFlight, hasDying, hasStartBuilding, hasStartCloaking, hasTurnDirection,
        hasWindChange;
};

sim::Point3 pointOf(const UnitR& unit);
// Where a piece of the unit's script is in the world. One that the model lacks is at the unit's point.
sim::Point3 piecePoint(const UnitR& unit, const Anim& anim, std::int32_t piece);

}  // namespace vh::client
