#pragma once

#include "sim/world/tick_output.h"
#include "sim/world/unit.h"

#include <cstdint>

// Units that carry others. What is carried has no place of its own on the ground: it hangs where its carrier
// holds it, keeps no orders that would move it, and dies with its carrier.
namespace vh::sim {

class World;

namespace transports {

// The orders.
bool canLoadInto(const World& world, std::int32_t cargoId, std::int32_t transportId);
void loadInto(World& world, std::int32_t cargoId, std::int32_t transportId, bool append);
void unloadAt(World& world, std::int32_t transportId, float x, float z, bool append);
bool hasCargoOrder(const Unit& transport);
bool tickTransport(World& world, Unit& transport);  // true: the load holds its body

// What the script of a ground transport does with a unit: takes hold of it, or lets go where there is room.
void scriptAttach(World& world, Unit& transport, std::int32_t cargoId, std::int32_t piece);
void scriptDrop(World& world, Unit& transport, std::int32_t cargoId);

// Who is on board. The list of a carrier may still name some that have left it.
bool isCarriedBy(const Unit* cargo, const Unit& carrier);
Unit* newestCargo(World& world, const Unit& carrier);  // null: nobody

bool canAttachCargo(const World& world, const Unit& transport, const Unit& cargo);
void attachCargo(World& world, Unit& transport, Unit& cargo, std::int32_t piece);
bool embarkInto(World& world, std::int32_t cargoId,
                std::int32_t transportId);  // at once, for mission scripts
void releaseCargo(World& world, Unit& transport, Unit& cargo, Fixed x, Fixed z);

Point3 cargoAttachPoint(const World& world, const Unit& transport, const Unit& cargo);
// Lies as its carrier lies. The piece that holds it may turn it further.
void carriedOrientation(const World& world, Unit& cargo, const Unit& carrier, std::int32_t piece);
void tickCarried(World& world, Unit& unit);  // goes where its carrier goes

}  // namespace transports
}  // namespace vh::sim
