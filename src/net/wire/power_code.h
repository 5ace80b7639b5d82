#pragma once

#include <cstdint>

namespace vh::net {

// What a player may type into the chat line: `param` of Cmd::ApplyPowerCode.
enum class PowerCode : std::int32_t {
    Resources = 1,  // `unit` is the seat that gets them, counted from 1, or 0 for the player's own
    DoubleDamage = 3,
    HalfDamage = 4,
    SeeExplored = 5,
    ExploreMap = 6,
    SeeAll = 7,
    Radar = 8,
    Poster = 9,
    Meteors = 10,  // `flags` is a MeteorStorm
    View = 11,
    TrueLineOfSight = 12,
};

enum MeteorStorm : std::uint8_t { StormNow, StormsOn, StormsOff };

// The others change only what their own player sees, so they never travel.
constexpr bool changesMatch(PowerCode code) {
    switch (code) {
        case PowerCode::Resources:
        case PowerCode::DoubleDamage:
        case PowerCode::HalfDamage:
        case PowerCode::SeeExplored:
        case PowerCode::ExploreMap:
        case PowerCode::SeeAll:
        case PowerCode::Meteors:
        case PowerCode::TrueLineOfSight:
            return true;
        default:
            return false;
    }
}

// Whether the room's rules must allow it.
constexpr bool isCheat(PowerCode code) { return code != PowerCode::TrueLineOfSight; }

}  // namespace vh::net
