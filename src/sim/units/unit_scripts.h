#pragma once

#include "sim/units/script_values.h"
#include "sim/world/unit_script.h"

#include <array>
#include <cstdint>
#include <string_view>

// How the World talks with the scripts of its units. Callers name what has happened; whether the unit has a
// script, and the script a function for it, is settled here.
namespace vh::sim {

class World;
struct Unit;
struct UnitType;

void startUnitScript(World& world, Unit& unit, bool complete);
void dropUnitScript(World& world, UnitScript& script);
void tickUnitScript(World& world, Unit& unit);

// Starts a function of the script and lets it run until it first waits.
void notifyUnitScript(World& world, Unit& unit, std::string_view function, std::int32_t first = 0,
                      std::int32_t second = 0);
// Starts the script function "Activate" or "Deactivate", but only when the state changes.
void switchScriptEdge(World& world, Unit& unit, bool on);
// Tells the script of a new pace, of a turn, and that the unit has taken to the air.
void notifyMovement(World& world, Unit& unit);

// The unit dies. Answers what it leaves: 0 nothing, 1 its wreck, 2 what remains when that is broken, and so
// on. The script goes on as long as it plays the death; without one, the unit has no script any more.
std::int32_t startDeathScript(World& world, Unit& unit);

// Functions that answer with a piece. They run on a copy, so that anybody may ask at any time.
std::int32_t queryUnitScript(const World& world, const Unit& unit,
                             std::string_view function);  // -1 = no answer
// Asks the script for the pieces that flyers may land on; -1 stands for no piece.
std::array<std::int32_t, 4> queryLandingPads(const World& world, const Unit& pad);

// Weapon slots in their scripts. Aiming goes on until the script has reported to the unit's aimFlags.
enum class WeaponCall { Aim, Fire, Query, AimFrom };
std::string_view weaponFunction(WeaponCall call, const UnitType& type, int slot);
void startAiming(World& world, Unit& unit, int slot, std::int32_t yaw, std::int32_t pitch);
bool isAiming(const World& world, const Unit& unit, int slot);

RetailGetUnit scriptGetWords(const World& world, std::int32_t id);

}  // namespace vh::sim
