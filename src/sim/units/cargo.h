#pragma once

#include "sim/world/tick_output.h"
#include "sim/world/unit.h"

#include <cstdint>

// Who is on board of whom.
namespace vh::sim {

class World;

// True when `cargo` is alive and aboard the carrier, whose own list may still name units that have left.
bool isCarriedBy(const Unit* cargo, const Unit& carrier);
// Returns the unit that was loaded last, or null when the transport is empty.
Unit* newestCargo(World& world, const Unit& carrier);
bool canAttachCargo(const World& world, const Unit& transport, const Unit& cargo);
void attachCargo(World& world, Unit& transport, Unit& cargo, std::int32_t piece);
bool embarkInto(World& world, std::int32_t cargoId,
                std::int32_t transportId);  // at once, for mission scripts
void releaseCargo(World& world, Unit& transport, Unit& cargo, Fixed x, Fixed z);
// Flyers take to the air, others get out on the nearest free ground. Without any they stay on board.
void letOut(World& world, Unit& carrier, Unit& cargo);
Point3 cargoAttachPoint(const World& world, const Unit& transport, const Unit& cargo);
// Lies as its carrier lies. The piece that holds it may turn it further.
void carriedOrientation(const World& world, Unit& cargo, const Unit& carrier, std::int32_t piece);
// What the script of a ground transport does with a unit: takes hold of it, or lets go where there is room.
void scriptAttach(World& world, Unit& transport, std::int32_t cargoId, std::int32_t piece);
void scriptDrop(World& world, Unit& transport, std::int32_t cargoId);

bool canStandAt(const World& world, const Unit& cargo, Fixed x, Fixed z);

}  // namespace vh::sim
