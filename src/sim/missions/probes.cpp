#include "sim/missions/probes.h"

#include "sim/ground/steering.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <cstdlib>

namespace vh::sim::missions {
namespace {

constexpr int roughGrade = 4;  // Lower grades are closed or taken.

bool isShip(const Unit& unit) { return unit.type->moveKind == MoveKind::Naval; }

bool isExplored(const World& world, const Unit& unit, Fixed x, Fixed z) {
    const std::int32_t columns = world.terrain.mapWidth / 2, rows = world.terrain.mapHeight / 2;
    const SightCell cell = sightCellAt(x, z - Fixed::fromInt(unit.groundHeight.floorInt() / 2));
    if (cell.x < 0 || cell.z < 0 || cell.x >= columns || cell.z >= rows) return false;
    const auto& explored = world.sight.exploredPlane;
    return explored.empty() ||
           (explored[static_cast<std::size_t>(cell.z * columns + cell.x)] >> unit.owner & 1) != 0;
}

// Ships slow down by a third for shallows and unknown waters in sight, and by two for a shore close ahead.
std::uint8_t speedStepOf(const World& world, const Unit& ship) {
    constexpr std::int32_t closeAhead = 160;  // map units
    const UnitType& type = *ship.type;
    const std::int32_t reach =
        static_cast<std::int16_t>(type.sightDistance * (world.rules.doubleSight ? 2 : 1)) +
        (type.footprintX + 1) * cellSize;
    const GroundStep step = retailGroundStep(static_cast<Bam>(ship.heading), Fixed::fromInt(16));
    Fixed x = ship.x, z = ship.z;
    for (std::int32_t travelled = 0; travelled < reach; travelled += 16) {
        x += step.dx;
        z += step.dz;
        const CellRect body = footprintOf(type, x, z);
        const int grade = groundScore(world, ship, {body.x, body.z});
        if (grade < roughGrade && travelled <= closeAhead) return 2;
        if (grade <= roughGrade || !isExplored(world, ship, x, z)) return 1;
    }
    return 0;
}

bool isHemmedIn(const World& world, const Unit& unit) {
    const CellRect body = footprintOf(unit);
    const SearchBodyRect bodies(world, {body.x - 1, body.z - 1, body.width + 2, body.height + 2});
    for (Cell cell{body.x - 1, 0}; cell.x <= body.x + 1; ++cell.x)
        for (cell.z = body.z - 1; cell.z <= body.z + 1; ++cell.z)
            if (cell != Cell{body.x, body.z} &&
                (isShip(unit) ? groundScore(world, unit, cell) : cellScore(world, unit, cell, bodies)) <
                    roughGrade)
                return true;
    return false;
}

// A leg is of no more use when the unit is nearly at its end, or is better placed for the next one.
bool canSkipLeg(const Unit& unit) {
    constexpr std::int64_t atEnd = 32, tooFar = 144;  // map units
    const Order &leg = unit.orders[0], &next = unit.orders[1];
    const std::int64_t awaySq = distanceSq(unit.x, unit.z, leg.x, leg.z);
    if ((leg.x == next.x && leg.z == next.z) || awaySq >= tooFar * tooFar) return false;
    if (awaySq < atEnd * atEnd || (isShip(unit) && unit.motion.speedStep == 0)) return true;

    const RetailSteeringPoint here{unit.x, unit.z}, end{leg.x, leg.z};
    const std::int64_t offLeg =
        leg.segmentStarted ? retailLineDistance(here, {leg.segmentX, leg.segmentZ}, end) : 0;
    const std::int64_t offNext = retailLineDistance(here, end, {next.x, next.z});
    const auto turnTo = [&](const Order& order) {
        return std::abs(static_cast<std::int16_t>(
            retailDirection((order.x - unit.x).raw(), (order.z - unit.z).raw()) - unit.heading));
    };
    // The nimbler the unit, the less it minds the turn to the next leg.
    const std::int64_t turnRate = std::int64_t{unit.type->turnRate} * terrainFactor(unit).raw() / 65536;
    const std::int32_t toLeg = turnTo(leg) * (isShip(unit) ? 5 : 1);
    const std::int32_t toNext = turnRate >= 1000 ? 0 : turnTo(next) / (turnRate >= 500 ? 2 : 1);
    return (offLeg >= offNext && toLeg >= toNext) || (2 * offLeg >= offNext && toLeg >= 2 * toNext);
}

}  // namespace

void probeAhead(World& world, Unit& unit) {
    UnitMotion& motion = unit.motion;
    if (world.clock.tick < motion.nextProbeTick) return;
    motion.speedStep = isShip(unit) ? speedStepOf(world, unit) : 0;
    motion.nextProbeTick =
        world.clock.tick + static_cast<std::uint32_t>(unit.type->stepTicks * (1 + motion.speedStep));
    motion.shortLead = isHemmedIn(world, unit);
    if (motion.blockedSteps > 0) return;  // Its route leads round somebody, and a short cut would not.
    while (!motion.shortLead && unit.orders.size() > 1 && !unit.orders.front().base && canSkipLeg(unit))
        unit.orders.erase(unit.orders.begin());
}

}  // namespace vh::sim::missions
