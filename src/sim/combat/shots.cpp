#include "sim/combat/shots.h"

#include "sim/combat/aiming.h"
#include "sim/combat/collision.h"
#include "sim/combat/firing.h"
#include "sim/combat/flight_rules.h"
#include "sim/combat/hits.h"
#include "sim/core/trig.h"
#include "sim/planes/bodies.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/piece_points.h"
#include "sim/world/world.h"

#include <algorithm>
#include <limits>

namespace vh::sim::combat {
namespace {

// A battle of ten thousand units has some hundreds in the air. A weapon file can ask for shots without end,
// until no machine that plays the match has memory left: then the oldest give way.
constexpr std::size_t mostInFlight = 1 << 16;

// ---------------------------------------------------------------------------------------------------------
// Bursts

std::int32_t drawAround(World& world, std::int32_t spread) {
    return spread == 0 ? 0 : world.gameRand(spread) - spread / 2;
}

void fireAgain(World& world, const WeaponBurst& burst, const Weapon& weapon) {
    const Unit* target = world.unit(burst.targetId);
    if (target && (!target->alive() || !target->type)) target = nullptr;
    const auto spray = static_cast<std::int16_t>(drawAround(world, weapon.sprayAngle));
    fire(world, *world.unit(burst.unitId),
         {.unit = target, .point = {burst.targetX, burst.targetY, burst.targetZ}}, burst.slot, true,
         {.headingAdd = spray, .free = true});
}

std::uint32_t flightTicks(const Projectile& shot) {
    if (shot.weapon->weaponTimer != 0) return shot.weapon->weaponTimer;
    if (shot.speed <= Fixed()) return 0;
    constexpr std::uint64_t beyond = 16;  // map units
    const std::int64_t way = distanceSq(shot.launchX, shot.launchZ, shot.aimX, shot.aimZ);
    return static_cast<std::uint32_t>((isqrt64(static_cast<std::uint64_t>(way)) + beyond) * 65536 /
                                      static_cast<std::uint64_t>(shot.speed.raw()));
}

// The next copy flies along another line.
void spray(World& world, Projectile& shot) {
    const std::int32_t aside = drawAround(world, shot.weapon->sprayAngle);
    const auto [vx, vy, vz] = vhShotVelocity(static_cast<Bam>(shot.steerHeading + aside), shot.steerPitch,
                                             shot.weapon->weaponVelocity);
    shot.vx = vx;
    shot.vz = vz;
}

// Fast bursts leave the muzzle by twos, between which the gun does not move.
void repeatShot(World& world, WeaponBurst& burst) {
    Projectile& shot = burst.shot;
    const std::uint32_t now = world.clock.tick;
    if (burst.interval > 4 || burst.shotsLeft % 2 != 0) {
        const Point3 muzzle = unitPiecePoint(world, *world.unit(burst.unitId), burst.launchPiece);
        shot.x = muzzle[0];
        shot.y = muzzle[1];
        shot.z = muzzle[2];
    }
    const std::int32_t decay = drawAround(world, shot.weapon->randomDecay);
    const std::uint32_t ticks = flightTicks(shot) + static_cast<std::uint32_t>(decay);

    Projectile& copy = world.combat.projectiles.emplace_back(shot);
    copy.birthTick = now + 1;
    copy.emitTick = static_cast<std::int32_t>(now);
    copy.serial = ++world.combat.shotSerial;
    copy.endTick = now + ticks;
    if (shot.vhLineOfSight || shot.vhSelfProp) copy.flightTicks = static_cast<std::int32_t>(ticks);
    else if (!shot.vhBallistic) ++copy.endTick;
    if (shot.weapon->sprayAngle != 0) spray(world, shot);
}

void tickWeaponBursts(World& world) {
    std::vector<WeaponBurst>& bursts = world.combat.weaponBursts;
    const auto isOver = [&](const WeaponBurst& burst) {
        const Unit* const unit = world.unit(burst.unitId);
        return !unit || !unit->alive() || !unit->type || burst.shotsLeft == 0 ||
               static_cast<std::size_t>(burst.slot) >= unit->type->weapons.size();
    };
    for (std::size_t i = 0; i + mostInFlight < bursts.size(); ++i) bursts[i].shotsLeft = 0;
    std::erase_if(bursts, isOver);
    for (std::size_t i = 0; i < bursts.size(); ++i) {
        if (bursts[i].nextTick > world.clock.tick) continue;
        WeaponBurst burst = bursts[i];  // firing may add others
        if (burst.repeatsShot) {
            repeatShot(world, burst);
        } else {
            fireAgain(world, burst,
                      world.unit(burst.unitId)->type->weapons[static_cast<std::size_t>(burst.slot)]);
        }
        --burst.shotsLeft;
        burst.nextTick = world.clock.tick + burst.interval;
        bursts[i] = burst;
    }
}

// ---------------------------------------------------------------------------------------------------------
// The end of plain shots

// A bomb finds somebody even when it comes down beside him.
Unit* nearestEnemy(World& world, const Projectile& bomb) {
    constexpr std::int32_t reach = 40 / cellSize + 1;  // cells
    const Cell cell = cellAt(bomb.flatX, bomb.flatZ);
    const CellRect around{cell.x - reach, cell.z - reach, 2 * reach + 1, 2 * reach + 1};
    const SearchBodyRect bodies(world, around);
    const Unit* nearest = nullptr;
    std::int64_t best = std::numeric_limits<std::int64_t>::max();
    for (std::int32_t z = around.z; z < around.z + around.height; ++z)
        for (std::int32_t x = around.x; x < around.x + around.width; ++x) {
            const Unit* const unit = bodies.at({x, z});
            if (!unit || world.allied(unit->owner, bomb.ownerPlayer)) continue;
            const std::int64_t distance = distanceSq(unit->x, unit->z, bomb.flatX, bomb.flatZ);
            if (distance >= best) continue;
            best = distance;
            nearest = unit;
        }
    return nearest ? world.unit(nearest->id) : nullptr;
}

void expire(World& world, const Projectile& shot) {
    const Weapon& weapon = *shot.weapon;
    const bool isBomb = weapon.guidanceKind == guidance_kind::falls;
    const bool bursts = weapon.guidanceKind == guidance_kind::none && !weapon.has(WeaponFlag::BeamWeapon) &&
                        weapon.areaOfEffect > 0;
    if (!isBomb && !bursts) return;
    const Fixed ground = Fixed::fromInt(groundHeightAt(world.terrain, shot.flatX, shot.flatZ));
    applyHit(world, {.weapon = &weapon,
                     .x = shot.flatX.toFloat(),
                     .z = shot.flatZ.toFloat(),
                     .ownerPlayer = shot.ownerPlayer,
                     .shooterId = shot.shooterId,
                     .struck = isBomb ? nearestEnemy(world, shot) : nullptr,
                     .point = Point3{shot.flatX, ground, shot.flatZ},
                     .slot = shot.slot});
}

}  // namespace

void tickProjectiles(World& world) {
    tickWeaponBursts(world);
    std::vector<Projectile>& shots = world.combat.projectiles;
    // Each flies over ground of its own, which no cache holds.
    constexpr std::size_t shotsOfLoad = 4;
    for (std::size_t i = 0; i < shots.size(); ++i) {
        if (i + shotsOfLoad < shots.size()) {
            const Projectile& later = shots[i + shotsOfLoad];
            prefetchCollision(world, later.x + later.vx, later.z + later.vz);
        }
        flyShot(world, shots[i]);
    }
    for (std::size_t i = 0; i + mostInFlight < shots.size(); ++i) {
        shots[i].done = true;
        shots[i].life = 0;
    }
    for (const Projectile& shot : shots)
        if (!shot.done && shot.life < 1 && shot.weapon) expire(world, shot);
    std::erase_if(shots, [](const Projectile& shot) { return shot.life < 1; });
}

const Projectile* shotBySerial(const World& world, std::uint32_t serial) {
    if (serial == 0) return nullptr;
    const std::vector<Projectile>& shots = world.combat.projectiles;
    const auto found = std::ranges::find(shots, serial, &Projectile::serial);
    return found != shots.end() && !found->done && found->life > 0 ? &*found : nullptr;
}

}  // namespace vh::sim::combat
