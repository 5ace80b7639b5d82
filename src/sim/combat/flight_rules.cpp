/*
 * Moves one shot through one tick and settles what it meets. flyShot picks the routine by the
 * flags of the shot; that routine changes position and velocity, asks for a collision, and then
 * ends the shot, explodes it or notes a miss. Shots with one of the vh flags live by the world
 * clock and their endTick, the plain ones by a life that is counted down. A shot that stops is
 * marked as ended before it explodes, since intercept goes through the same list of shots and
 * passes over ended ones.
 */
#include "sim/combat/flight_rules.h"

#include "sim/combat/aiming.h"
#include "sim/combat/collision.h"
#include "sim/combat/hits.h"
#include "sim/combat/shots.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace vh::sim::combat {
namespace {

Point3 positionOf(const Projectile& shot) { return {shot.x, shot.y, shot.z}; }

// Sets both marks, because flyShot and intercept each take either one as the end of a shot.
void end(Projectile& shot) {
    shot.done = true;
    shot.life = 0;
}

void advance(Projectile& shot) {
    shot.x += shot.vx;
    shot.y += shot.vy;
    shot.z += shot.vz;
}

// What draws the shot, and what explodes where it is, look at these.
void settle(const World& world, Projectile& shot) {
    shot.flatX = shot.x;
    shot.flatZ = shot.z;
    // Worked out from the clock rather than counted: a shot is 1 tick old on the tick of its
    // birth.
    shot.age = static_cast<std::int32_t>(world.clock.tick - shot.birthTick + 1);
}

void fall(const World& world, Projectile& shot) { shot.vy -= Fixed::fromRaw(world.rules.gravityPerTick); }

Collision meet(const World& world, Projectile& shot) {
    return collisionAt(world, positionOf(shot), shot.vy, *shot.weapon, shot.ownerPlayer);
}

// Flies this tick's way in steps between which no body fits, however small it is. What flies on through all
// that it hits strikes once a tick, and a bounce is worked out once.
Collision flyAlong(const World& world, Projectile& shot, const Point3& way) {
    constexpr std::int32_t step = 8;  // map units
    const std::int32_t length = std::max(std::abs(way[0].floorInt()), std::abs(way[2].floorInt()));
    const bool inOne = shot.weapon->has(WeaponFlag::NoExplode) || shot.weapon->has(WeaponFlag::GroundBounce);
    // A way of 20 units takes 20 / 8 + 1 = 3 steps. Height is left out, so a steep fall does not
    // add steps.
    const std::int32_t steps = inOne ? 1 : length / step + 1;
    const Point3 from = positionOf(shot);
    Collision met;
    for (std::int32_t i = 1; i <= steps && met.contact == Contact::Nothing; ++i) {
        const auto along = [&](std::size_t axis) {
            // Measured from the start each time, so rounding does not add up and the last step
            // ends exactly at the end of the way. After a contact the shot stays where it met
            // something.
            return from[axis] + Fixed::fromRaw(saturate32(std::int64_t{way[axis].raw()} * i / steps));
        };
        shot.x = along(0);
        shot.y = along(1);
        shot.z = along(2);
        met = meet(world, shot);
    }
    return met;
}

// Zero when the target no longer exists, so a report can still be made.
Fixed targetHealth(const World& world, const Projectile& shot) {
    const Unit* const target = world.unit(shot.targetId);
    return target ? target->health : Fixed();
}

void noteMiss(World& world, const Projectile& shot) {
    noteShotImpact(world, shot.shooterId, shot.targetId, *shot.weapon, positionOf(shot), 0,
                   targetHealth(world, shot));
}

void explode(World& world, const Projectile& shot, std::int32_t hitUnitId) {
    // Has to be read before applyHit, which may lower it; the report below needs the health from
    // before the hit.
    const Fixed healthBefore = targetHealth(world, shot);
    applyHit(world, {.weapon = shot.weapon,
                     .x = shot.x.toFloat(),
                     .z = shot.z.toFloat(),
                     .ownerPlayer = shot.ownerPlayer,
                     .shooterId = shot.shooterId,
                     .struck = world.unit(hitUnitId),
                     .point = positionOf(shot),
                     .slot = shot.slot});
    noteShotImpact(world, shot.shooterId, shot.targetId, *shot.weapon, positionOf(shot), hitUnitId,
                   healthBefore);
}

// An interceptor takes along every shot near it, and those that are interceptors do the same in turn.
void intercept(World& world, Projectile& first) {
    std::vector<const Projectile*> exploded{&first};
    // The index stays valid when push_back moves the list's storage, and centre refers to the shot
    // itself, not to an entry of the list.
    for (std::size_t i = 0; i < exploded.size(); ++i) {
        const Projectile& centre = *exploded[i];
        const std::int64_t radius = centre.weapon->areaOfEffect;
        if (!centre.weapon->has(WeaponFlag::Interceptor)) continue;
        for (Projectile& other : world.combat.projectiles) {
            if (other.done || other.life <= 0 || !other.weapon ||
                distanceSq(positionOf(other), positionOf(centre)) > radius * radius)
                continue;
            // Ending it first keeps a shot from being taken twice, which also makes the chain come
            // to a stop.
            end(other);
            settle(world, other);
            explode(world, other, 0);
            exploded.push_back(&other);
        }
    }
}

enum class Cause { Contact, Fuse };

// Some weapons fly on through what they hit, but nothing outlives its own fuse.
void burstVhShot(World& world, Projectile& shot, std::int32_t hitUnitId, Cause cause) {
    const bool intercepts = shot.weapon->has(WeaponFlag::Interceptor);
    if (cause == Cause::Fuse || intercepts || !shot.weapon->has(WeaponFlag::NoExplode)) end(shot);
    explode(world, shot, hitUnitId);
    if (intercepts) intercept(world, shot);
}

// ---------------------------------------------------------------------------------------------------------
// Lasers and beams

void tickVhLineOfSight(World& world, Projectile& shot) {
    const std::uint32_t now = world.clock.tick;
    // Tested before the move, so on its last tick the shot does not fly on or hit anything.
    if (now >= shot.endTick) {
        noteMiss(world, shot);
        return end(shot);
    }
    const Collision met = flyAlong(world, shot, {shot.vx, shot.vy, shot.vz});
    settle(world, shot);
    if (met.contact == Contact::Nothing) return;
    // The map edge stops even a shot that flies through what it hits.
    if (met.contact == Contact::MapEdge || !shot.weapon->has(WeaponFlag::NoExplode)) end(shot);
    if (met.contact == Contact::Hit) return explode(world, shot, met.unitId);
    noteMiss(world, shot);
}

// ---------------------------------------------------------------------------------------------------------
// Missiles, rockets, torpedoes

Point3 guidedTo(const World& world, const Projectile& shot) {
    const Point3 aim{shot.aimX, shot.aimY, shot.aimZ};
    if (shot.weapon->has(WeaponFlag::Cruise)) {
        constexpr std::int32_t cruiseHeight = 700;
        constexpr std::int64_t descent = 1024;  // from there on
        const std::int32_t ground =
            std::max(world.terrain.seaLevel, groundHeightAt(world.terrain, aim[0], aim[2]));
        // Flies level at cruiseHeight while farther off than descent, then heads for the ground or
        // the sea surface, whichever is higher.
        const bool cruises = distanceSq(positionOf(shot), aim) > descent * descent;
        return {aim[0], Fixed::fromInt(cruises ? cruiseHeight : ground), aim[2]};
    }
    if (const Projectile* const chased = shotBySerial(world, shot.chaseSerial)) return positionOf(*chased);
    const Unit* const target = world.unit(shot.targetId);
    if (target && target->type && target->alive() && target->health > Fixed())
        return {target->x, heightOf(*target), target->z};
    return aim;
}

// False when the shot has passed what it is after.
bool steer(const World& world, Projectile& shot) {
    constexpr std::int32_t behind = 27000;  // of 32768: almost straight back
    const ShotCourse course = straightCourse(positionOf(shot), guidedTo(world, shot));
    const auto turn = [&](Bam& now, Bam wanted) {
        // The cast to 16 bits picks the shorter way round: from 65000 to 500 the difference of
        // -64500 becomes 1036, a small turn forward.
        const std::int32_t left = static_cast<std::int16_t>(wanted - now), rate = shot.weapon->turnRate;
        if (std::abs(left) > behind && shot.weapon->has(WeaponFlag::BurnBlow)) return false;
        // A remainder smaller than the rate is taken in one go, or the shot would swing to and fro
        // around its course.
        now = std::abs(left) < rate ? wanted : static_cast<Bam>(left < 0 ? now - rate : now + rate);
        return true;
    };
    // When the heading says the target is behind, the pitch is left as it was.
    return turn(shot.steerHeading, course.heading) && turn(shot.steerPitch, course.pitch);
}

// False when it has to explode instead.
bool propel(const World& world, Projectile& shot) {
    const Weapon& weapon = *shot.weapon;
    // At or above the surface a water weapon has no drive: it drops with the level speed it has
    // and does not steer until it is under water.
    if (weapon.has(WeaponFlag::WaterWeapon) && shot.y.floorInt() >= world.terrain.seaLevel) {
        fall(world, shot);
        shot.steerPitch = 0;
        return true;
    }
    // Speeds up to the weapon's velocity at most; a shot that is already faster keeps its speed.
    if (shot.speed < weapon.weaponVelocity)
        shot.speed = std::min(shot.speed + weapon.weaponAcceleration, weapon.weaponVelocity);
    const bool steers = weapon.has(WeaponFlag::TwoPhase) ? shot.phaseTwo : weapon.has(WeaponFlag::Guidance);
    if (steers && !steer(world, shot)) return false;
    // Velocity is built anew from course and speed, so what gravity added during an earlier
    // unpowered tick is gone once the motor runs.
    const auto [vx, vy, vz] = vhShotVelocity(shot.steerHeading, shot.steerPitch, shot.speed);
    shot.vx = vx;
    shot.vy = vy;
    shot.vz = vz;
    return true;
}

// A two-phase shot gets a new endTick here and is powered again from then on, this time with
// steering. phaseTwo lets that happen once; after the second burn the shot just falls.
void burnOut(const World& world, Projectile& shot) {
    fall(world, shot);
    if (!shot.weapon->has(WeaponFlag::TwoPhase) || shot.phaseTwo) return;
    shot.phaseTwo = true;
    shot.endTick = world.clock.tick + shot.weapon->flightTime;
    // Without a target guidedTo falls back to the aim point, unless the shot chases another one.
    if (!shot.weapon->has(WeaponFlag::Tracks)) shot.targetId = 0;
}

void tickVhSelfProp(World& world, Projectile& shot) {
    const bool powered = world.clock.tick < shot.endTick;
    // False from propel means the target was passed. With the burn over, BurnBlow bursts the shot
    // at once, and burnOut is not reached.
    if (powered ? !propel(world, shot) : shot.weapon->has(WeaponFlag::BurnBlow))
        return burstVhShot(world, shot, 0, Cause::Fuse);
    if (!powered) burnOut(world, shot);
    advance(shot);
    settle(world, shot);
    shot.roll = 0;
    // The heading drawn is half a turn from the one steered by.
    shot.heading = static_cast<std::int16_t>(shot.steerHeading - 0x8000);
    shot.pitch = static_cast<std::int16_t>(shot.steerPitch);

    const Collision met = meet(world, shot);
    const Projectile* const chased = shotBySerial(world, shot.chaseSerial);
    const std::int64_t reach = shot.weapon->areaOfEffect;
    if (met.contact == Contact::MapEdge) {
        noteMiss(world, shot);
        shot.life = 0;  // rockets still explode out there
    } else if (chased && distanceSq(positionOf(shot), positionOf(*chased)) < reach * reach) {
        burstVhShot(world, shot, 0, Cause::Fuse);
    } else if (met.contact == Contact::Hit) {
        burstVhShot(world, shot, met.unitId, Cause::Contact);
    }
}

// ---------------------------------------------------------------------------------------------------------
// Shells, bombs, meteors

void tickVhBallistic(World& world, Projectile& shot) {
    const Weapon& weapon = *shot.weapon;
    const bool fused = weapon.has(WeaponFlag::Ballistic) && weapon.weaponTimer > 0;
    if (fused && world.clock.tick >= shot.endTick) {
        end(shot);
        return weapon.has(WeaponFlag::BurnBlow) ? explode(world, shot, 0) : noteMiss(world, shot);
    }
    const Wind& wind = world.weather.wind;
    // Taken before fall, so this tick still flies with the old velocity. Wind shifts the position
    // alone and does not build up in the velocity.
    const Point3 way{shot.vx - Fixed::fromRaw(2 * wind.x), shot.vy, shot.vz - Fixed::fromRaw(2 * wind.z)};
    fall(world, shot);
    shot.pitch = retailBallisticPitchFromVelocity({shot.vx, shot.vy, shot.vz});
    const Collision met = flyAlong(world, shot, way);
    settle(world, shot);
    if (met.contact == Contact::Nothing) return;
    end(shot);
    if (met.contact == Contact::Hit) return explode(world, shot, met.unitId);
    noteMiss(world, shot);
}

void tickVhMeteor(World& world, Projectile& shot) {
    // Tumbles in step with its speed: 3 units a tick along x roll it by 768 of the 65536 in a full
    // turn. The cast lets the angle wrap.
    shot.roll = static_cast<std::int16_t>(shot.roll + shot.vx.floorInt() * 256);
    shot.pitch = static_cast<std::int16_t>(shot.pitch + shot.vz.floorInt() * 256);
    advance(shot);
    settle(world, shot);
    const Collision met = meet(world, shot);
    if (met.contact == Contact::Nothing) return;
    end(shot);
    if (met.contact == Contact::Hit) explode(world, shot, met.unitId);
}

// ---------------------------------------------------------------------------------------------------------
// Weapons of no particular kind

// Fast shells take a tick in several steps, so that they pass through nothing.
void fallInSteps(World& world, Projectile& shot) {
    const double steps = shot.substeps;
    // Velocity here is per step, so gravity is divided by the square of the steps. With 3200 a
    // tick and 4 steps, each step adds 200; after the tick the speed is 800 a step, or 3200 a
    // tick. No steps would mean dividing by zero.
    const Fixed gravity =
        Fixed::fromRaw(shot.substeps > 0 ? toInt32(world.rules.gravityPerTick / (steps * steps)) : 0);
    const auto& spin = shot.weapon->spin;
    Collision met;
    for (std::uint32_t step = 0; step < shot.substeps && met.contact == Contact::Nothing; ++step) {
        shot.vy -= gravity;
        advance(shot);
        // Without a spin of its own the shell points along its path; otherwise it tumbles by a
        // fixed amount per step.
        if (spin == std::array<std::int32_t, 3>{}) {
            shot.pitch = retailBallisticPitchFromVelocity({shot.vx, shot.vy, shot.vz});
        } else {
            shot.roll = static_cast<std::int16_t>(shot.roll + spin[0]);
            shot.heading = static_cast<std::int16_t>(shot.heading + spin[1]);
            shot.pitch = static_cast<std::int16_t>(shot.pitch + spin[2]);
        }
        met = meet(world, shot);
    }
    // Replaces the flat position that flyPlain has already moved on, so that it agrees with the
    // stepped one.
    shot.flatX = shot.x;
    shot.flatZ = shot.z;
    if (met.contact == Contact::Nothing) return;
    end(shot);
    if (met.contact == Contact::Hit) explode(world, shot, met.unitId);
}

// These touch nobody but their target, when this tick's way leads past it.
void passTarget(World& world, Projectile& shot, float fromX, float fromZ) {
    Unit* const target = world.unit(shot.targetId);
    if (shot.weapon->guidanceKind == guidance_kind::falls || !target || !target->type || !target->alive() ||
        target->carrierId != 0)
        return;
    const float wayX = shot.flatVX.toFloat(), wayZ = shot.flatVZ.toFloat(), way = wayX * wayX + wayZ * wayZ;
    const float toX = target->x.toFloat() - fromX, toZ = target->z.toFloat() - fromZ;
    // How far along the way the shot comes closest to the target, from 0 at its start to 1 at its
    // end. From 0,0 with a way of 30,0 and a target at 20,10 it is 2/3, and the miss is 10. A shot
    // that stands still gets 0, which avoids a division by zero.
    const float share = way > 0 ? std::clamp((toX * wayX + toZ * wayZ) / way, 0.0f, 1.0f) : 0.0f;
    const float missX = toX - share * wayX, missZ = toZ - share * wayZ;
    const auto reach =
        static_cast<float>(8 * std::max(target->type->footprintX, target->type->footprintZ) + 8);
    if (missX * missX + missZ * missZ >= reach * reach) return;
    end(shot);
    // Strikes at the target's own position, not where the shot passed it.
    applyHit(world, {.weapon = shot.weapon,
                     .x = target->x.toFloat(),
                     .z = target->z.toFloat(),
                     .ownerPlayer = shot.ownerPlayer,
                     .shooterId = shot.shooterId,
                     .struck = target,
                     .point = Point3{target->x, heightOf(*target), target->z},
                     .slot = shot.slot});
}

void flyPlain(World& world, Projectile& shot) {
    // Kept from before the move, since passTarget needs the start of this tick's way.
    const float fromX = shot.flatX.toFloat(), fromZ = shot.flatZ.toFloat();
    shot.flatX += shot.flatVX;
    shot.flatZ += shot.flatVZ;
    --shot.life;
    ++shot.age;
    if (!shot.weapon) return;
    if (shot.ballistic) return fallInSteps(world, shot);
    passTarget(world, shot, fromX, fromZ);
}

}  // namespace

// Plain shots are sent off before the tests of weapon and birth tick, as flyPlain ages even a shot
// without a weapon. The other kinds wait for their birth tick. When several flags are set, the
// first one tested here decides.
void flyShot(World& world, Projectile& shot) {
    if (shot.done || shot.life <= 0) return;
    const bool plain = !shot.vhLineOfSight && !shot.vhSelfProp && !shot.vhBallistic && !shot.vhMeteor;
    if (plain) return flyPlain(world, shot);
    if (!shot.weapon || world.clock.tick < shot.birthTick) return;
    if (shot.vhLineOfSight) return tickVhLineOfSight(world, shot);
    if (shot.vhSelfProp) return tickVhSelfProp(world, shot);
    if (shot.vhBallistic) return tickVhBallistic(world, shot);
    tickVhMeteor(world, shot);
}

}  // namespace vh::sim::combat
