/*
 * Starts the shared effects, ages them and drops those that are over. The spawn functions append
 * to the lists in Effects, and updateEffects adds the passed time, moves the debris and only then
 * erases. That order matters, since debris that ends can add flashes and runs, and these go
 * through the same removal at once. Some records count seconds and others ticks, so each list has
 * its own test for its end.
 */
#include "client/visuals/effects.h"

#include "client/art/game_art.h"
#include "client/view/moment.h"
#include "client/visuals/debris.h"

#include <algorithm>

namespace vh::client {

namespace {

bool isOver(const EffectRun& run, std::uint32_t tick) {
    // A run by ticks is over once its frame durations yield no frame; its age plays no part.
    if (run.byTicks) return !retailEffectFrame(run.anim->durations, false, tick - run.startTick);
    // With a delay of 0.5, passes of 2 seconds and 3 repeats, the run ends at the age of 6.5.
    // Fewer than one repeat counts as one.
    return run.age - run.delay >= run.passSeconds() * static_cast<float>(std::max(run.repeats, 1));
}

}  // namespace

void Effects::clear() {
    // The assignment resets everything else too, including fxRand and lastSmokeTick.
    const float clock = fxClock;
    *this = {};
    fxClock = clock;
}

void spawnRetailEffect(const FxContext& fx, std::string_view name, const sim::Point3& point,
                       std::uint32_t tick) {
    const EffectAnim* const anim = fx.art.effectFor(name);
    if (!anim) return;
    fx.effects.effectRuns.push_back({.anim = anim,
                                     .x = static_cast<float>(point[0].floorInt()),
                                     .z = static_cast<float>(point[2].floorInt()),
                                     .point = point,
                                     .byTicks = true,
                                     .startTick = tick});
}

void spawnExplosion(const FxContext& fx, std::string_view name, const sim::Point3& point, FlashSize size,
                    std::uint32_t tick) {
    fx.effects.lightFlashes.push_back({point, tick, size});
    spawnRetailEffect(fx, name, point, tick);
}

void spawnRing(const FxContext& fx, std::string_view name, RingFx ring) {
    ring.anim = fx.art.effectFor(name);
    ring.count = std::clamp(ring.count, 6, 48);
    if (ring.anim) fx.effects.rings.push_back(ring);
}

void updateEffects(const FxContext& fx, float dt) {
    Effects& effects = fx.effects;
    const std::uint32_t tick = fx.m.frame.tick;
    effects.fxClock += dt;
    for (BeamFx& beam : effects.beams) beam.age += dt;
    for (EffectRun& run : effects.effectRuns) run.age += dt;
    for (RingFx& ring : effects.rings) ring.age += dt;
    stepDebris(fx);

    std::erase_if(effects.beams, [](const BeamFx& beam) { return beam.age > beam.life; });
    std::erase_if(effects.effectRuns, [&](const EffectRun& run) { return isOver(run, tick); });
    std::erase_if(effects.rings, [](const RingFx& ring) { return ring.age - ring.start >= ring.duration; });
    // A small flash from tick 100 still shows at 115 and goes at 116. The difference is unsigned,
    // so a flash that starts after the presented tick is dropped as well.
    std::erase_if(effects.lightFlashes,
                  [&](const LightFlash& flash) { return tick - flash.startTick > flash.lifeTicks(); });
    // A mark lasts through the tick it names.
    std::erase_if(effects.hitMarks, [&](const auto& mark) { return mark.second < tick; });
}

sim::Point3 movedBy(const sim::Point3& point, const sim::Point3& way) {
    sim::Point3 sum;
    for (std::size_t axis = 0; axis < sum.size(); ++axis)
        sum[axis] =
            sim::Fixed::fromRaw(static_cast<std::int32_t>(std::int64_t{point[axis].raw()} + way[axis].raw()));
    return sum;
}

}  // namespace vh::client
