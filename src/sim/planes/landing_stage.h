#pragma once

#include <cstdint>

// The stages of an IdleLanding, in which a flyer without orders finds a place and sets down.
namespace vh::sim::landing_stage {

enum Stage : std::uint8_t { Begin, LookForGround, Descend };

}  // namespace vh::sim::landing_stage
