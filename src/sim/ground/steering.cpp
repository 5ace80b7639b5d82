/*
 * Steers, brakes and places one ground unit for one tick, in fixed-point numbers whose raw value
 * is 65536 per map unit. Steering picks an aim on the current segment, turns the heading, sets the
 * speed and returns a step without changing the position. The step takes effect in
 * commitGroundStep, which either moves the unit and its stamp to the new cells or holds it within
 * its old ones and cuts its speed. Braking makes that call itself, so a caller commits only the
 * step that steering returns. Heading, speed and the motion record carry over between ticks.
 */
#include "sim/ground/steering.h"

#include "sim/core/trig.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/planes/ground_speed.h"
#include "sim/planes/placement.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim {
namespace {

constexpr std::int64_t one = 65536;
constexpr std::int64_t longLead = 80 * one, shortLead = 16 * one;  // how far ahead of itself a unit aims

struct Offset {
    std::int64_t x, z;
    std::int64_t length() const {
        return static_cast<std::int64_t>(isqrt64(static_cast<std::uint64_t>(x * x + z * z)));
    }
    // Each axis drops its fraction by itself, so an offset of less than one unit on both axes
    // counts as zero.
    std::int64_t lengthSq() const { return (x * x >> 32) + (z * z >> 32); }  // whole map units
};
Offset between(RetailSteeringPoint from, RetailSteeringPoint to) {
    return {(to.x - from.x).raw(), (to.z - from.z).raw()};
}

std::int64_t scaled(std::int64_t value, Fixed factor) { return value * factor.raw() >> 16; }
std::uint16_t turnRateOf(std::int32_t rate, Fixed factor) {
    return static_cast<std::uint16_t>(scaled(rate, factor));
}

// The point of the segment that lies `lead` before the unit on its way to the waypoint, never behind the
// start: a unit that has left its line comes back to it in a curve.
RetailSteeringPoint aimPoint(RetailSteeringPoint at, RetailSteeringPoint start, RetailSteeringPoint waypoint,
                             std::int64_t lead) {
    const std::int64_t away = between(at, waypoint).length();
    const Offset segment = between(start, waypoint);
    const std::int64_t length = segment.length();
    // A segment under one unit gives no usable direction, and a length of zero would be divided by
    // below.
    if (away <= lead || length < one) return waypoint;
    // Measured back from the waypoint: on a segment from x = 0 to 200, a unit at 50 with a lead of
    // 80 is 150 away, goes back 70 and aims at 130. The cap at the segment's length keeps the aim
    // from falling behind the start.
    const std::int64_t back = std::min(length, away - lead);
    const auto shifted = [&](Fixed end, std::int64_t along) {
        return Fixed::fromRaw(static_cast<std::int32_t>(end.raw() - (along * one / length * back >> 16)));
    };
    return {shifted(waypoint.x, segment.x), shifted(waypoint.z, segment.z)};
}

Fixed speedLimit(const World& world, const Unit& unit, std::int64_t base) {
    // The two factors are about two thirds and one third of the base, applied before the ground
    // has its say.
    if (unit.motion.speedStep == 1) base = base * 0xAAC0 >> 16;
    if (unit.motion.speedStep == 2) base = base * 0x553F >> 16;
    return speedOnGround(world, unit, base);
}

Fixed groundTerrainMultiplier(const World& world, const Unit& unit) {
    return world.rules.pathfindingMode == PathfindingMode::Retail ? Fixed::fromInt(1) : terrainFactor(unit);
}

}  // namespace

// Shifting the angle by a half and a quarter turn and negating gives the sine for x and the cosine
// for z, so heading 0 goes towards +z. Adding 4096, half of the divisor 8192, rounds before the
// sign is changed; negating first would round ties the other way.
GroundStep retailGroundStep(Bam heading, Fixed speed) {
    const auto along = [&](Bam angle) {
        return Fixed::fromRaw(
            static_cast<std::int32_t>(-((std::int64_t{sinTable(angle)} * speed.raw() + 4096) >> 13)));
    };
    return {along(static_cast<Bam>(heading - 0x8000)), along(static_cast<Bam>(heading - 0x4000))};
}

std::int32_t retailLineDistance(RetailSteeringPoint p, RetailSteeringPoint a, RetailSteeringPoint b) {
    const auto squared = [](Fixed from, Fixed to) {
        const std::int64_t d = std::int64_t{to.raw()} - from.raw();
        return static_cast<std::int32_t>(d * d >> 32);
    };
    // An upright line has no finite slope and a level one no finite inverse, so both are answered
    // from one axis. When the two points are the same, this is the distance to that point.
    if (a.x == b.x) return squared(a.x, p.x) + (a.z == b.z ? squared(a.z, p.z) : 0);
    if (a.z == b.z) return squared(a.z, p.z);
    // Each operation rounds, so their order is part of the result.
    const double slope = (b.z.toDouble() - a.z.toDouble()) / (b.x.toDouble() - a.x.toDouble());
    const double inverse = 1.0 / slope;
    // Where the line meets its perpendicular through p. For a line from (0, 0) to (10, 10) and p =
    // (10, 0) the foot is at x = 5, and the result is 25 + 25 = 50.
    const double foot =
        ((p.x.toDouble() * inverse + a.x.toDouble() * slope) + p.z.toDouble() - a.z.toDouble()) /
        (slope + inverse);
    const double away = p.x.toDouble() - foot;
    return toInt32(away * away + (inverse * away) * (inverse * away));
}

namespace ground {

void updateGroundTerrainFlags(const World& world, Unit& unit) {
    const Terrain& terrain = world.terrain;
    const CellRect cells = footprintOf(unit);
    // One cell without road is enough to lose the flag, and so is a footprint that reaches off the
    // map.
    bool road = !terrain.roadCells.empty() && cells.x >= 0 && cells.z >= 0 &&
                cells.x + cells.width <= terrain.mapWidth && cells.z + cells.height <= terrain.mapHeight;
    if (road)
        eachCell(cells, terrain.mapWidth, terrain.mapHeight,
                 [&](std::size_t cell) { road = road && terrain.roadCells[cell] != 0; });
    const bool water = unit.groundHeight.floorInt() < terrain.seaLevel;
    unit.motion.terrainFlags =
        static_cast<std::uint16_t>((road ? TerrainFlag::OnRoad : 0) | (water ? TerrainFlag::BelowSea : 0));
}

GroundStep steerGround(World& world, Unit& unit, RetailSteeringPoint segmentStart,
                       RetailSteeringPoint waypoint, RetailSteeringPoint stop, Fixed topSpeed) {
    const UnitType& type = *unit.type;
    const Fixed terrain = groundTerrainMultiplier(world, unit);
    const RetailSteeringPoint here{unit.x, unit.z};
    const auto directionFrom = [&](RetailSteeringPoint aim) {  // from the aim back to the unit
        const Offset away = between(aim, here);
        return retailDirection(away.x, away.z);
    };

    const RetailSteeringPoint aim =
        aimPoint(here, segmentStart, waypoint, unit.motion.shortLead ? shortLead : longLead);
    Bam back = directionFrom(aim);
    // The direction points back at the unit, hence the half turn. Narrowing to 16 signed bits
    // picks the shorter way round: from 0xF000 to 0x1000 it turns by +0x2000.
    const auto turn = static_cast<std::int16_t>(back + 0x8000 - unit.heading);
    // Keeps the whole turn still wanted, not the part that the turn rate allows in this tick.
    unit.motion.turnDelta = turn;
    const std::int32_t rate = turnRateOf(type.turnRate, terrain);
    unit.heading = static_cast<Bam>(unit.heading + std::clamp<std::int32_t>(turn, -rate, rate));

    const std::int64_t top = scaled(topSpeed.raw(), terrain);
    // Within 80 units of the waypoint the speed may change by no more than a third of the top
    // speed per tick. This bounds the change, not the speed itself.
    const std::int64_t cap = between(here, waypoint).length() > longLead ? top : top / 3;
    const std::int64_t faster = std::min(scaled(type.acceleration.raw(), terrain), cap);
    const std::int64_t brake = std::min(scaled(type.brakeRate.raw(), terrain), cap);

    RetailSteeringPoint ahead = aim;
    // With the short lead the unit turns by the near aim, but its speed is still judged against
    // the aim 80 units ahead.
    if (unit.motion.shortLead) {
        ahead = aimPoint(here, segmentStart, waypoint, longLead);
        back = directionFrom(ahead);
    }
    // The way it goes on while it still turns, and the way it needs to stand: accelerates when both are
    // shorter than the way it has.
    std::int64_t turningSq = 0;
    if (rate != 0) {
        const std::int64_t left =
            std::abs(back - static_cast<std::int32_t>(static_cast<Bam>(unit.heading - 0x8000)));
        // Ticks left to turn, times speed. With 8192 left, a rate of 1024 and a speed of 2, the
        // way is 16 units; the factor 4 on the square below doubles it to 32.
        const std::int64_t way = static_cast<std::int32_t>(left * unit.speed.raw() / rate);
        turningSq = (way * way >> 32) * 4;
    }
    std::int64_t stopping = 0;
    if (brake > 0) {
        const std::int64_t speedSq = std::int64_t{unit.speed.raw()} * unit.speed.raw() >> 16;
        // Speed squared over twice the brake, as a raw length: a speed of 2 and a brake of 0.25
        // need 8 units. Without a brake the stopping way stays zero and holds nothing back.
        stopping = toInt32(static_cast<double>(speedSq) / (2.0 * static_cast<double>(brake)) * 65536.0);
    }
    // Both comparisons are strict, so a unit less than one unit from the stop on both axes brakes
    // even when it stands.
    const bool accelerates = turningSq < between(here, ahead).lengthSq() &&
                             (stopping * stopping >> 32) < between(here, stop).lengthSq();

    const Fixed change = Fixed::fromRaw(saturate32(accelerates ? faster : -brake));
    // The limit comes last: a unit that is above it, say after its speed step changed, drops to it
    // at once instead of braking down.
    unit.speed = std::min(std::max(Fixed(), unit.speed + change), speedLimit(world, unit, top));
    return retailGroundStep(static_cast<Bam>(unit.heading), unit.speed);
}

void brakeGround(World& world, Unit& unit, std::optional<Bam> face) {
    const UnitType& type = *unit.type;
    const Fixed terrain = groundTerrainMultiplier(world, unit);
    unit.motion.turnDelta = 0;
    const Fixed slower = unit.speed - Fixed::fromRaw(saturate32(scaled(type.brakeRate.raw(), terrain)));
    unit.speed =
        std::min(std::max(Fixed(), slower), speedLimit(world, unit, scaled(unit.maxSpeed.raw(), terrain)));
    // Tested after braking, so the tick that brings the speed to zero already turns. A unit that
    // still rolls keeps its heading.
    if (face && unit.speed == Fixed()) {
        const auto turn = static_cast<std::int16_t>(*face - unit.heading);
        unit.motion.turnDelta = turn;
        const std::int32_t rate = turnRateOf(type.turnInPlaceRate, terrain);
        unit.heading = static_cast<Bam>(unit.heading + std::clamp<std::int32_t>(turn, -rate, rate));
        scriptOf(world, unit).turnedInPlace = true;
    }
    commitGroundStep(world, unit, retailGroundStep(static_cast<Bam>(unit.heading), unit.speed), false);
}

void commitGroundStep(World& world, Unit& unit, GroundStep step, bool checkCorners) {
    // Returns before lastStepTick is set, so that tick tells when the unit last tried to move.
    if (step.dx == Fixed() && step.dz == Fixed()) return;
    const UnitType& type = *unit.type;
    unit.motion.lastStepTick = world.clock.tick;
    const Fixed newX = unit.x + step.dx, newZ = unit.z + step.dz;
    const CellRect from = footprintOf(type, unit.x, unit.z), to = footprintOf(type, newX, newZ);
    // Within the same cells no placement test and no new stamp are needed, and the count of
    // refusals stays as it is.
    if (from == to) {
        unit.x = newX;
        unit.z = newZ;
        return;
    }
    const auto isFree = [&](Cell first) { return mobilePlacement(world, type, unit.id, first); };
    const bool diagonal = from.x != to.x && from.z != to.z;
    const auto enter = [&](Fixed x, Fixed z) {
        unit.motion.blockedSteps = 0;
        // The stamp is lifted while the unit still has its old position and set again at the new
        // one; moving in between keeps the two in step.
        groundUnstamp(world, unit);
        unit.x = x;
        unit.z = z;
        groundStamp(world, unit);
    };
    if (isFree({to.x, to.z}) &&
        (!checkCorners || !diagonal || (isFree({to.x, from.z}) && isFree({from.x, to.z}))))
        return enter(newX, newZ);
    // Along what stands there it slides on.
    if (!checkCorners && diagonal) {
        // Gives up one axis of a diagonal step and tries x before z. A step that crosses cells on
        // one axis only has nothing left to slide along.
        if (isFree({to.x, from.z})) return enter(newX, unit.z);
        if (isFree({from.x, to.z})) return enter(unit.x, newZ);
    }

    // Refused. Within its cells the unit may go on, and after the first time it loses the more of its speed.
    const bool rirozo = world.rules.pathfindingMode == PathfindingMode::Rirozo;
    const std::int32_t before = unit.motion.blockedSteps;
    // Goes up to 2 and is reset only by entering other cells, so moving about within the same
    // cells does not clear it.
    unit.motion.blockedSteps = std::min(before + 1, 2);
    constexpr std::int32_t edge = 0x7FFFF;  // just inside the cells
    // On the first refusal in Rirozo mode, anything more than 4 units off the centre is pushed out
    // to the edge, just short of 8: an offset of 5 becomes nearly 8. Otherwise 5 stays 5.
    const std::int32_t bound = rirozo && before == 0 ? 0x40000 : edge;
    const auto slide = [&](Fixed wanted, std::int32_t first, std::int32_t size) {
        // An odd size has its centre in the middle of a cell, hence the extra 8; an even size has
        // it on the border between two cells.
        const Fixed centre = Fixed::fromInt((first + size / 2) * cellSize + (size % 2 != 0 ? 8 : 0));
        if (wanted > centre + Fixed::fromRaw(bound)) return centre + Fixed::fromRaw(edge);
        if (wanted < centre - Fixed::fromRaw(bound)) return centre - Fixed::fromRaw(edge);
        return wanted;
    };
    unit.x = slide(newX, from.x, from.width);
    unit.z = slide(newZ, from.z, from.height);
    const std::int64_t top = scaled(unit.maxSpeed.raw(), groundTerrainMultiplier(world, unit));
    // With a top speed of 2 the cap is 1, or 0.4 from the second refusal on in Rirozo mode. A
    // slower unit keeps its speed.
    unit.speed =
        std::min(unit.speed, Fixed::fromRaw(static_cast<std::int32_t>(top / (rirozo && before > 0 ? 5 : 2))));
}

}  // namespace ground
}  // namespace vh::sim
