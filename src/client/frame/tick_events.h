#pragma once

#include "sim/world/tick_output.h"
#include "sim/world/unit.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// What happens in a tick and leaves no trace in a Frame. Several ticks may run for one frame, so these are
// taken after each of them, carry its number, and wait until the picture has reached it.
namespace vh::client {

struct QueuedHit {
    std::uint32_t tick = 0;
    sim::HitFx hit;
};

struct AttackedUnit {
    std::uint32_t tick = 0;
    std::int32_t unit = 0;
};

struct TickSpeech {
    std::uint32_t tick = 0;
    std::int32_t unit = 0;
    std::uint32_t kind = 0;
    const char* text = nullptr;  // A constant; null for the usual text of that kind.
};

// A sound that a unit's script plays.
struct QueuedUnitSound : sim::ScriptSound {
    std::string_view name;  // From the script's sound table; empty when it has no such entry.
};

// A turret aims, fires or is hit: the client's copy of the unit's script hears of it.
struct WeaponAnimation {
    std::uint32_t tick = 0;
    std::int32_t unit = 0;
    sim::RetailWeaponAnimation animation;
};

struct WeaponShot {
    std::uint32_t tick = 0;
    std::int32_t unit = 0;
    std::uint32_t shotMask = 0;  // A bit for each weapon slot that fired.
    float x = 0, z = 0;
};

// An aircraft has taken off or landed.
struct FlightSnapshot {
    std::uint32_t tick = 0;
    std::int32_t unit = 0;
    bool inFlight = false;
    std::int32_t takeoffCount = 0, landingCount = 0;
};

struct FeatureSmokeEmission {
    std::int32_t feature = 0;
    std::int32_t type = 0;  // Into MatchFacts::featTypes.
    sim::Point3 pos{};      // On the ground.
    std::int32_t age = 0;   // Ticks that it had burnt before this one.
    std::uint64_t burnSerial = 0;
    bool thirdTick = false;
};

// There is one for every tick, also when nothing smokes: smoke drifts by it. Each end is reported once.
struct SmokeTick {
    std::uint32_t tick = 0;
    std::int32_t windX = 0, windZ = 0;
    std::vector<sim::ScriptEmission> scriptEmissions;  // Only of units that the viewer sees.
    std::vector<std::int32_t> endedUnits;              // They had emissions and are gone now.
    std::vector<FeatureSmokeEmission> smoke;           // The newest fire first.
    std::vector<std::int32_t> endedSmoke;              // Features that burn no more.
};

struct ScenarioMessage {
    std::uint32_t tick = 0;
    std::string text;
};

// Every list is in the order of the ticks.
struct TickEvents {
    std::vector<sim::SoundReq> sounds;  // Of the interface, without a place.
    std::vector<QueuedUnitSound> unitSounds;
    std::vector<QueuedHit> hits;
    std::vector<AttackedUnit> attacked;
    std::vector<TickSpeech> speech;
    std::vector<WeaponAnimation> weaponAnimations;
    std::vector<WeaponShot> shots;
    std::vector<FlightSnapshot> flights;
    std::vector<SmokeTick> smokeTicks;
    std::vector<ScenarioMessage> messages;
};

}  // namespace vh::client
