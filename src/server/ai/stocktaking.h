#pragma once

#include "server/ai/turn.h"

// Keeps the brain's picture of its own side fresh.
namespace vh::ai {

// Notes when the commander loses health.
void watchCommander(Turn& turn);
// False once it is known that no such unit can begin where the factory sets its products down: the water may
// be too shallow there for a ship, and at the rim of a map buildings stand where no unit can.
bool hasGroundFor(const Turn& turn, const Unit& factory, const UnitType& product);
// True for a finished constructor, and for a factory that has ground for one of its products.
bool canBuild(Turn& turn, const Unit& unit);
// False when nobody is left who could build. An army then has nothing to wait for.
inline bool expectsReinforcements(const Turn& turn) { return turn.brain.base.builderCount > 0; }
// Counts the finished units, and finds the centre of the base.
void countBase(Turn& turn);
// Works out anew what each type is worth, now that the player owns so many of it.
void appraiseTypes(Turn& turn);
// Strikes out for good the buildings that need a vent or a depth of water which the map does not have.
void blockDryTypes(Turn& turn);
Census& censusOf(Turn& turn);
// True when the map's wind can make a mill worth building.
bool isWindy(const sim::World& world);

}  // namespace vh::ai
