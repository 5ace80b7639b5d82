#include "client/visuals/unit_visuals.h"

#include "client/art/game_art.h"
#include "client/view/moment.h"
#include "client/visuals/call_ins.h"
#include "client/work/thread_pool.h"

#include <algorithm>

namespace vh::client {

namespace {

constexpr int registrationsAStep = 64;
constexpr std::uint32_t pruneEveryTicks = ticksPerSecond, keptTicks = 10 * ticksPerSecond;
constexpr float birthSeconds = 0.9F;
constexpr std::size_t leastForPool = 1500;  // Fewer scripts are done before the workers are awake.

void insertById(std::vector<Anim*>& list, Anim& anim) {
    const auto place = std::ranges::lower_bound(list, anim.id, {}, &Anim::id);
    if (place == list.end() || *place != &anim) list.insert(place, &anim);
}

}  // namespace

UnitVisuals::UnitVisuals(GameArt& gameArt, Effects& matchEffects, GameSound& sound, ThreadPool& workers)
    : art(gameArt), effects(matchEffects), pool(workers), host(gameArt, matchEffects, sound) {}

void UnitVisuals::nanoStep(const Moment& m, const Features& features) {
    const ScriptHost::Session session(host, m);
    spray.nanoStep(m, features, anims, effects.nanoDots);
}

void UnitVisuals::registerUnits(const Moment& m) {
    if (registeredStamp == m.frame.stamp) return;
    const ScriptHost::Session session(host, m);
    records.resize(std::max(records.size(), m.frame.idToSlot.size()));
    std::size_t left = registerAll ? m.frame.liveUnits.size() : registrationsAStep;
    bool done = true;
    allRegistered = true;
    for (const UnitR* unit : m.frame.liveUnits) {
        Record& record = records[unit->id];
        const bool risen = unit->alive() && !record.alive;
        if (record.type != unit->type || risen) {
            if (left == 0) {
                done = allRegistered = false;
                continue;
            }
            registerUnit(*unit, record);
            if (record.model) --left;
        }
        record.lastSeen = m.frame.tick;
        record.alive = unit->alive();
        if (!record.model) allRegistered = false;
    }
    startScripts(m);
    registerAll = false;
    if (done) registeredStamp = m.frame.stamp;
}

void UnitVisuals::registerUnit(const UnitR& unit, Record& record) {
    const sim::UnitType& type = *unit.type;
    forget(record);
    calledStamp = 0;
    record.type = &type;
    record.born = !unit.underConstruction;
    record.model = art.loadVisual(type.modelName);
    if (!record.model) return;
    record.modelName = &type.modelName;
    if (!type.script) return;

    const CobCache& script = cobCaches.try_emplace(&type, type.script, record.model->model).first->second;
    newcomers.push_back({&unit, &script});
}

// After a jump in a replay there are thousands at once, and most of the work is memory that nobody has
// touched before. So that is left to the workers.
void UnitVisuals::startScripts(const Moment& m) {
    pool.parallelFor(newcomers.size(), [&](std::size_t first, std::size_t end) {
        for (const auto& [unit, script] : std::span(newcomers).subspan(first, end - first))
            records[unit->id].anim = std::make_unique<Anim>(unit->id, *script);
    });
    for (const auto& [unit, script] : newcomers) {
        Anim& anim = *records[unit->id].anim;
        insertById(anims, anim);
        anim.canFly = unit->type->canFly;
        // A windmill that was there before it was first shown has missed the last change of the wind.
        anim.told.windSerial = unit->underConstruction ? m.frame.wind.serial : -1;
        host.attach(anim);
        callCreate(m, *unit, anim);

        // Who is first seen long after the death does not die again.
        if (!unit->alive() && unit->deadSeconds >= static_cast<float>(unit->corpseFrom) * tickSeconds) {
            anim.vm.reset();
            anim.dead = anim.halted = true;
        }
    }
    newcomers.clear();
}

void UnitVisuals::forget(Record& record) {
    if (record.anim) {
        std::erase(anims, record.anim.get());
        std::erase(burning, record.anim.get());
    }
    record = {};
}

void UnitVisuals::pruneRetiredAnims(const Moment& m) {
    const std::uint32_t tick = m.frame.tick;
    if (tick - lastPruneTick < pruneEveryTicks) return;
    lastPruneTick = tick;
    for (Record& record : records)
        if (record.type && tick >= record.lastSeen + keptTicks) forget(record);
}

void UnitVisuals::resetDisplay() {
    anims.clear();
    burning.clear();
    births.clear();
    records.clear();
    spray = {};
    registeredStamp = calledStamp = lastPruneTick = 0;
    registerAll = jumped = true;
}

void UnitVisuals::noteBirth(std::int32_t id) {
    if (!registered(id) || std::exchange(records[id].born, true)) return;
    records[id].birthProgress = 0;
    births.push_back(id);
}

void UnitVisuals::ageBirths(float dt) {
    for (const std::int32_t id : births) {
        Record& record = records[id];
        record.birthProgress = record.alive ? std::min(record.birthProgress + dt / birthSeconds, 1.0F) : 1;
    }
    std::erase_if(births, [&](std::int32_t id) { return birthProgress(id) == 1; });
}

void UnitVisuals::showRemains(const Moment& m, const UnitR& unit, Record& record) {
    const sim::FeatType* const wreck = m.facts.featType(unit.corpseDef);
    if (!wreck || std::exchange(record.wreck, wreck) == wreck) return;
    record.picture.reset();
    if (const Visual* const visual = wreck->object.empty() ? nullptr : art.loadVisual(wreck->object)) {
        record.model = visual;
        record.modelName = &wreck->object;
        record.burntOut = false;
    } else if (auto picture = featureAt(art, wreck->name, unit.corpseCellX, unit.corpseCellZ)) {
        record.picture = std::make_unique<FeatureInst>(std::move(*picture));
    } else if (record.modelName == &unit.type->modelName) {
        // A wall becomes a feature when it is finished, and looks as it was built.
        record.burntOut = !unit.type->isFeature;
    }
}

Anim* UnitVisuals::livingAnim(const Moment& m, std::int32_t id) {
    const UnitR* const unit = m.frame.unit(id);
    return unit && unit->alive() ? recordOf(id).anim.get() : nullptr;
}

void UnitVisuals::callIns(const Moment& m, const Features& features, const TickEvents& events) {
    const ScriptHost::Session session(host, m);
    for (const FlightSnapshot& flight : events.flights)
        if (Anim* const anim = livingAnim(m, flight.unit))
            callFlight(*anim, flight, records[flight.unit].type->canLoad);

    if (std::exchange(calledStamp, m.frame.stamp) != m.frame.stamp) {
        for (const UnitR* unit : m.frame.liveUnits) {
            if (!registered(unit->id)) continue;
            Record& record = records[unit->id];
            if (unit->corpseShown) showRemains(m, *unit, record);
            if (unit->buildTarget != 0) noteBirth(unit->buildTarget);
            if (!record.anim) continue;
            callChanges(m, features, *unit, *record.anim);
            highestFlight = std::max(highestFlight, record.anim->liftHeight);
        }
        if (std::exchange(jumped, false)) unfold();
    }

    for (const WeaponAnimation& event : events.weaponAnimations)
        if (Anim* const anim = livingAnim(m, event.unit)) callWeapon(*anim, event.animation);
}

// The scripts begin anew with everything folded, also in a picture that stands still. What they do on the way
// is neither seen nor heard.
void UnitVisuals::unfold() {
    constexpr int seconds = 10;
    pool.parallelFor(anims.size(), [&](std::size_t first, std::size_t end) {
        for (Anim* const anim : std::span(anims).subspan(first, end - first)) {
            for (int i = 0; i < seconds && !anim->dead && !anim->halted; ++i)
                if (!anim->vm.mayReachExplosion(anim->script->explosionReach)) anim->vm.tick(1);
            anim->output = {};
        }
    });
}

void UnitVisuals::animFrame(const Moment& m, std::span<const std::int32_t> selection, float dt) {
    effects.shake.fade(dt);
    if (m.viewer.replaying && m.viewer.paused) return clock.freeze();
    const std::optional<float> seconds =
        clock.advance({m.frame.tick, m.frame.tickMs, m.viewer.animSpeed(), m.nowMs}, dt);
    if (!seconds) return;

    for (Anim* anim : burning) {
        anim->flame.age += *seconds;
        anim->smoke.age += *seconds;
    }
    std::erase_if(burning, [](const Anim* anim) { return !anim->flame.shows() && !anim->smoke.shows(); });

    const ScriptHost::Session session(host, m);
    if (const int ticks = clock.takeTicks()) tickScripts(static_cast<double>(ticks) / ticksPerSecond);
    if (host.takePending()) deliverOutput(selection);
}

// Explosions happen on this thread and in the order of the ids, so the debris is the same on any number of
// threads.
void UnitVisuals::tickScripts(double seconds) {
    const bool shared = anims.size() >= leastForPool && pool.threads() > 1;
    if (shared) {
        mayExplode.resize(anims.size());
        pool.parallelFor(anims.size(), [&](std::size_t first, std::size_t end) {
            for (std::size_t i = first; i < end; ++i) {
                Anim& anim = *anims[i];
                mayExplode[i] = !anim.halted && anim.vm.mayReachExplosion(anim.script->explosionReach);
                if (!anim.halted && !mayExplode[i]) anim.vm.tick(seconds);
            }
        });
    }
    for (std::size_t i = 0; i < anims.size(); ++i)
        if (shared ? mayExplode[i] != 0 : !anims[i]->halted) anims[i]->vm.tick(seconds);
}

void UnitVisuals::deliverOutput(std::span<const std::int32_t> selection) {
    for (Anim* anim : anims) {
        if (anim->output.empty()) continue;
        host.deliver(*anim, selection);
        if (anim->flame.shows() || anim->smoke.shows()) insertById(burning, *anim);
    }
}

}  // namespace vh::client
