/*
 * Turns one pull of a trigger into a projectile or an immediate hit. fire picks the kind of
 * release from the weapon's flags, finds the prey of an interceptor, takes payment and starts the
 * reload. Then one builder fills in the shot: shotTo gives the common part, and the builder adds
 * course, speed and flight time. The finished shot goes into the world's list, or to the caller
 * through the tweak when that asks for it. Cloak and stockpile are touched after a shot has really
 * come about.
 */
#include "sim/combat/firing.h"

#include "sim/combat/hits.h"
#include "sim/combat/targets.h"
#include "sim/core/trig.h"
#include "sim/economy/payments.h"
#include "sim/ground/steering.h"
#include "sim/planes/terrain.h"
#include "sim/sight/visibility.h"
#include "sim/types/unit_type.h"
#include "sim/units/piece_points.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>

// What leaves a barrel: a shot in the air, or a hit at once.
namespace vh::sim::combat {
namespace {

// Ahead is for weapons that need no aiming: they reach their target in a straight line over the ground.
enum class Release { None, Straight, Shell, Bomb, Ahead, Hit };

// The first match wins, so a flying LineOfSight weapon goes straight even if it is Ballistic too.
// Straight, Shell and Ahead require a velocity above zero, and their builders rely on it when they
// divide by weaponVelocity.
Release releaseOf(const Weapon& weapon) {
    using enum WeaponFlag;
    const bool flies = weapon.weaponVelocity > Fixed();
    if (flies && (weapon.has(LineOfSight) || weapon.has(SelfProp))) return Release::Straight;
    if (flies && weapon.has(Turret) && weapon.has(Ballistic)) return Release::Shell;
    if (weapon.has(Dropped)) return Release::Bomb;
    if (weapon.launchKind != launch_kind::none) return Release::None;
    return flies && !weapon.has(BeamWeapon) ? Release::Ahead : Release::Hit;
}

// One pull of a trigger.
struct Trigger {
    const World& world;
    const Unit& unit;
    const WeaponTarget& target;
    int slot;
    const ShotTweak& tweak;
    std::uint32_t prey = 0;  // serial of the missile to be shot down
    // Members are initialised in the order of their declaration: this one needs unit and slot, and
    // the muzzle point needs world as well, so both must stay below them.
    const Weapon& weapon = unit.type->weapons[static_cast<std::size_t>(slot)];
    Point3 from = muzzlePoint(world, unit.id, slot);

    std::uint32_t now() const { return world.clock.tick; }
};

// What all shots have in common.
Projectile shotTo(const Trigger& trigger, const Point3& to) {
    const Point3& from = trigger.from;
    Projectile shot;
    shot.x = shot.launchX = shot.flatX = from[0];
    shot.y = shot.launchY = from[1];
    shot.z = shot.launchZ = shot.flatZ = from[2];
    shot.aimX = to[0];
    shot.aimY = to[1];
    shot.aimZ = to[2];
    shot.birthTick = trigger.now();
    shot.emitTick = static_cast<std::int32_t>(trigger.now());
    // A default from the weapon's timer, which several builders replace with a time reckoned from
    // range or distance.
    shot.endTick = trigger.now() + trigger.weapon.weaponTimer;
    shot.substeps = 1;
    shot.slot = trigger.slot;
    shot.ownerPlayer = trigger.unit.owner;
    shot.shooterId = trigger.unit.id;
    shot.targetId = trigger.target.unit ? trigger.target.unit->id : 0;
    shot.life = neverTick;
    // Points into the weapons of the unit type, not into the trigger, which is gone when fire
    // returns.
    shot.weapon = &trigger.weapon;
    shot.effectStyle = trigger.weapon.look.effectStyle;
    return shot;
}

void setOff(Projectile& shot, ShotCourse course, Fixed speed) {
    const Point3 velocity = vhShotVelocity(course.heading, course.pitch, speed);
    shot.vx = velocity[0];
    shot.vy = velocity[1];
    shot.vz = velocity[2];
    shot.speed = speed;
    shot.steerHeading = course.heading;
    shot.steerPitch = course.pitch;
    // The shown heading is half a turn away from the course, in 16-bit angles that wrap: a course
    // of 0x2000 gives 0xA000, stored as -0x6000. The steering values keep the course as it is.
    shot.heading = static_cast<std::int16_t>(course.heading + 0x8000);
    shot.pitch = static_cast<std::int16_t>(course.pitch);
}

// Lasers and missiles.
Projectile straightShot(const Trigger& trigger) {
    const World& world = trigger.world;
    const Weapon& weapon = trigger.weapon;
    const Point3 to = vhTargetPoint(world, trigger.unit, trigger.target, weapon);
    Projectile shot = shotTo(trigger, to);
    shot.chaseSerial = trigger.prey;
    // A pitch of 0x4000 is a quarter turn, straight up, and stays so for VLaunch weapons.
    ShotCourse course{.heading = 0, .pitch = 0x4000};
    if (!weapon.has(WeaponFlag::VLaunch)) course = straightCourse(trigger.from, to);
    // Only the shots of a burst stray: a single one goes where it is aimed.
    if (trigger.tweak.out) course.heading = static_cast<Bam>(course.heading + trigger.tweak.headingAdd);

    const bool propelled = weapon.has(WeaponFlag::SelfProp);
    (propelled ? shot.vhSelfProp : shot.vhLineOfSight) = true;
    // A start velocity of zero is kept just for propelled shots that accelerate. Without
    // acceleration the shot would hang at the muzzle, so it gets its full velocity at once.
    Fixed speed = weapon.startVelocity;
    if (speed == Fixed() && !(propelled && weapon.weaponAcceleration > Fixed()))
        speed = weapon.weaponVelocity;
    setOff(shot, course, speed);

    shot.flightTicks = weapon.weaponTimer;
    // The time to cross the range at full velocity: a range of 600 at 20 per tick gives 30 ticks.
    // The shift brings the whole-number range to the 16.16 scale of the velocity.
    if (!weapon.has(WeaponFlag::NoAutoRange))
        shot.flightTicks = saturate32((std::int64_t{weapon.range} << 16) / weapon.weaponVelocity.raw());
    shot.endTick = trigger.now() + static_cast<std::uint32_t>(shot.flightTicks);
    return shot;
}

// Leaves the barrel as the script has turned it. Without a script there is nothing to turn.
std::optional<Projectile> shell(const Trigger& trigger) {
    const World& world = trigger.world;
    const Unit& unit = trigger.unit;
    const Weapon& weapon = trigger.weapon;
    const auto slot = static_cast<std::size_t>(trigger.slot);
    const Point3 to = vhTargetPoint(world, unit, trigger.target, weapon);
    std::optional<AimAngles> aim = AimAngles{unit.weapons.aimHeading[slot], unit.weapons.aimPitch[slot]};
    // The stored angles are where the script has brought the gun. Computed ones may not exist, and
    // then there is no shot.
    if (!scriptOf(world, unit)) aim = vhAimAngles(world, unit, weapon, trigger.from, to, false);
    if (!aim) return {};

    Projectile shot = shotTo(trigger, to);
    shot.vhBallistic = true;
    // The stored yaw is relative to the unit, so its heading is added. The half turn cancels the
    // one in setOff, and the shown heading comes out as the unit's heading plus yaw and stray.
    setOff(shot,
           {.heading = static_cast<Bam>(unit.heading + aim->yaw + trigger.tweak.headingAdd + 0x8000),
            .pitch = static_cast<Bam>(aim->pitch + trigger.tweak.pitchAdd)},
           weapon.weaponVelocity);
    // Level movement in one tick. A BurnBlow shell ends after the level distance to its target
    // divided by this, rounded down; a shell fired straight up has none and keeps the weapon's
    // timer.
    const std::int64_t level = levelDistance({}, {shot.vx, {}, shot.vz});
    if (weapon.has(WeaponFlag::BurnBlow) && level > 0)
        shot.endTick = trigger.now() + static_cast<std::uint32_t>(levelDistance(trigger.from, to) / level);
    // The arc was reckoned from the pivot of the gun: by the muzzle it has sunk a little.
    const std::int32_t ticksInBarrel = unit.weapons.barrelOffset[slot] / weapon.weaponVelocity.raw();
    // Whole ticks count: a barrel 2.5 times as long as the way of one tick costs two ticks of
    // gravity, and one shorter than that way costs nothing.
    shot.vy -= Fixed::fromRaw(saturate32(std::int64_t{world.rules.gravityPerTick} * ticksInBarrel));
    return shot;
}

Projectile bomb(const Trigger& trigger) {
    const World& world = trigger.world;
    // The aim is the bomb's own starting point, since it is let go and not aimed; it keeps the
    // level movement of its carrier.
    Projectile shot = shotTo(trigger, trigger.from);
    shot.vhBallistic = true;
    const GroundStep flight = retailGroundStep(static_cast<Bam>(trigger.unit.heading), trigger.unit.speed);
    shot.vx = flight.dx;
    shot.vz = flight.dz;
    shot.heading = static_cast<std::int16_t>(trigger.unit.heading);
    shot.pitch = -0x4000;
    const std::int64_t ground =
        Fixed::fromInt(groundHeightAt(world.terrain, trigger.from[0], trigger.from[2])).raw();
    const std::int64_t fall = std::abs(trigger.from[1].raw() - ground);
    const std::int32_t gravity = std::max(world.rules.gravityPerTick, 1);
    // Time to fall is the root of 2 * height / gravity: a height of 450 times the gravity per tick
    // gives the root of 900, 30 ticks. Gravity is at least 1 above, to keep the division valid.
    shot.flightTicks = std::max(
        saturate32(static_cast<std::int64_t>(isqrt64(static_cast<std::uint64_t>(2 * fall / gravity)))), 1);
    return shot;
}

// For weapons that need no aiming.
std::optional<Projectile> shotAhead(const Trigger& trigger) {
    const World& world = trigger.world;
    const Weapon& weapon = trigger.weapon;
    const Point3 to = trigger.target.unit ? vhLeadPoint(world, trigger.unit, *trigger.target.unit, weapon)
                                          : trigger.target.point;
    Projectile shot = shotTo(trigger, to);
    // At least 1, because the shares of the velocity below are divided by it.
    const std::int64_t distance = std::max<std::int64_t>(levelDistance(trigger.from, to), 1);
    const std::int64_t velocity = weapon.weaponVelocity.raw();
    // Rounds to the nearest tick: at a velocity of 10, a distance of 104 takes 10 ticks and 105
    // takes 11.
    shot.flightTicks = saturate32((distance + velocity / 2) / velocity);

    if (weapon.has(WeaponFlag::Ballistic) && weapon.guidanceKind == guidance_kind::none) {
        const auto pitch = retailBallisticPitch(world, trigger.from, to, weapon);
        if (!pitch) return {};
        shot.ballistic = true;
        shot.substeps = weapon.substeps;
        ShotCourse course = straightCourse(trigger.from, to);
        course.heading = static_cast<Bam>(course.heading + trigger.tweak.headingAdd);
        course.pitch = static_cast<Bam>(*pitch);
        // The velocity is split over the substeps of a tick: 12 with 4 substeps gives 3 for one of
        // them.
        setOff(shot, course, Fixed::fromRaw(static_cast<std::int32_t>(velocity / weapon.substeps)));
        return shot;
    }
    shot.guided = true;
    // Splits the velocity along the level axes in proportion to the way: 300 and 400 at a distance
    // of 500 turn a velocity of 10 into 6 and 8.
    const auto share = [&](Fixed way) { return Fixed::fromRaw(saturate32(way.raw() * velocity / distance)); };
    shot.flatVX = share(to[0] - trigger.from[0]);
    shot.flatVZ = share(to[2] - trigger.from[2]);
    std::int64_t way = distance;
    if (weapon.guidanceKind == guidance_kind::steers)
        way = std::max(distance, std::int64_t{weapon.range} << 16) + velocity * 15;
    // Rounds up, so that the shot does not end short of its way: 105 at 10 per tick lives 11
    // ticks. A steering shot gets at least its full range and 15 ticks more, for the detours it
    // makes.
    shot.life = saturate32((way + velocity - 1) / velocity);
    shot.endTick = trigger.now() + static_cast<std::uint32_t>(shot.life);
    return shot;
}

void hitAtOnce(World& world, const Trigger& trigger) {
    Unit* const struck = trigger.target.unit ? world.unit(trigger.target.unit->id) : nullptr;
    const Point3 to = struck ? Point3{struck->x, heightOf(*struck), struck->z} : trigger.target.point;
    // The count before the hit is the index of the first effect that applyHit adds. A beam needs
    // both its ends stored there; if nothing was added, there is nothing to fill in.
    const std::size_t shown = world.output.hitFx.size();
    applyHit(world, {.weapon = &trigger.weapon,
                     .x = to[0].toFloat(),
                     .z = to[2].toFloat(),
                     .ownerPlayer = trigger.unit.owner,
                     .shooterId = trigger.unit.id,
                     .struck = struck,
                     .point = {},
                     .blastPoint = to,
                     .slot = trigger.slot});
    if (!trigger.weapon.has(WeaponFlag::BeamWeapon) || world.output.hitFx.size() == shown) return;
    world.output.hitFx[shown].shooterPoint = trigger.from;
    world.output.hitFx[shown].impact = to;
}

}  // namespace

bool fire(World& world, Unit& unit, const WeaponTarget& target, int slot, bool continuation,
          ShotTweak tweak) {
    const auto index = static_cast<std::size_t>(slot);
    const Weapon& weapon = unit.type->weapons[index];
    const Release release = releaseOf(weapon);
    if (release == Release::None) return false;
    Trigger trigger{.world = world, .unit = unit, .target = target, .slot = slot, .tweak = tweak};
    if (weapon.has(WeaponFlag::Interceptor)) {
        const std::int32_t prey = interceptorScan(world, unit, slot);
        if (prey < 0) return false;
        trigger.prey = world.combat.projectiles[static_cast<std::size_t>(prey)].serial;
    }
    // Comes after the search for prey, so an interceptor without a target costs nothing. A free
    // shot skips the paralysis check as well as the payment.
    if (!tweak.free && (unit.paralysisTicks > 0 || !economy::payShot(world, unit, weapon, slot)))
        return false;

    UnitWeapons& slots = unit.weapons;
    // Later shots of a burst belong to the first pull: they neither restart the reload, nor play
    // the animation again, nor use up another stockpiled round.
    if (!continuation) {
        slots.reloadLeft[index] = weapon.reloadTicks;
        slots.firedMask |= 1U << slot;
        slots.weaponAnims.add(
            {.kind = RetailWeaponAnimation::Kind::Fire, .slot = static_cast<std::uint8_t>(slot)});
    }

    std::optional<Projectile> shot;
    switch (release) {
        case Release::Straight:
            shot = straightShot(trigger);
            break;
        case Release::Shell:
            shot = shell(trigger);
            break;
        case Release::Bomb:
            shot = bomb(trigger);
            break;
        case Release::Ahead:
            shot = shotAhead(trigger);
            break;
        case Release::Hit:
            hitAtOnce(world, trigger);
            break;
        case Release::None:
            break;
    }
    // An empty shot is normal for Hit, which has already struck; for the others it means that no
    // course was found.
    if (!shot && release != Release::Hit) return false;

    constexpr std::uint32_t seenFor = 600;
    breakCloak(world, unit, seenFor);
    slots.firedThisTick = true;
    slots.shotMask |= 1U << slot;
    if (!continuation && weapon.has(WeaponFlag::Stockpile)) --slots.stockpile[index];
    if (!shot) return true;
    // A shot handed to the caller gets no serial here and does not enter the world's list.
    if (tweak.out) {
        *tweak.out = *shot;
    } else {
        shot->serial = ++world.combat.shotSerial;
        world.combat.projectiles.push_back(*shot);
    }
    return true;
}

}  // namespace vh::sim::combat
