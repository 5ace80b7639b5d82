#pragma once

#include "sim/world/unit.h"

#include <cstddef>
#include <cstdint>

// Factories: what they shall make, the making, and how it gets out of the yard.
namespace vh::sim {

class World;

namespace build {

// However often somebody clicks, a factory remembers only so many wishes.
constexpr std::size_t longestProduction = 1000;

void train(World& world, std::int32_t factoryId, const UnitType* type, std::int32_t count);
void dequeue(World& world, std::int32_t factoryId, const UnitType* type, std::int32_t count);
// Makes the factory build the type again and again. Naming the same type once more ends that.
void setRepeat(World& world, std::int32_t factoryId, const UnitType* type);

// A factory's part of its turn. May spawn, and so move every unit in memory.
void tickFactory(World& world, std::int32_t factoryId);

// One tick of work on what a factory makes, by the factory itself or by a builder that helps it. Whoever is
// told that it is done finishes the production.
enum class ProductionStep { Stalled, Worked, Done };
ProductionStep vhProductionWork(World& world, Unit& worker, Unit& factory, Unit& child);
void finishProduction(World& world, Unit& factory, Unit& child);

// Returns the factory that is making the unit now, or null.
Unit* productionOwnerOf(World& world, const Unit& unit);

// Lets the unit remember where it stands. When its current move leads nowhere, it then gives up as soon as it
// is out of the way.
void markAsExit(Unit& unit);
// Keeps the way out of a yard free, and room before a builder that makes units on the move.
void clearYardDoor(World& world, const Unit& factory);
void clearProductionRoom(World& world, Unit& builder, const UnitType& type);

// Sends a unit that has just been finished away from its factory.
void parkProductionOutput(World& world, Unit& unit, const Unit& factory);
// Whether a new unit gets out of the yard, step by step and past whoever can make way.
bool canLeaveYard(const World& world, const Unit& unit, const Unit& factory);
// Puts the way out of the yard in front of the new unit's first order. Its route may have to wait for those
// of an army: it does so outside, where it keeps nobody from coming out.
void leaveByTheDoor(World& world, Unit& unit, const Unit& factory);
// Sends an idle builder that has helped inside a yard out of it.
void leaveFactoryYard(World& world, std::int32_t id);
// Turns a finished wall into a feature of the map.
Unit* finishAsFeature(World& world, std::int32_t id);

}  // namespace build
}  // namespace vh::sim
