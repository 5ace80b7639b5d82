#pragma once

#include "client/visuals/anim.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace vh::client {

struct UnitR;
struct Visual;

// How the units of a match look at this moment: the model each is drawn with and the state of its moving
// parts. The cosmetic step and the script tick write it; while they do not run, any thread may ask.
class UnitVisuals {
  public:
    // Null until the unit is registered, and for good when its type has no usable script.
    const Anim* anim(std::int32_t id) const;
    // The name of the model that the unit is drawn with: its type's, later its corpse's. Null until the unit
    // is registered.
    const std::string* modelName(std::int32_t id) const;
    // That model itself.
    const Visual* model(std::int32_t id) const;
    bool registered(std::int32_t id) const;
    // How far a unit that has just left its factory has faded in, from 0 to 1; 1 for all others.
    float birthProgress(std::int32_t id) const;
    // The units on which a flame or smoke of their script shows, by ascending id.
    std::span<const Anim* const> withPieceEffects() const;
    // The greatest height above its ground at which a flyer has been seen.
    float flyerPeak() const;
    // True when every unit of the last frame that the cosmetic step saw is registered.
    bool pickReady() const;
};

}  // namespace vh::client
