#pragma once

#include "demo/writers/script.h"

#include <cstdint>
#include <string_view>
#include <vector>

// What many unit scripts have in common. Each function adds script functions that the game calls by name.
namespace vh::demo {

using PieceId = std::uint32_t;

// Marks of threads. A new thread of a kind ends the one before it: the game grants a unit only eight threads,
// and a unit under fire would soon have none left to aim with.
namespace threads {
constexpr std::int32_t aim = 2, build = 16, walk = 32, rock = 64, yard = 128;  // aim: 2, 4, 8 by slot
}

// The piece at which others aim, without a shape of its own. Every model has it.
inline constexpr std::string_view aimMark = "aimmark";

// SweetSpot, Killed and HitByWeapon. The first pieces of `loose` fly off first.
void addLife(Script& script, PieceId body, const std::vector<PieceId>& loose);

struct WeaponRig {
    int slot;
    PieceId turret;  // turns to the heading
    PieceId sleeve;  // lifts to the pitch
    PieceId barrel;  // recoils
    PieceId flare;
    double degreesPerSecond = 120;
};
// Query, AimFrom, Aim and Fire of each slot, and one TargetCleared.
void addWeapons(Script& script, const std::vector<WeaponRig>& rigs);

// RockUnit: the body gives way to its own shot and swings back.
void addRecoil(Script& script, PieceId body);

// StartBuilding, StopBuilding and QueryNanoPiece of a builder that turns its crane to the site.
void addBuilder(Script& script, PieceId crane, PieceId nano, PieceId otherNano);
void addNanoPieces(Script& script, PieceId nano, PieceId otherNano);

}  // namespace vh::demo
