#include "sim/planes/ground_speed.h"

#include "sim/core/cells.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim {
namespace {

constexpr std::int64_t one = 65536;

std::int64_t slopeFactor(std::int16_t pitch) {
    const std::int64_t steps = std::clamp(pitch >> 11, -5, 5);
    if (steps == -5) return one / 4;
    if (steps < -1) return (steps * 0xF0000 + 0x730000) / 100;
    if (steps <= 0) return one;
    return steps < 4 ? (0x640000 - steps * 0x190000) / 100 : (0x280000 - steps * 0x50000) / 100;
}

bool wades(const World& world, const Unit& unit) {
    return world.rules.pathfindingMode != PathfindingMode::Rirozo && !unit.type->canHover &&
           !unit.type->floater && !world.terrain.heights.empty() &&
           groundHeightAt(world.terrain, unit.x, unit.z) < world.terrain.seaLevel;
}

}  // namespace

Fixed retailGroundPitchCap(Fixed speed, std::int16_t pitch) {
    return Fixed::fromRaw(static_cast<std::int32_t>(speed.raw() * slopeFactor(pitch) >> 16));
}

Fixed speedOnGround(const World& world, const Unit& unit, std::int64_t onPlains) {
    const auto speed = static_cast<std::int32_t>(onPlains * slopeFactor(unit.motion.pitch) >> 16);
    return Fixed::fromRaw(wades(world, unit) ? speed / 2 : speed);
}

std::uint32_t ticksPerCell(const World& world, const Unit& unit) {
    constexpr std::int32_t slowest = 1 << 12;  // A sixteenth of a map unit per tick: it hardly moves at all.
    const std::int32_t speed = speedOnGround(world, unit, unit.maxSpeed.raw()).raw();
    return static_cast<std::uint32_t>((cellSize << 16) / std::max(speed, slowest));
}

}  // namespace vh::sim
