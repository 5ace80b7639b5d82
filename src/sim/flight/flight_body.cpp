/*
 * Moves a flyer through the air one step a tick and keeps its place in the planes of ground and
 * air. `steer` stores a target, its motion and a heading in `flightSteer`; `tickFlightBody` turns
 * these into velocity, heading, lean and position, so a mission steers first and moves after. The
 * order within a step matters, because drag, climb and thrust build on what the last tick left
 * behind. The ground height under a flyer comes from a coarse block, noted when its footprint or
 * flight state changes. Small helpers build goals and test whether they are reached.
 */
#include "sim/core/require.h"
#include "sim/core/rotation.h"
#include "sim/core/trig.h"
#include "sim/flight/flight.h"
#include "sim/planes/air_grid.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vh::sim::flight {
namespace {

constexpr double unitsPerRaw = 1.0 / 65536;
constexpr std::int32_t highestGoal = 511;

double lengthOf(double x, double z) { return std::sqrt(x * x + z * z); }

RetailFlightVector change(const RetailFlightVector& from, const RetailFlightVector& to) {
    return {to.x - from.x, to.height - from.height, to.z - from.z};
}

// A shift by 23 takes off the 16 fraction bits and 7 more, which leaves blocks of 128 map units: x
// at 300 is block 2. `flightGround` looks up its height by this block.
void noteBlock(Unit& unit) {
    unit.flight.flightBlockX = unit.x.raw() >> 23;
    unit.flight.flightBlockZ = unit.z.raw() >> 23;
}

Fixed scaled(Fixed value, std::int64_t share) {  // of 65536
    return Fixed::fromRaw(static_cast<std::int32_t>((value.raw() * share) >> 16));
}

// Drag makes `top` the speed at which a flyer that accelerates every tick gets no faster. What it has beyond
// its brake rate goes where the nose points: it slides through a turn at first, then follows it.
void dragAndSlide(Unit& unit, Fixed top, Fixed thrust) {
    RetailFlightVector& v = unit.flight.velocity;
    // With a thrust of 0.5 and a top of 10 a twentieth is lost each tick; at speed 10 that is 0.5,
    // just what the engine adds. The caller keeps thrust at or below top, and top above zero, or
    // the share would turn negative or the division fail.
    const std::int64_t kept = 65536 - (std::int64_t{thrust.raw()} << 16) / top.raw();
    v.x = scaled(v.x, kept);
    v.z = scaled(v.z, kept);

    const auto speed = static_cast<float>(lengthOf(v.x.raw(), v.z.raw()) * unitsPerRaw);
    const auto brake = unit.type->brakeRate.toFloat();
    if (speed <= brake) return;
    // At speed 8 with a brake rate of 2 a quarter of the old velocity is held, which has length 2,
    // and the other 6 go along the nose.
    const std::int64_t held = toInt32(double{brake} / speed * 65536.0);
    const std::int64_t turned = toInt32((double{speed} - brake) * 65536.0);
    const auto back = static_cast<Bam>(unit.heading + 0x8000);
    const auto along = [&](std::int32_t share) {
        return Fixed::fromRaw(static_cast<std::int32_t>((share * turned + 4096) >> 13));
    };
    // `back` is the heading turned by half a circle, so taking this part away pushes the flyer
    // forwards.
    v.x = scaled(v.x, held) - along(sinTable(back));
    v.z = scaled(v.z, held) - along(cosTable(back));
}

// Goes for the speed from which constant braking brings the flyer to rest at its target, or beside it when
// the target moves; the step towards that speed is as long as its engine allows.
void accelerate(RetailFlightVector& v, const RetailFlightSteer& steer, double awayX, double awayZ,
                Fixed thrust) {
    const double force = thrust.toFloat();
    // Distance times pull is the wished speed: a force of 0.5 over 100 map units gives 10, and
    // braking by 0.5 from 10 takes just those 100. Below 8 map units the pull stays the same, so
    // the wish shrinks evenly to nothing and there is no division by zero at the target.
    const double pull = std::sqrt(2 * force / std::max(8.0, lengthOf(awayX, awayZ) * unitsPerRaw));
    const double wishX = awayX * -pull * unitsPerRaw - (v.x - steer.targetMotion.x).toDouble();
    const double wishZ = awayZ * -pull * unitsPerRaw - (v.z - steer.targetMotion.z).toDouble();
    const double wish = lengthOf(wishX, wishZ), share = force < wish ? force / wish : 1.0;
    // Where the numbers are rounded is part of the rule: every bit of a flight path follows from it.
    const double changeX = static_cast<float>(wishX) * share;
    const double changeZ = static_cast<float>(static_cast<float>(wishZ) * share);
    v.x += Fixed::fromRaw(toInt32(changeX * 65536.0));
    v.z += Fixed::fromRaw(toInt32(changeZ * 65536.0));
}

// Down at a quarter of the flyer's speed, and twice as fast where it is nearly over its target.
Fixed climb(const Unit& unit, Fixed above, Fixed awayX, Fixed awayZ) {
    // `unit.speed` is still that of the last tick. At speed 8 the rate is 2; with 40 to sink, the
    // steep zone reaches 10 map units to either side, and there the flyer sinks by 4. Up or down,
    // the step is cut so that it does not pass the wished height.
    const std::int32_t rate = std::max(unit.speed.raw() >> 2, 65536);
    if (above <= Fixed())
        return Fixed::fromRaw(
            static_cast<std::int32_t>(std::min<std::int64_t>(rate, -std::int64_t{above.raw()})));
    const std::int32_t slope = above.raw() >> 2;
    const bool steep =
        std::abs(std::int64_t{awayX.raw()}) < slope && std::abs(std::int64_t{awayZ.raw()}) < slope;
    return -Fixed::fromRaw(
        static_cast<std::int32_t>(std::min<std::int64_t>(std::int64_t{rate} * (steep ? 2 : 1), above.raw())));
}

std::int32_t flightGround(const World& world, const Unit& unit) {
    const Terrain& terrain = world.terrain;
    if (terrain.flightHeights.empty()) return 0;
    // A part block at the edge counts as a whole one: 100 cells need 13 columns. A flyer beyond
    // the border takes the height of the nearest block within.
    const std::int32_t columns = (terrain.mapWidth + 7) / 8, rows = (terrain.mapHeight + 7) / 8;
    const std::int32_t x = std::clamp(unit.flight.flightBlockX, 0, columns - 1),
                       z = std::clamp(unit.flight.flightBlockZ, 0, rows - 1);
    return terrain.flightHeights[static_cast<std::size_t>(z * columns + x)];
}

// An escort has to catch up with its station, so the pace of its formation binds only those without one.
Fixed speedLimit(const World& world, const Unit& unit, const RirozoFlightStation* station) {
    Fixed cap = unit.maxSpeed;
    if (station && station->capSpeed) cap = station->speedCap;
    if (!station && world.movement.speedCapUnit == unit.id) cap = world.movement.speedCap;
    // The lower bound of one raw step keeps the division in `dragAndSlide` defined. The upper one
    // lets a station slow an escort, but not hurry it past its own speed.
    return std::clamp(cap, Fixed::fromRaw(1), unit.maxSpeed);
}

}  // namespace

const RirozoFlightStation* rirozoFlightStation(const World& world, const Unit& unit) {
    if (!world.movement.rirozoStationsReady) return nullptr;
    const auto& stations = world.movement.rirozoFlightStations;
    // The stations lie in the order of the roster, so the unit has to be the one stored there; a
    // copy would give a meaningless place.
    const auto place = static_cast<std::size_t>(&unit - world.roster.units.data());
    return place < stations.size() && stations[place].valid ? &stations[place] : nullptr;
}

RetailFlightVector positionOf(const Unit& unit) { return {unit.x, unit.flightHeight, unit.z}; }

bool accepts(const RetailFlightGoal& goal, const RetailFlightVector& at) {
    // With a tolerance the height does not count, and a distance equal to the radius is still
    // outside, so a radius of 0 cannot be reached. Otherwise the flyer has to be within half a map
    // unit, and for an exact height within one unit of that too.
    const double away = lengthOf(at.x.toDouble() - goal.x.toDouble(), at.z.toDouble() - goal.z.toDouble());
    if (goal.flags & RetailFlightGoal::WithinTolerance) return away < goal.radius;
    if (away > 0.5) return false;
    return !(goal.flags & RetailFlightGoal::ExactHeight) ||
           std::abs(std::int64_t{at.height.raw()} - goal.y.raw()) <= 65536;
}

std::int32_t cruiseAltitude(const World& world, const Unit& unit) {
    return flightGround(world, unit) + unit.type->cruiseAlt;
}

// A flyer that cruises at 600 comes down to 511 near a goal that names no height of its own.
Fixed nearHeight(std::int32_t altitude) { return Fixed::fromInt(std::min(altitude, highestGoal)); }

RetailFlightVector runPoint(const RetailFlightVector& from, Bam heading, std::int32_t distance) {
    const std::int64_t length = Fixed::fromInt(distance).raw();
    const auto back = [&](Fixed start, std::int32_t share) {
        return start - Fixed::fromRaw(saturate32((share * length) >> 13));
    };
    return {back(from.x, sinTable(heading)), from.height, back(from.z, cosTable(heading))};
}

RetailFlightGoal passBy(const RetailFlightVector& point, std::int32_t radius) {
    return {.x = point.x,
            .y = point.height,
            .z = point.z,
            .flags = RetailFlightGoal::PointGoal | RetailFlightGoal::WithinTolerance,
            .radius = static_cast<std::int16_t>(std::clamp(radius, 0, 32767))};
}

RetailFlightGoal exactly(const RetailFlightVector& point) {
    return {.x = point.x,
            .y = point.height,
            .z = point.z,
            .flags = RetailFlightGoal::PointGoal | RetailFlightGoal::ExactHeight};
}

bool isOffMap(const World& world, const Unit& unit) {
    const CellRect cells = footprintOf(unit);
    return cells.x < 0 || cells.z < 0 || cells.x + cells.width >= world.terrain.mapWidth ||
           cells.z + cells.height >= world.terrain.mapHeight;
}

RetailFlightGoal backToMap(const World& world, const Unit& unit) {
    // The middle of what a player can see of the map.
    const Fixed middleX = Fixed::fromInt((world.terrain.mapWidth - 2) * 8),
                middleZ = Fixed::fromInt((world.terrain.mapHeight - 8) * 8);
    // The direction leads from the middle to the flyer and `runPoint` goes back along it, so the
    // goal lies 800 map units inwards.
    const Bam outward = retailDirection((unit.x - middleX).raw(), (unit.z - middleZ).raw());
    return passBy(runPoint(positionOf(unit), outward, 800), 128);
}

void steer(Unit& unit, const Course& course) {
    constexpr std::uint64_t descent = 160 << 16, arrival = 320 << 16, overhead = 16 << 16;
    RetailFlightSteer& steer = unit.flight.flightSteer;
    const std::int64_t awayX = (unit.x - course.point.x).raw(), awayZ = (unit.z - course.point.z).raw();
    const std::uint64_t away = isqrt64(static_cast<std::uint64_t>(awayX * awayX + awayZ * awayZ));
    // Has to come before the new target is stored. The motion is that from one call to the next,
    // so a flyer steered once a tick gets the target's speed per tick.
    steer.targetMotion = change(steer.target, course.point);
    steer.target = course.point;
    if (away > descent) steer.target.height = course.cruiseHeight;
    if (course.arriveHeading && away <= arrival) {
        steer.heading = *course.arriveHeading;
    } else if (away > overhead) {  // nearer it would turn about a point under its feet
        steer.heading = retailDirection(awayX, awayZ);
    }
}

void leanInTurn(const World& world, Unit& unit, const RetailFlightVector& velocityChange) {
    auto& sum = unit.flight.attitudeSum;
    const std::array changes{velocityChange.x, velocityChange.height, velocityChange.z};
    for (std::size_t i = 0; i < sum.size(); ++i)  // a twentieth fades each tick
        sum[i] = static_cast<std::int32_t>((std::int64_t{sum[i]} * 62259) >> 16) + changes[i].raw();
    std::int32_t aside = sum[0], ahead = sum[2];
    if (const auto back = static_cast<Bam>(unit.heading + 0x8000); back != 0)
        retailRotatePair(aside, ahead, back);
    // Against the weight of the body over twenty ticks: a force sideways tilts it that far.
    const std::int32_t weight = toInt32(world.rules.gravityPerTick * (65536.0 / 3277));
    const auto lean = [&](Fixed scale) {
        return static_cast<std::int16_t>(retailDirection((-std::int64_t{aside} * scale.raw()) >> 16, weight));
    };
    unit.motion.roll = lean(unit.type->bankScale);
    unit.motion.pitch = lean(unit.type->pitchScale);
}

// Height, heading and lean stay as they are, so the flyer hangs where it is.
void stopInAir(Unit& unit) {
    unit.flight.velocity = {};
    unit.speed = Fixed();
}

void tickFlightBody(World& world, Unit& unit) {
    if (unit.maxSpeed <= Fixed()) return stopInAir(unit);
    const UnitType& type = *unit.type;
    const RetailFlightSteer& steer = unit.flight.flightSteer;
    RetailFlightVector& v = unit.flight.velocity;
    // Taken before the drag, so that the lean answers to the whole change of this tick.
    const RetailFlightVector before = v;
    const RirozoFlightStation* const station = rirozoFlightStation(world, unit);
    const Fixed top = speedLimit(world, unit, station), thrust = std::min(type.acceleration, top);
    const Fixed awayX = unit.x - steer.target.x, awayZ = unit.z - steer.target.z;

    dragAndSlide(unit, top, thrust);
    v.height = climb(unit, unit.flightHeight - steer.target.height, awayX, awayZ);
    accelerate(v, steer, awayX.raw(), awayZ.raw(), thrust);

    const bool waits = station && v.x == Fixed() && v.z == Fixed();
    // The steering heading points from the target back to the flyer, hence the half turn. The cast
    // to 16 bits picks the shorter way round: from 0xF000 with a steering heading of 0x9000 it
    // gives 0x2000 across zero, not 0xE000 the other way. An escort at rest does not turn.
    unit.motion.turnDelta = waits ? 0 : static_cast<std::int16_t>(steer.heading - unit.heading - 0x8000);
    unit.heading =
        static_cast<Bam>(unit.heading + std::clamp(unit.motion.turnDelta, -type.turnRate, type.turnRate));
    leanInTurn(world, unit, change(before, v));
    const double x = v.x.raw(), height = v.height.raw(), z = v.z.raw();
    unit.speed = Fixed::fromRaw(toInt32(std::sqrt(z * z + height * height + x * x)));

    const CellRect left = footprintOf(type, unit.x, unit.z);
    unit.x += v.x;
    unit.z += v.z;
    unit.flightHeight += v.height;
    // The footprint is in whole cells, so the grid is stamped again only when the body covers
    // other ones.
    if (footprintOf(type, unit.x, unit.z) == left) return;
    noteBlock(unit);
    air_grid::stampAirOccupant(world, unit);
}

void changeFlightState(World& world, Unit& unit, std::uint8_t state) {
    require(unit.type->canFly, "a unit takes off or lands that cannot fly");
    // The flights call this in each tick. Without the return the target would be set back to the
    // flyer's own place each time, and its motion would come out as the whole way to the goal.
    if (unit.flightState == state) return;
    unit.flight.landingCount += unit.flightState == flight_state::airborne && state == flight_state::onGround;
    unit.flightState = state;
    groundUnstamp(world, unit);
    groundStamp(world, unit);
    air_grid::stampAirOccupant(world, unit);
    noteBlock(unit);
    // Or its first goal would look like one that has just moved here from where it last flew.
    unit.flight.flightSteer.target = positionOf(unit);
}

// This leaves `flightState` alone; `changeFlightState` sets it. Take-offs are counted here,
// landings there.
void beginFlight(World& world, Unit& unit) {
    switchScriptEdge(world, unit, true);
    notifyUnitScript(world, unit, "BeginFlight");
    ++unit.flight.takeoffCount;
}

}  // namespace vh::sim::flight
