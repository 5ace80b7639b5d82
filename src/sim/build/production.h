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
void setRepeat(World& world, std::int32_t factoryId, const UnitType* type);  // the same again: no longer

// A factory's part of its turn. May spawn, and so move every unit in memory.
void tickFactory(World& world, std::int32_t factoryId);

// One tick of work on what a factory makes, by the factory itself or by a builder that helps it. Whoever is
// told that it is done finishes the production.
enum class ProductionStep { Stalled, Worked, Done };
ProductionStep vhProductionWork(World& world, Unit& worker, Unit& factory, Unit& child);
void finishProduction(World& world, Unit& factory, Unit& child);

Unit* productionOwnerOf(World& world, const Unit& unit);  // the factory that makes it now, or null

// Keeps the way out of a yard free, and room before a builder that makes units on the move.
void clearYardDoor(World& world, const Unit& factory);
void clearProductionRoom(World& world, Unit& builder, const UnitType& type);

// Sends a unit that has just been finished away from its factory.
void parkProductionOutput(World& world, Unit& unit, const Unit& factory);
void leaveFactoryYard(World& world, std::int32_t id);  // a builder that has helped inside the yard
Unit* finishAsFeature(World& world, std::int32_t id);  // a wall becomes part of the map

}  // namespace build
}  // namespace vh::sim
