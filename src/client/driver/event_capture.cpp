#include "client/driver/event_capture.h"

#include "client/driver/sensors.h"
#include "sim/planes/features.h"
#include "sim/planes/terrain.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::client {

namespace {

// What an effect of a unit script needs to be drawn.
enum class Emission { Never, FlyingBody, Body, AnyUnit };

Emission needsOf(std::int32_t type) {
    constexpr std::int32_t firstThrust = 2, lastThrust = 5, whiteSmoke = 257, blackSmoke = 258;
    constexpr std::int32_t firstPointEffect = 260, lastPointEffect = 265, firstLoose = 263, lastLoose = 264;
    if (type >= firstThrust && type <= lastThrust) return Emission::FlyingBody;
    if (type >= firstLoose && type <= lastLoose) return Emission::AnyUnit;  // These outlive their unit.
    const bool onBody =
        type == whiteSmoke || type == blackSmoke || (type >= firstPointEffect && type <= lastPointEffect);
    return onBody ? Emission::Body : Emission::Never;
}

// It lives, or its death is still being played.
bool hasBody(const sim::Unit* unit) {
    return unit && unit->type && unit->deathAge < std::max(unit->death.deathScriptEnd, 0);
}

void takeHits(sim::TickOutput& output, std::uint32_t tick, TickEvents& events) {
    for (const std::int32_t id : output.attackedUnits) events.attacked.push_back({tick, id});
    for (sim::HitFx& hit : output.hitFx) {
        for (const std::int32_t id : hit.newlyAttacked) events.attacked.push_back({tick, id});
        events.hits.push_back({tick, std::move(hit)});
    }
    output.hitFx.clear();
}

void takeSounds(sim::TickOutput& output, std::uint32_t tick, TickEvents& events) {
    for (sim::SoundReq& sound : output.sounds) events.sounds.push_back(std::move(sound));
    output.sounds.clear();
    for (const sim::ScriptSound& sound : output.scriptSounds)
        if (sound.type && sound.type->script)
            events.unitSounds.push_back({sound, sound.type->script->soundName(sound.sound)});
    for (const sim::SpeechRequest& request : output.speech)
        events.speech.push_back({tick, request.unit, request.kind, request.text});
}

}  // namespace

void EventCapture::captureFires(sim::World& world, SmokeTick& smoke) {
    for (const Fire& fire : fires) {
        const sim::Feature* const feature = sim::features::feature(world, fire.feature);
        if (!feature || !feature->alive || !feature->burning || feature->ignitionSerial != fire.serial)
            smoke.endedSmoke.push_back(fire.feature);
    }
    fires.clear();

    sim::Terrain& terrain = world.terrain;
    terrain.burningFeatures.visitEach([&](std::size_t position) {
        const sim::Feature& feature = terrain.features[position];
        const std::int32_t age = static_cast<std::int32_t>(smoke.tick) - feature.ignitedTick;
        if (feature.alive && feature.burning && feature.type >= 0 && age > 0) {
            const auto ground = sim::Fixed::fromInt(sim::groundHeightAt(terrain, feature.x, feature.z));
            smoke.smoke.push_back({feature.id,
                                   feature.type,
                                   {feature.x, ground, feature.z},
                                   age - 1,
                                   feature.ignitionSerial,
                                   smoke.tick % 3 == 0});
            fires.push_back({feature.id, feature.ignitionSerial});
        }
        return true;  // The marks are the simulation's to take away.
    });
    std::ranges::sort(smoke.smoke, std::ranges::greater{}, &FeatureSmokeEmission::burnSerial);
}

void EventCapture::captureEmissions(sim::World& world, const ViewerFacts& viewerFacts, SmokeTick& smoke) {
    std::erase_if(effectUnits, [&](std::int32_t id) {
        const bool ended = !hasBody(world.unit(id));
        if (ended) smoke.endedUnits.push_back(id);
        return ended;
    });

    std::vector<sim::ScriptEmission>& emissions = world.output.scriptEmissions;
    const std::uint16_t sharing = emissions.empty() ? 0 : playersSharingWith(world, viewerFacts.viewer());
    for (sim::ScriptEmission& emission : emissions) {
        const Emission needs = needsOf(emission.type);
        const sim::Unit* const unit = world.unit(emission.unit);
        if (needs == Emission::Never || !unit || (needs != Emission::AnyUnit && !hasBody(unit))) continue;
        if (needs == Emission::FlyingBody && !unit->type->canFly) continue;
        if (!localSeesLive(world, viewerFacts, sharing, *unit)) continue;

        smoke.scriptEmissions.push_back(std::move(emission));
        const auto place = std::ranges::lower_bound(effectUnits, unit->id);
        if (needs != Emission::AnyUnit && (place == effectUnits.end() || *place != unit->id))
            effectUnits.insert(place, unit->id);
    }
    emissions.clear();
}

void EventCapture::captureUnits(const sim::World& world, TickEvents& events) {
    const std::uint32_t tick = world.clock.tick;
    flights.resize(static_cast<std::size_t>(world.roster.nextUnitId));
    for (const sim::Unit& unit : world.roster.units) {
        const sim::RetailWeaponAnimations& shown = unit.weapons.weaponAnims;
        for (std::size_t i = 0; i < shown.count; ++i)
            events.weaponAnimations.push_back(
                {tick, unit.id,
                 i < shown.first.size() ? shown.first[i] : shown.more[i - shown.first.size()]});
        if (unit.weapons.shotMask != 0)
            events.shots.push_back(
                {tick, unit.id, unit.weapons.shotMask, unit.x.toFloat(), unit.z.toFloat()});

        if (!unit.type || !unit.type->canFly || !unit.alive()) continue;
        const Flight now{true, static_cast<std::uint8_t>(unit.flightState) == unit_layer::flying,
                         unit.flight.takeoffCount, unit.flight.landingCount};
        if (std::exchange(flights[static_cast<std::size_t>(unit.id)], now) != now)
            events.flights.push_back({tick, unit.id, now.inFlight, static_cast<std::int32_t>(now.takeoffs),
                                      static_cast<std::int32_t>(now.landings)});
    }
}

void EventCapture::capture(sim::World& world, const ViewerFacts& viewerFacts, TickEvents& events) {
    const std::uint32_t tick = world.clock.tick;
    // After a jump the picture begins anew, and has nothing left that could end.
    if (std::exchange(lastTick, tick) + 1 != tick) effectUnits.clear(), fires.clear(), flights.clear();

    SmokeTick& smoke =
        events.smokeTicks.empty() ? events.smokeTicks.emplace_back() : events.smokeTicks.back();
    smoke.tick = tick;
    smoke.windX = world.weather.wind.x;
    smoke.windZ = world.weather.wind.z;
    captureFires(world, smoke);
    captureEmissions(world, viewerFacts, smoke);
    captureUnits(world, events);
    takeHits(world.output, tick, events);
    takeSounds(world.output, tick, events);
    for (sim::ScenarioScript::Message& message : sim::drainMessages(world))
        events.messages.push_back({tick, std::move(message.text)});
}

}  // namespace vh::client
