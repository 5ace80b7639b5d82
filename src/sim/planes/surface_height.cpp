#include "sim/planes/surface_height.h"

#include "sim/core/cells.h"
#include "sim/core/prefetch.h"
#include "sim/core/rotation.h"
#include "sim/core/trig.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace vh::sim {

namespace {

// A hovering body bobs by up to two height units, the less the faster it goes, and comes to rest within two
// seconds after its last step.
std::int32_t waveHeight(const World& world, const Unit& unit) {
    const std::int64_t half = topSpeedHere(unit) / 2;
    std::int64_t height = 2;
    if (half != 0) height -= (std::min<std::int64_t>(half, unit.speed.raw()) * 65536 / half) >> 15;
    const auto rested = static_cast<std::int64_t>(std::min(60u, world.clock.tick - unit.motion.lastStepTick));
    return static_cast<std::int32_t>(height - rested * height / 60);
}

}  // namespace

Fixed surfaceHeight(const World& world, const Unit& unit, std::uint32_t phase, std::int16_t* pitch,
                    std::int16_t* roll) {
    const Fixed present = unit.groundHeight;
    const UnitType* const type = unit.type;
    if (!type || type->canFly || world.terrain.heights.empty()) return present;

    const std::int32_t sea = world.terrain.seaLevel & 0xFF;
    const std::int32_t afloat = sea - (type->waterline & 0xFF);
    const auto ground = [&](Fixed x, Fixed z) { return groundHeightAt(world.terrain, x, z); };
    if (type->upright) {
        const std::int32_t here = ground(unit.x, unit.z);
        return Fixed::fromInt(type->canHover ? std::max(afloat, here) : here);
    }
    if (type->floater) return Fixed::fromInt(afloat);
    if (type->maxVelocity <= Fixed()) return Fixed::fromInt(ground(unit.x, unit.z));
    if (!type->hasGroundSupport) return present;

    std::array<std::int32_t, 4> corners{};
    const auto& support = type->groundSupport;
    const bool bobs = type->canHover && unit.alive();
    const std::int32_t wave = bobs ? waveHeight(world, unit) : 0;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        auto [x, z] = support[i];
        retailRotatePair(x, z, static_cast<Bam>(unit.heading - 0x8000));
        corners[i] = ground(unit.x + Fixed::fromRaw(x), unit.z - Fixed::fromRaw(z));
        if (corners[i] < 0) return present;
        if (!bobs) continue;
        const auto angle = static_cast<Bam>(phase * 2048 + unit.motion.randomPhase + 0x4000 * (i + 1));
        corners[i] = std::max(sea, corners[i]) + ((sinTable(angle) * wave + 4096) >> 13);
    }

    const std::int32_t front = (corners[0] + corners[1]) / 2, back = (corners[2] + corners[3]) / 2;
    const auto lean = [](std::int32_t rise, std::int32_t from, std::int32_t to, Fixed scale) {
        const std::int64_t length = std::abs(std::int64_t{from} - to) >> 16;
        return static_cast<std::int16_t>(retailDirection(rise, length * scale.raw() / 65536));
    };
    if (pitch) *pitch = lean(back - front, support[0][1], support[3][1], type->pitchScale);
    if (roll) *roll = lean(corners[0] - corners[1], support[0][0], support[1][0], type->bankScale);
    return Fixed::fromRaw((front + back) / 2 * 65536 | (present.raw() & 0xFFFF));
}

void prefetchSurface(const World& world, const Unit& unit) {
    const Terrain& terrain = world.terrain;
    if (unit.flightState == flight_state::airborne || terrain.heights.empty()) return;
    prefetch(&retailRotationCoefficients(static_cast<Bam>(unit.heading - 0x8000)));
    const Cell cell = cellAt(unit.x, unit.z);
    const std::int32_t x = std::clamp(cell.x, 0, terrain.mapWidth - 1);
    for (std::int32_t z = std::max(cell.z - 1, 0); z < std::min(cell.z + 3, terrain.mapHeight); ++z)
        prefetch(terrain.heights.data() + z * terrain.mapWidth + x);
}

void settleOnSurface(const World& world, Unit& unit) {
    unit.groundHeight = surfaceHeight(world, unit, world.clock.tick, &unit.motion.pitch, &unit.motion.roll);
}

}  // namespace vh::sim
