#pragma once

#include "sim/world/tick_output.h"
#include "sim/world/unit.h"

#include <cstddef>
#include <cstdint>

// Factories.
namespace vh::sim {

class World;

namespace build {

void train(World& world, std::int32_t factoryId, const UnitType* type, std::int32_t count);
void orderTrain(World& world, std::int32_t factoryId, const UnitType* type, std::int32_t count, bool append);
void dequeue(World& world, std::int32_t factoryId, const UnitType* type, std::int32_t count);
void setRepeat(World& world, std::int32_t factoryId, const UnitType* type);

void tickProduction(World& world, std::int32_t factoryId);  // may spawn

// One tick of work on what a factory makes, by the factory itself or by a builder that helps it. Whoever is
// told that it is done finishes the production.
enum class ProductionStep { Stalled, Worked, Done };
ProductionStep vhProductionWork(World& world, Unit& worker, Unit& factory, Unit& child);
void finishProduction(World& world, Unit& factory, Unit& child);

Unit* productionOwnerOf(World& world, const Unit& unit);
Unit* factoryOutputOf(World& world, const Unit& unit);
void killProductionOutput(World& world, Unit& factory, bool destroyIt);
std::int32_t queuedStock(const World& world, const Unit& unit, int slot);

// The yard: its door, the room in front of it, and what has just left it.
void clearYardDoor(World& world, Unit& factory);
void clearProductionRoom(World& world, Unit& factory, const UnitType& type, Fixed x, Fixed z);
void parkProductionOutput(World& world, std::int32_t id, std::int32_t factoryId);
void leaveFactoryYard(World& world, std::int32_t id);
Unit* finishAsFeature(World& world, std::int32_t id);

}  // namespace build
}  // namespace vh::sim
