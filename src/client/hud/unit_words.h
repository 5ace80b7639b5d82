#pragma once

#include "client/frame/frame.h"

#include <optional>
#include <string>

// How the HUD speaks of a unit. The selection bar and the hover card use the same words.
namespace vh::client {

inline const std::string& nameOf(const sim::UnitType& type) {
    return type.displayName.empty() ? type.name : type.displayName;
}
inline const std::string& nameOf(const UnitR& unit) {
    return unit.displayName.empty() ? nameOf(*unit.type) : unit.displayName;
}

std::string healthText(const UnitR& unit);
// Empty for a unit without kills.
std::string killsText(const UnitR& unit);

// Metal is counted in tenths, energy in wholes. `sign` is '+' for what is made and '-' for what is used.
std::string metalRate(char sign, float perSecond);
std::string energyRate(char sign, float perSecond);

struct Activity {
    std::string text;               // Empty when the unit does nothing worth telling.
    std::optional<float> progress;  // From 0 to 1.
};
Activity activityOf(const Frame& frame, const UnitR& unit);

}  // namespace vh::client
