#pragma once

#include "sim/core/fixed.h"

#include <array>
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <vector>

// What a tick leaves for those who watch: sounds, hits, effects. Nothing here decides anything, so it is
// neither copied with the World nor part of its digest, and a referee never reads it.
namespace vh::sim {

struct UnitType;
struct Weapon;

using Point3 = std::array<Fixed, 3>;  // x, height, z

struct SoundReq {
    std::string name;
    std::uint32_t serial = 0, tick = 0;
    std::int32_t kind = 0;  // low three bits: priority
};

struct ScriptSound {
    std::uint32_t tick = 0;
    std::int32_t unit = 0, owner = 0;
    Point3 pos{};
    const UnitType* type = nullptr;
    std::int32_t sound = 0;  // index into the script's sound table
    std::int32_t flags = 0;  // bits 0 to 2 priority, bit 5 loop
    bool ownerOnly = false;
};

struct SpeechRequest {
    std::int32_t unit = 0;
    std::uint8_t kind = 0;
    const char* text = nullptr;
};

struct HitFx {
    float hitX = 0, hitZ = 0;
    const Weapon* weapon = nullptr;
    const UnitType* struckType = nullptr;
    std::vector<std::int32_t> newlyAttacked;
    std::int32_t struckId = 0;
    float originX = 0, originZ = 0;
    std::int32_t ownerPlayer = 0;
    std::optional<Point3> impact, shooterPoint;  // a beam: its two ends
    bool showBlast = true, showImpact = true;
};

// A place where a unit script wants an effect drawn.
struct ScriptEmission {
    struct Link {
        std::array<std::int32_t, 3> offset{}, move{}, turn{};
    };
    std::uint32_t tick = 0;
    std::int32_t unit = 0, owner = 0, piece = 0, type = 0;
    Point3 pos{};
    Bam heading = 0, pitch = 0, roll = 0;
    std::vector<Link> chain;  // wakes only: the pieces from the root, and the first two vertices of the last
    Point3 from{}, to{};
};

struct TickOutput {
    std::deque<SoundReq> sounds;  // stays until the client takes it; at most 256, the oldest go
    std::vector<ScriptSound> scriptSounds;
    std::vector<SpeechRequest> speech;
    std::vector<HitFx> hitFx;
    std::vector<std::int32_t> attackedUnits;  // attacked without a HitFx
    std::vector<ScriptEmission> scriptEmissions;
};

}  // namespace vh::sim
