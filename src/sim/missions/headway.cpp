#include "sim/missions/headway.h"

#include "sim/core/trig.h"
#include "sim/navigator/navigator.h"
#include "sim/types/unit_type.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim::missions {
namespace {

constexpr std::uint8_t windowLength = 8;  // ticks
constexpr std::int32_t longestLoop = 64;  // ticks

// What one tick did to a unit, and what it could have done. Lengths are 1/65536 map units.
struct Stride {
    Fixed fromX, fromZ, x, z;
    std::int32_t length = 0, turn = 0;
    std::int32_t speed = 0, turnRate = 0, footprint = 0;
};

enum class Verdict { NotYet, GetsOn, Stands };

std::uint64_t square(std::int64_t value) {
    const auto bits = static_cast<std::uint64_t>(value);
    return bits * bits;  // A distance across the largest map needs the highest bit, too.
}
std::uint64_t awaySq(const Stride& stride, Fixed x, Fixed z) {
    return square((stride.x - x).raw()) + square((stride.z - z).raw());
}

// A unit gets on when it leaves the circle that two ticks of travel span, or has turned for four ticks. If it
// has travelled or turned that much and is still where it was, it is in a loop.
Verdict watch(RirozoHeadway& window, std::uint8_t& ticks, bool& loops, const Stride& stride) {
    if (ticks == 0) {
        window.startX = stride.fromX;
        window.startZ = stride.fromZ;
        window.turnSum = window.pathLength = window.absTurnSum = 0;
    }
    window.turnSum += stride.turn;
    window.absTurnSum += std::abs(stride.turn);
    window.pathLength = saturate32(std::int64_t{window.pathLength} + stride.length);

    const std::int64_t radius = 8 * std::int64_t{std::max(stride.speed >> 2, 1)};
    const std::int32_t fullTurn = 4 * stride.turnRate;
    const std::uint64_t away = awaySq(stride, window.startX, window.startZ);
    const Verdict verdict = away >= square(radius) || std::abs(window.turnSum) >= fullTurn ? Verdict::GetsOn
                            : ++ticks < windowLength                                       ? Verdict::NotYet
                                                                                           : Verdict::Stands;
    if (verdict != Verdict::NotYet) ticks = 0;
    if (verdict == Verdict::Stands && !loops) {
        loops = (window.pathLength >= radius && 9 * away < square(window.pathLength)) ||
                (window.absTurnSum >= fullTurn && 3 * std::abs(window.turnSum) < window.absTurnSum);
        if (loops) {
            window.loopTicks = 0;
            window.loopX = window.startX;
            window.loopZ = window.startZ;
        }
    }
    loops = loops &&
            awaySq(stride, window.loopX, window.loopZ) < square(std::int64_t{stride.footprint + 1} << 20) &&
            ++window.loopTicks < longestLoop;
    return verdict;
}

Stride strideOf(const World& world, const Unit& unit) {
    const UnitType& type = *unit.type;
    const TickStart& start =
        world.movement.tickStart[static_cast<std::size_t>(&unit - world.roster.units.data())];
    const std::int64_t turnRate = static_cast<std::uint16_t>(std::max(type.turnRate, type.turnInPlaceRate));
    Stride stride{.fromX = start.x,
                  .fromZ = start.z,
                  .x = unit.x,
                  .z = unit.z,
                  .turn = static_cast<std::int16_t>(unit.heading - unit.motion.headingAtTickStart),
                  .speed = unit.maxSpeed.raw(),
                  .turnRate = static_cast<std::int32_t>(
                      std::clamp<std::int64_t>(turnRate * terrainFactor(unit).raw() >> 16, 1, 1 << 20)),
                  .footprint = std::max(type.footprintX, type.footprintZ)};
    if (unit.x != start.x || unit.z != start.z)
        stride.length = saturate32(static_cast<std::int64_t>(isqrt64(awaySq(stride, start.x, start.z))));
    return stride;
}

}  // namespace

void updateRirozoStill(World& world, Unit& unit, Fixed pace) {
    Movement& movement = world.movement;
    UnitMotion& motion = unit.motion;
    const auto id = static_cast<std::size_t>(unit.id);
    if (id >= movement.rirozoCourseHeadways.size()) {
        movement.rirozoCourseHeadways.resize(id + 1);
        movement.rirozoStillHeadways.resize(id + 1);
    }
    Stride stride = strideOf(world, unit);

    // The steering wants to know of loops in the course, of which the body shows only a part.
    Stride onCourse = stride;
    onCourse.turn = static_cast<std::int16_t>(stride.turn + nav::courseTurnCorrection(world, unit.id));
    watch(movement.rirozoCourseHeadways[id], motion.headwayTicks, motion.headwayLoop, onCourse);

    // A fast unit that keeps the pace of a slow formation does not stand.
    if (pace < unit.maxSpeed && unit.speed + unit.speed >= pace) stride.speed = pace.raw();
    RirozoStillHeadway& body = movement.rirozoStillHeadways[id];
    const Verdict verdict = watch(body.headway, body.windowTicks, body.loop, stride);
    if (verdict != Verdict::NotYet) motion.rirozoStill = verdict == Verdict::Stands;
    if (motion.rirozoStill) motion.turnDelta = 0;
}

}  // namespace vh::sim::missions
