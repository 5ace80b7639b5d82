#include "sim/types/move_class.h"

#include "sim/types/key_reader.h"
#include "sim/types/unit_type.h"

namespace vh::sim {

MoveClass readLimits(const tdf::Node& section) {
    const Keys keys(section);
    MoveClass result;
    result.maxSlope = keys.maybe("maxslope");
    result.maxWaterSlope = keys.maybe("maxwaterslope");
    result.maxWaterDepth = keys.maybe("maxwaterdepth");
    result.minWaterDepth = keys.maybe("minwaterdepth");
    result.badSlope = keys.maybe("badslope");
    result.badWaterSlope = keys.maybe("badwaterslope");
    result.badMaxWaterDepth = keys.maybe("badmaxwaterdepth");
    result.badMinWaterDepth = keys.maybe("badminwaterdepth");
    return result;
}

void resolveMovement(const MoveClass& own, const MoveClass* moveClass, UnitType& type) {
    constexpr std::int32_t anySlope = 255;
    const MoveClass& limits = moveClass ? *moveClass : own;
    const TypeLimits defaults;
    const auto clampedTo = [](std::int32_t value, std::int32_t least, std::int32_t most) {
        return std::clamp(value, least, most);
    };

    type.minWaterDepth = static_cast<std::int16_t>(
        clampedTo(limits.minWaterDepth.value_or(defaults.minWaterDepth), INT16_MIN, INT16_MAX));
    type.landCapable = type.minWaterDepth < 0;

    // A ship whose class forgets the depth must not become a land unit.
    const bool needsWater = type.minWaterDepth > 0 || own.minWaterDepth.value_or(0) > 0;
    if (type.canFly) type.moveKind = MoveKind::Ground;
    else if (type.canHover) type.moveKind = MoveKind::Hover;
    else if (type.maxVelocity > Fixed{} && needsWater) type.moveKind = MoveKind::Naval;
    else type.moveKind = MoveKind::Ground;

    const bool naval = type.moveKind == MoveKind::Naval;
    type.maxSlope = limits.maxSlope.value_or(naval ? anySlope : defaults.maxSlope);
    type.maxWaterSlope =
        limits.maxWaterSlope.value_or(naval || type.moveKind == MoveKind::Hover ? anySlope : type.maxSlope);
    type.maxWaterDepth = limits.maxWaterDepth.value_or(defaults.maxWaterDepth);
    type.badSlope = limits.badSlope.value_or(defaults.badSlope);
    type.badWaterSlope = limits.badWaterSlope.value_or(defaults.badWaterSlope);
    type.badMaxWaterDepth = limits.badMaxWaterDepth.value_or(defaults.badMaxWaterDepth);
    type.badMinWaterDepth = limits.badMinWaterDepth.value_or(defaults.badMinWaterDepth);
    type.landMaxWaterDepth = static_cast<std::int16_t>(
        clampedTo(limits.maxWaterDepth.value_or(defaults.landMaxWaterDepth), INT16_MIN, INT16_MAX));
    type.landMaxSlope =
        static_cast<std::uint8_t>(clampedTo(limits.maxSlope.value_or(defaults.landMaxSlope), 0, 255));
}

}  // namespace vh::sim
