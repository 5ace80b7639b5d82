/*
 * Adds construction sparks to a unit's own emitter and tells its script when work starts and
 * stops. emitConstruction makes the emitter on first use, refreshes its size from the type and
 * adds at most one particle a call. Its randomness comes from a seed kept in the unit, so the
 * world's draws are untouched. workAnimOn ties the start and stop calls together.
 */
#include "sim/units/work_sparks.h"

#include "sim/core/random.h"
#include "sim/core/trig.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>

namespace vh::sim {
namespace {

// Round a unit that moves, but within the walls of a building.
Fixed radiusOf(const UnitType& type) {
    // Half the footprint, at 8 map units a square: 3 by 4 gives 24 and 32, so 40 for a unit that
    // moves and 24 for a building.
    const double x = type.footprintX * 8.0 * 65536.0, z = type.footprintZ * 8.0 * 65536.0;
    return Fixed::fromRaw(toInt32(type.bmCode != 0 ? std::sqrt(x * x + z * z) + 0.5 : std::min(x, z)));
}

}  // namespace

void emitConstruction(Unit& unit, SparkSide side) {
    const bool work = side == SparkSide::Work;
    ++unit.work.sparkCount[work ? 1 : 0];
    if (!unit.work.emitter) {
        unit.work.emitter.emplace();
        unit.work.sparkSeed = static_cast<std::uint32_t>(unit.id);
    }
    RetailConstructionEmitter& emitter = *unit.work.emitter;
    emitter.radius = radiusOf(*unit.type);
    emitter.height = Fixed::fromRaw(unit.type->modelTop);
    emitter.maxParticles =
        static_cast<std::uint32_t>(emitter.radius.floorInt() / (unit.type->bmCode == 1 ? 4 : 1));
    // A full emitter adds nothing and draws nothing, though the request was counted above.
    if (emitter.particles.size() >= emitter.maxParticles) return;

    const auto angle = static_cast<Bam>(2 * crtRand(unit.work.sparkSeed));
    const std::int32_t draw = crtRand(unit.work.sparkSeed);
    // Centres the draw on zero: 1 gives 4, and crtRandRange - 1 gives -4.
    const std::int32_t spread = 4 * (draw < crtRandRange / 2 ? draw : draw - crtRandRange);
    const auto along = [&](std::int32_t part) {
        return static_cast<std::int32_t>(-((std::int64_t{emitter.radius.raw()} * part + 4096) >> 13));
    };
    const std::int32_t rise = spread + (2 << 16);
    emitter.particles.push_back({.offsetX = along(sinTable(angle)),
                                 .offsetY = work ? 0 : emitter.height.raw(),
                                 .offsetZ = along(cosTable(angle)),
                                 .rise = work ? rise : -rise,
                                 .baseY = work ? (heightOf(unit) + emitter.height).raw() : 0});
}

void startWorkAnimation(World& world, Unit& unit, Fixed x, Fixed z) {
    setSlotsManual(world, unit, working);
    if (std::exchange(unit.work.workAnimOn, true)) return;
    const Bam fromWork = retailDirection((unit.x - x).raw(), (unit.z - z).raw());
    notifyUnitScript(world, unit, "StartBuilding", static_cast<Bam>(fromWork - unit.heading - 0x8000));
}

void stopWorkAnimation(World& world, Unit& unit) {
    unit.work.hoverWorkTarget = 0;
    unit.work.hoverGoal.reset();
    // Only a stop that follows a start reaches the script.
    if (std::exchange(unit.work.workAnimOn, false)) notifyUnitScript(world, unit, "StopBuilding");
}

}  // namespace vh::sim
