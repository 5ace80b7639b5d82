#pragma once

#include <cstdint>
#include <string_view>

namespace vh::net {

// What a player may type into the chat line: `param` of Cmd::ApplyPowerCode. Each has its row below.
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

// What a code touches. Codes for the player's own view never travel.
enum class Touches : std::uint8_t { OwnView, Match };
// What a match must allow for it.
enum class Needs : std::uint8_t { Nothing, CheatCodes };

struct PowerCodeRow {
    PowerCode code;
    std::string_view word;  // as it is typed, behind a "+"
    Touches touches;
    Needs needs;
};

inline constexpr PowerCodeRow powerCodes[] = {
    {PowerCode::Resources, "ATM", Touches::Match, Needs::CheatCodes},
    {PowerCode::DoubleDamage, "DOUBLESHOT", Touches::Match, Needs::CheatCodes},
    {PowerCode::HalfDamage, "HALFSHOT", Touches::Match, Needs::CheatCodes},
    {PowerCode::SeeExplored, "LOS", Touches::Match, Needs::CheatCodes},
    {PowerCode::ExploreMap, "MAPPING", Touches::Match, Needs::CheatCodes},
    {PowerCode::SeeAll, "NOWISEE", Touches::Match, Needs::CheatCodes},
    {PowerCode::Radar, "RADAR", Touches::OwnView, Needs::CheatCodes},
    {PowerCode::Poster, "MAKEPOSTER", Touches::OwnView, Needs::CheatCodes},
    {PowerCode::Meteors, "METEOR", Touches::Match, Needs::CheatCodes},
    {PowerCode::View, "VIEW", Touches::OwnView, Needs::CheatCodes},
    {PowerCode::TrueLineOfSight, "LOSTYPE", Touches::Match, Needs::Nothing},
};

// Nothing for a number that no code has: they come from strangers, too.
constexpr const PowerCodeRow* rowOf(PowerCode code) {
    for (const PowerCodeRow& row : powerCodes)
        if (row.code == code) return &row;
    return nullptr;
}

constexpr bool changesMatch(PowerCode code) {
    const PowerCodeRow* const row = rowOf(code);
    return row && row->touches == Touches::Match;
}

// Whether the room's rules must allow it.
constexpr bool isCheat(PowerCode code) {
    const PowerCodeRow* const row = rowOf(code);
    return !row || row->needs == Needs::CheatCodes;
}

}  // namespace vh::net
