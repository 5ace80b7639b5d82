#pragma once

#include "sim/world/tick_output.h"
#include "sim/world/unit.h"

#include <cstdint>
#include <optional>

// What a shot does where it ends, and what those do who were hit.
namespace vh::sim {

class World;
struct Weapon;

namespace combat {

constexpr std::int32_t fatalDamage = 30000;  // neither armour nor experience saves from it

// What a unit remembers of its last damage.
namespace damage_kind {
constexpr std::uint8_t weapon = 1, paralyser = 2, selfDestruct = 3, reclaimed = 5, carrierLost = 6,
                       water = 10, script = 11;
}

struct Impact {
    const Weapon* weapon = nullptr;
    float x = 0, z = 0;
    std::int32_t ownerPlayer = 0, shooterId = 0;
    Unit* struck = nullptr;
    std::optional<Point3> point{}, blastPoint{};  // where it is shown, and where it works when that differs
    std::int32_t slot = -1;                       // of the shooter
    std::int32_t sourceUnit = 0;                  // its own remains are spared
};
void applyHit(World& world, const Impact& impact);

void vhDamageRecord(World& world, Unit* attacker, Unit& victim, std::int32_t amount, std::uint8_t kind);
bool selfDestructHit(World& world, Unit& unit);

// A shot at the target ended here. Units learn from it whether they can hit from where they stand.
void noteShotImpact(World& world, std::int32_t shooterId, std::int32_t targetId, const Weapon& weapon,
                    const Point3& point, std::int32_t hitUnitId, Fixed targetHealthBefore);

void vhHitResponse(World& world, Unit& victim, Unit* attacker);

// Sets off the explosions of all units that have died in this tick.
void applyDeathBlasts(World& world);

}  // namespace combat
}  // namespace vh::sim
