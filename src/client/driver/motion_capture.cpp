#include "client/driver/motion_capture.h"

#include "sim/navigator/navigator.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vh::client {

namespace {

using sim::Unit;

constexpr std::int32_t creepSpeed = 2185, walkSpeed = 6554;  // 16.16 a tick: a thirtieth, and a tenth.
constexpr float glideTicks = 8;    // Of a short way; a long one is made at fastestGlide.
constexpr float fastestGlide = 8;  // Map units a tick: some four times the pace of a tank.
constexpr float longestStep =
    200;  // What moves further in a frame was set down there, and is not seen to fly.

std::int32_t percent(std::int64_t part, std::int64_t whole) {
    if (whole <= 0) return 0;
    const std::int64_t size = std::min<std::int64_t>((std::abs(part) * 200 + whole) / (2 * whole), 100);
    return static_cast<std::int32_t>(part < 0 ? -size : size);
}

void copyPose(const Unit& unit, const UnitR* before, UnitR& r) {
    r.fixX = unit.x.raw(), r.fixY = sim::heightOf(unit).raw(), r.fixZ = unit.z.raw();
    r.x = unit.x.toFloat(), r.z = unit.z.toFloat();
    r.headingBam = static_cast<std::uint16_t>(unit.heading);
    r.heading = static_cast<float>(r.headingBam * radiansPerBam);
    r.pitch = unit.motion.pitch, r.roll = unit.motion.roll;
    r.altitude = unit.flightHeight.toFloat();
    r.layer = static_cast<std::uint8_t>(unit.flightState);

    const bool steps = before && unit.alive() && std::abs(r.x - before->x) <= longestStep &&
                       std::abs(r.z - before->z) <= longestStep;
    const UnitR& from = steps ? *before : r;
    r.fromX = from.x, r.fromZ = from.z, r.fromHeading = from.heading;
    r.interpolate = unit.alive();
}

void copyVelocity(const Unit& unit, UnitR& r) {
    const std::int64_t speed = unit.speed.raw();
    r.speed = unit.speed.toFloat() * ticksPerSecond;
    r.moving = speed != 0;
    r.busy = unit.alive() && (speed > creepSpeed || !unit.orders.empty());
    r.fast = unit.alive() && speed > walkSpeed;
    r.holdStill = !unit.type->canFly && (unit.motion.blockedSteps > 1 || unit.motion.engaged);
    r.turnRate = unit.motion.turnDelta;
    r.takeoffCount = static_cast<std::int32_t>(unit.flight.takeoffCount);
    r.landingCount = static_cast<std::int32_t>(unit.flight.landingCount);
    if (unit.type->canFly) {
        const sim::RetailFlightVector& air = unit.flight.velocity;
        r.velX = air.x.raw(), r.velZ = air.z.raw();
        return;
    }
    const auto along = [&](int behind) {
        return -static_cast<std::int32_t>(
            (speed * sim::sinTable(static_cast<sim::Bam>(r.headingBam - behind)) + 4096) >> 13);
    };
    r.velX = along(0x8000), r.velZ = along(0x4000);
}

// What a script is told of its pace, each in the terms of what this unit can do on this ground.
void ratePace(const Unit& unit, const UnitR* before, UnitR& r) {
    r.speedPercent = r.moveRate = 0;
    const std::int32_t turned = before ? static_cast<std::int16_t>(r.headingBam - before->headingBam) : 0;
    if (unit.carrierId != 0 || (!r.moving && turned == 0 && !unit.type->canFly)) return;

    const sim::UnitType& type = *unit.type;
    const std::int64_t factor = sim::terrainFactor(unit).raw(), topSpeed = sim::topSpeedHere(unit);
    const auto here = [factor](std::int64_t value) { return value * factor >> 16; };
    if (r.holdStill) return;

    const auto level =
        static_cast<std::int64_t>(sim::isqrt64(static_cast<std::uint64_t>(std::int64_t{r.velX} * r.velX) +
                                               static_cast<std::uint64_t>(std::int64_t{r.velZ} * r.velZ)));
    r.speedPercent = percent(level, topSpeed);
    const std::int64_t pace = type.canFly ? level : unit.speed.raw();
    if (r.moving || turned != 0)
        r.moveRate = pace <= here(type.moveRate1.raw()) ? 1 : pace > here(type.moveRate2.raw()) ? 3 : 2;
}

std::int32_t occupancyOf(const Unit& unit, std::int32_t seaLevel, const UnitR* before, const UnitR& r) {
    if (unit.type->maxVelocity <= sim::Fixed()) return occupy::none;
    if (r.layer != unit_layer::surface) return r.layer == unit_layer::flying ? occupy::air : occupy::none;
    const std::int32_t foot = r.fixY >> 16;
    if (foot > seaLevel) return occupy::land;
    if (foot + (unit.type->modelTop >> 16) < seaLevel) return occupy::submerged;
    if (foot + (unit.type->waterline & 0xFF) == seaLevel) return occupy::floating;
    if (foot >= seaLevel - 4) return occupy::wading;
    return before ? before->sfxOccupy : occupy::none;
}

// In a crowd a body makes less way than its speed says. Its legs follow the way made, slowing more gently
// than they pick up again.
float strideOf(const sim::World& world, const Unit& unit, Earlier earlier, const UnitR& r) {
    const std::uint32_t ticks = world.clock.tick - earlier.tick;
    if (r.speedPercent <= 0 || ticks > ticksPerSecond) return 1;
    const float was = earlier.record->strideScale;
    if (ticks == 0) return was;
    const double way =
        std::hypot(double{1} * r.fixX - earlier.record->fixX, double{1} * r.fixZ - earlier.record->fixZ);
    const double made = std::min(1.0, way / ticks / (static_cast<double>(sim::topSpeedHere(unit)) * 0.9));
    return static_cast<float>(
        std::clamp((was - made) * std::pow(was > made ? 0.75 : 0.5, ticks) + made, 0.0, 1.0));
}

// Returns when the unit last changed places with others; `never` if it has not.
sim::nav::Tick swapTick(const sim::World& world, const Unit& unit) {
    if (world.navigator) return sim::nav::swapTick(world, unit.id);
    return unit.motion.jumpedTick != 0 ? unit.motion.jumpedTick : sim::nav::never;
}

// Bodies that have changed places are drawn gliding past each other, each on a slight curve.
void glideAfterSwap(const sim::World& world, const Unit& unit, Earlier earlier, UnitR& r) {
    constexpr float bulge = 0.35f, widestBulge = 24;
    const UnitR& before = *earlier.record;
    r.fromSwapX = before.swapX, r.fromSwapZ = before.swapZ;
    float baseX = before.swapBaseX, baseZ = before.swapBaseZ, age = before.swapAge;

    const sim::nav::Tick swapped = swapTick(world, unit);
    const float jumpX = r.x - r.fromX, jumpZ = r.z - r.fromZ;
    if (swapped != sim::nav::never && swapped > earlier.tick)
        baseX = before.swapX - jumpX, baseZ = before.swapZ - jumpZ, age = 0;
    age += static_cast<float>(world.clock.tick - earlier.tick);
    const float way = std::hypot(baseX, baseZ), ticks = std::max(glideTicks, way / fastestGlide);
    if (way == 0 || age >= ticks) return;

    const float done = age / ticks,
                aside = std::min(bulge, widestBulge / way) * std::sin(std::numbers::pi_v<float> * done);
    r.swapBaseX = baseX, r.swapBaseZ = baseZ, r.swapAge = age;
    r.swapX = (1 - done) * baseX + aside * baseZ;
    r.swapZ = (1 - done) * baseZ - aside * baseX;
}

}  // namespace

void captureMotion(const sim::World& world, const Unit& unit, Earlier earlier, UnitR& record) {
    copyPose(unit, earlier.record, record);
    copyVelocity(unit, record);
    ratePace(unit, earlier.record, record);
    record.sfxOccupy = occupancyOf(unit, world.terrain.seaLevel, earlier.record, record);

    const bool drives =
        earlier.record && unit.alive() && !unit.type->canFly && unit.type->maxVelocity > sim::Fixed();
    const bool inCrowd = drives && world.rules.pathfindingMode == sim::PathfindingMode::Rirozo;
    record.strideScale = inCrowd ? strideOf(world, unit, earlier, record) : 1;
    record.swapX = record.swapZ = record.fromSwapX = record.fromSwapZ = record.swapBaseX = record.swapBaseZ =
        0;
    record.swapAge = glideTicks;
    if (drives) glideAfterSwap(world, unit, earlier, record);
}

}  // namespace vh::client
