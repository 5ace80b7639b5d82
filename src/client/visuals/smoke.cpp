#include "client/visuals/smoke.h"

#include "client/art/game_art.h"
#include "client/view/moment.h"
#include "client/visuals/feature_frames.h"
#include "client/visuals/wakes.h"

namespace vh::client {

namespace {

using sim::Fixed;
using Plumes = std::map<std::int32_t, std::vector<SmokeSprite>>;

constexpr std::size_t mostPuffs = 10;
constexpr std::int32_t frameTicks = 8;  // Of the first frame; the others last half to all of that.

void drift(Plumes& plumes, const SmokeTick& tick, FxRandom& random) {
    constexpr std::int32_t rise = 32620, windPull = 8;
    const sim::Point3 way{Fixed::fromRaw(windPull * tick.windX), Fixed::fromRaw(rise),
                          Fixed::fromRaw(windPull * tick.windZ)};
    for (auto& [id, puffs] : plumes) {
        for (SmokeSprite& puff : puffs) {
            puff.pos = movedBy(puff.pos, way);
            if (--puff.countdown > 0) continue;
            puff.countdown = frameTicks / 2 + random.below(frameTicks / 2);
            ++puff.frame;
        }
        std::erase_if(puffs, [](const SmokeSprite& puff) { return puff.frame >= puff.frames; });
    }
    std::erase_if(plumes, [](const auto& entry) { return entry.second.empty(); });
}

void addPuff(const FxContext& fx, std::vector<SmokeSprite>& puffs, std::string_view name,
             const sim::Point3& pos) {
    const EffectAnim* const anim = puffs.size() < mostPuffs ? fx.art.effectFor(name) : nullptr;
    if (!anim || anim->frames.size() < 3) return;
    const std::int32_t frames =
        2 + fx.effects.fxRand.below(static_cast<std::int32_t>(anim->frames.size()) - 3);
    puffs.push_back({.anim = anim, .pos = pos, .frames = frames, .countdown = frameTicks});
}

// The puff leaves the middle half of the picture of the fire.
void addFeaturePuff(const FxContext& fx, const FeatureSmokeEmission& fire) {
    const sim::FeatType* const type = fx.m.facts.featType(fire.type);
    const FeatArt* const art = type ? featureArtNamed(fx.art, type->name, FeatureLook::Burning) : nullptr;
    if (!art) return;
    const FrameRect& picture = art->frameRects[frameAt(*art, fire.age % art->totalTime)];
    const std::int32_t right =
        fx.effects.fxRand.below(picture.width / 2) + picture.width / 4 - picture.originX;
    const std::int32_t up =
        picture.originY - fx.effects.fxRand.below(picture.height / 2) - picture.height / 4;
    addPuff(fx, fx.effects.featureSmoke[fire.feature], "bigsmoke",
            movedBy(fire.pos, {Fixed::fromInt(right), Fixed::fromInt(2 * up), Fixed()}));
}

void emit(const FxContext& fx, const sim::ScriptEmission& emission) {
    using namespace emission_type;
    const std::int32_t type = emission.type;
    if (isWake(type)) return emitPoint(fx.effects, emission);
    if (type >= firstSilent && type <= lastSilent) return;
    if (type == purpleDeath)
        return spawnRetailEffect(fx, "deathmagic:purpledeath", emission.pos, emission.tick);
    if (type == pillarOfLight) return spawnRetailEffect(fx, "pillaroflight", emission.pos, emission.tick);
    const char* const name = type == steam ? "steam" : type == blackSmoke ? "smoke:smoke01" : "bigsmoke";
    addPuff(fx, fx.effects.unitSmoke[emission.unit], name, emission.pos);
}

void dropWhatHasEnded(Effects& effects, const SmokeTick& tick) {
    // When time has gone back, the same stretch is to give the same smoke.
    if (tick.tick <= std::exchange(effects.lastSmokeTick, tick.tick)) {
        effects.unitSmoke.clear();
        effects.featureSmoke.clear();
        effects.pointParticles.clear();
        effects.fxRand = FxRandom();
    }
    for (const std::int32_t unit : tick.endedUnits) {
        effects.unitSmoke.erase(unit);
        effects.pointParticles.erase(unit);
    }
    for (const std::int32_t feature : tick.endedSmoke) effects.featureSmoke.erase(feature);
}

}  // namespace

void consumeSmokeTicks(const FxContext& fx, std::span<const SmokeTick> ticks) {
    Effects& effects = fx.effects;
    for (const SmokeTick& tick : ticks) {
        dropWhatHasEnded(effects, tick);
        drift(effects.featureSmoke, tick, effects.fxRand);
        for (const FeatureSmokeEmission& fire : tick.smoke)
            if (fire.thirdTick) addFeaturePuff(fx, fire);
        stepWakes(effects, fx.m.ground);
        drift(effects.unitSmoke, tick, effects.fxRand);
        for (const sim::ScriptEmission& emission : tick.scriptEmissions) emit(fx, emission);
    }
    std::erase_if(effects.pointParticles, [&](const auto& wake) {
        const UnitR* const unit = fx.m.frame.unit(wake.first);
        return !unit || !unit->alive();
    });
}

}  // namespace vh::client
