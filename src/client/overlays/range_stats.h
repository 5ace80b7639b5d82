#pragma once

#include <SDL_pixels.h>
#include <array>
#include <cstdint>
#include <vector>

namespace vh::sim {
struct UnitType;
}

// How far a unit sees, detects, jams and shoots. The world, the minimap and the unit sheet show the same
// figures.
namespace vh::client {

struct MatchFacts;

// In world units; 0 means that there is no such range.
struct RangeRingStats {
    std::int32_t sight = 0, radar = 0, sonar = 0, radarJammer = 0, sonarJammer = 0;
    bool active = true;  // False while its sensors are unfinished or switched off.
    std::array<std::int32_t, 3> weaponRange{};
    std::array<std::int32_t, 3> coverage{};  // An interceptor has this in place of a range.
};

struct RangeRing {
    enum class Kind : std::uint8_t { Sight, Radar, Sonar, Weapon, RadarJammer, SonarJammer, Coverage };

    std::int32_t radius = 0;
    Kind kind = Kind::Sight;
    std::uint8_t slot = 0;  // Of a weapon: 0 for the longest range.
    bool dim = false;       // Of a sensor that does not work now.

    bool operator==(const RangeRing&) const = default;
};

// Radar reaches farther from higher up; `altitude` is in world units.
RangeRingStats rangeRingStats(const MatchFacts& facts, const sim::UnitType& type, int altitude, bool active);
// Equal ranges of two weapons give one ring.
void appendRangeRings(std::vector<RangeRing>& out, const RangeRingStats& stats);
SDL_Color ringColour(const RangeRing& ring);

}  // namespace vh::client
