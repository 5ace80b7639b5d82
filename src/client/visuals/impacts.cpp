#include "client/visuals/impacts.h"

#include "client/art/game_art.h"
#include "client/view/moment.h"
#include "sim/types/type_registry.h"

#include <algorithm>
#include <set>

namespace vh::client {

namespace {

constexpr std::uint32_t hitMarkTicks = 8 * ticksPerSecond;
constexpr std::int32_t jaggedBeam = 1, noBeam = 2;  // Of WeaponLook::beamKind.

// One end of a beam. Without an exact point it lies at the usual height of a body.
struct BeamEnd {
    WorldPoint point;
    float lift = 0;
};

BeamEnd beamEnd(const Ground& ground, const std::optional<sim::Point3>& exact, WorldPoint rough) {
    constexpr float bodyLift = 12;
    if (!exact) return {rough};
    const auto whole = [&](std::size_t axis) { return static_cast<float>((*exact)[axis].floorInt()); };
    const WorldPoint point{whole(0), whole(2)};
    return {point, whole(1) * heightRise - ground.terrainLift(point) - bodyLift};
}

bool arrivesAtOnce(const sim::Weapon& weapon) {
    return weapon.has(sim::WeaponFlag::BeamWeapon) && weapon.velocityPerSecond <= 0 &&
           weapon.look.beamKind != noBeam;
}

BeamFx beamOf(const Ground& ground, const sim::HitFx& hit) {
    constexpr float beamSeconds = 0.16F;
    const sim::WeaponLook& look = hit.weapon->look;
    const BeamEnd start = beamEnd(ground, hit.shooterPoint, {hit.originX, hit.originZ});
    const BeamEnd end = beamEnd(ground, hit.impact, {hit.hitX, hit.hitZ});
    return {.startX = start.point.x,
            .startZ = start.point.z,
            .endX = end.point.x,
            .endZ = end.point.z,
            .startLift = start.lift,
            .endLift = end.lift,
            .startPos = hit.shooterPoint,
            .endPos = hit.impact,
            .model = hit.weapon->model,
            .effect = look.sprite,
            .owner = hit.ownerPlayer,
            .coreColor = look.beamColor,
            .midColor = look.beamColor2,
            .outerColor = look.beamColor2,
            .jagged = look.beamKind == jaggedBeam,
            .life = beamSeconds};
}

// The file and the sequence of what a hit shows.
auto explosionOf(const sim::Weapon& weapon, bool splashes, bool lavaWorld) {
    return !splashes   ? std::tie(weapon.explosionGaf, weapon.explosionArt)
           : lavaWorld ? std::tie(weapon.lavaExplosionGaf, weapon.lavaExplosionArt)
                       : std::tie(weapon.waterExplosionGaf, weapon.waterExplosionArt);
}

// A hit on a unit counts as one on land, also at sea.
void spawnWeaponImpact(const FxContext& fx, const sim::HitFx& hit) {
    const sim::Weapon& weapon = *hit.weapon;
    const WorldPoint place{hit.hitX, hit.hitZ};
    const bool splashes = hit.struckId == 0 && fx.m.ground.isWater(place);
    if (!splashes && weapon.has(sim::WeaponFlag::EndSmoke)) return;

    const auto [file, sequence] = explosionOf(weapon, splashes, fx.m.facts.lavaWorld);
    using sim::Fixed;
    const sim::Point3 point = hit.impact.value_or(
        sim::Point3{Fixed::fromFloat(place.x), Fixed::fromFloat(fx.m.ground.heightAbove(place)),
                    Fixed::fromFloat(place.z)});
    if (file.empty() || sequence.empty()) return fx.effects.lightFlashes.push_back({point, fx.m.frame.tick});
    spawnExplosion(fx, file + ":" + sequence, point, FlashSize::Small, fx.m.frame.tick);
}

void spawnRings(const FxContext& fx, const sim::HitFx& hit) {
    const sim::BlastRings& rings = hit.weapon->look.rings;
    const float radius = std::max(48.0F, static_cast<float>(hit.weapon->areaOfEffect) / 2);
    for (std::int32_t i = 0; i < std::min(rings.count, std::int32_t(rings.effects.size())); ++i)
        spawnRing(fx, rings.effects[static_cast<std::size_t>(i)],
                  {.x = hit.hitX,
                   .z = hit.hitZ,
                   .start = static_cast<float>(i) * rings.interval,
                   .duration = rings.duration,
                   .radius = radius,
                   .count = rings.sprites});
}

// It burns on for a while where it has been lit, unless that is water.
void spawnFlame(const FxContext& fx, const sim::HitFx& hit) {
    EffectRun run;
    run.anim = fx.art.effectFor("flame");
    run.x = hit.hitX;
    run.z = hit.hitZ;
    run.repeats = 5;
    if (run.anim && !fx.m.ground.isWater({run.x, run.z})) fx.effects.effectRuns.push_back(run);
}

}  // namespace

void loadEffects(GameArt& art, const sim::TypeRegistry& types, bool lavaWorld) {
    constexpr std::size_t mostBytes = 64 << 20;
    // In the order of their files, each of which is then read only once.
    std::set<std::string> names{"bigsmoke",       "flame",       "fx:cannonshell", "fx:explode2",
                                "fx:explode3",    "fx:explode4", "fx:explode5",    "fx:explosion",
                                "fx:flamestream", "fx:h2oboom2", "fx:nuke1",       "fx:plasmamd",
                                "fx:plasmasm",    "fx:shadow",   "fx:ultrashell",  "smoke:smoke01"};
    if (const sim::VhWeaponTable* weapons = types.weapons())
        for (const auto& [key, weapon] : weapons->all())
            for (const bool splashes : {false, true}) {
                const auto [file, sequence] = explosionOf(weapon, splashes, lavaWorld);
                if (!file.empty() && !sequence.empty()) names.insert(file + ":" + sequence);
            }

    std::size_t bytes = 0;
    for (const std::string& name : names) {
        const EffectAnim* const anim = bytes < mostBytes ? art.effectFor(name) : nullptr;
        if (!anim) continue;
        for (const EffectAnim::Frame& frame : anim->frames) bytes += std::size_t{4} * frame.w * frame.h;
    }
}

void showHits(const FxContext& fx, std::span<const QueuedHit> hits) {
    for (const auto& [tick, hit] : hits) {
        for (const std::int32_t id : hit.newlyAttacked)
            fx.effects.hitMarks[id] = fx.m.frame.tick + hitMarkTicks;
        if (!hit.weapon) continue;
        const bool inSight = fx.m.fogCellR({hit.hitX, hit.hitZ}) == fog_cell::inSight;
        if (inSight && arrivesAtOnce(*hit.weapon)) fx.effects.beams.push_back(beamOf(fx.m.ground, hit));
        if (hit.showImpact) spawnWeaponImpact(fx, hit);
        if (!hit.showBlast) continue;
        spawnRings(fx, hit);
        if (hit.weapon->look.leavesFlame) spawnFlame(fx, hit);
        if (inSight && fx.m.prefs.screenShake)
            fx.effects.shake.trigger(static_cast<float>(hit.weapon->shakeMagnitude),
                                     hit.weapon->shakeDuration);
    }
}

}  // namespace vh::client
