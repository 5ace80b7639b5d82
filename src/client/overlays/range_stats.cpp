/*
 * Works out how far a unit type sees, detects, jams and shoots, and turns those figures into
 * coloured rings. rangeRingStats applies the match's rules to the type's distances,
 * appendRangeRings drops zero and repeated radii and numbers the weapon rings, and ringColour
 * picks the colour from kind, slot and dimness.
 */
#include "client/overlays/range_stats.h"

#include "client/frame/match_facts.h"
#include "sim/types/unit_type.h"

#include <algorithm>
#include <functional>

namespace vh::client {

RangeRingStats rangeRingStats(const MatchFacts& facts, const sim::UnitType& type, int altitude, bool active) {
    // A distance of 0 stays 0, so a unit without radar gains none from its height. Otherwise 700
    // with doubled sight and a bonus of 100 gives 2 * 700 + 100 = 1500, saturated to 32 bits.
    const auto byRule = [&](std::int64_t distance, std::int64_t more = 0) {
        return distance == 0 ? 0 : sim::saturate32((facts.doubleSight ? 2 : 1) * distance + more);
    };
    RangeRingStats stats{.sight = std::max(0, byRule(type.sightDistance)),
                         .radar = byRule(type.radarDistance, 2 * std::max(0, altitude)),
                         .sonar = byRule(type.sonarDistance),
                         .radarJammer = type.radarDistanceJam,
                         .sonarJammer = type.sonarDistanceJam,
                         .active = active};
    // The smaller of the two sizes bounds the loop, as a type may list fewer or more weapons than
    // the arrays hold.
    for (std::size_t i = 0; i < std::min(type.weapons.size(), stats.weaponRange.size()); ++i) {
        const sim::Weapon& weapon = type.weapons[i];
        if (weapon.has(sim::WeaponFlag::Interceptor) && weapon.coverage > 0)
            stats.coverage[i] = weapon.coverage;
        else stats.weaponRange[i] = weapon.range;
    }
    return stats;
}

void appendRangeRings(std::vector<RangeRing>& out, const RangeRingStats& stats) {
    using enum RangeRing::Kind;
    // Only rings added by this call are compared, so rings already in the list from another unit
    // do not suppress these.
    const std::ptrdiff_t first = std::ssize(out);
    const auto add = [&](RangeRing ring) {
        const auto same = [&](const RangeRing& other) {
            return other.kind == ring.kind && other.radius == ring.radius;
        };
        const bool isNew = ring.radius > 0 && std::none_of(out.begin() + first, out.end(), same);
        if (isNew) out.push_back(ring);
        return isNew;
    };
    add({stats.sight, Sight});
    add({stats.radar, Radar, 0, !stats.active});
    add({stats.sonar, Sonar, 0, !stats.active});
    add({stats.radarJammer, RadarJammer, 0, !stats.active});
    add({stats.sonarJammer, SonarJammer, 0, !stats.active});
    for (const std::int32_t radius : stats.coverage) add({radius, Coverage});

    // The sort works on a copy, and the slots follow the sorted order, not that of the weapons.
    auto ranges = stats.weaponRange;
    std::ranges::sort(ranges, std::greater());
    // The slot moves on only when a ring was added: 300, 500, 300 gives 500 in slot 0 and one 300
    // in slot 1.
    std::uint8_t slot = 0;
    for (const std::int32_t radius : ranges)
        if (add({radius, Weapon, slot})) ++slot;
}

SDL_Color ringColour(const RangeRing& ring) {
    const std::uint8_t alpha = ring.dim ? 110 : 235;
    switch (ring.kind) {
        using enum RangeRing::Kind;
        case Sight:
            return {225, 225, 225, alpha};
        case Radar:
            return {70, 235, 70, alpha};
        case Sonar:
            return {40, 200, 255, alpha};
        case RadarJammer:
            return {185, 90, 255, alpha};
        case SonarJammer:
            return {255, 100, 205, alpha};
        case Coverage:
            return {255, 235, 60, alpha};
        case Weapon:
            break;
    }
    return ring.slot == 0   ? SDL_Color{255, 60, 45, alpha}
           : ring.slot == 1 ? SDL_Color{255, 145, 30, alpha}
                            : SDL_Color{255, 195, 70, alpha};
}

}  // namespace vh::client
