#pragma once

#include "sim/world/tick_output.h"
#include "sim/world/unit.h"

#include <cstdint>

// Units that carry others.
namespace vh::sim {

class World;

namespace transports {

bool canLoadInto(const World& world, std::int32_t cargoId, std::int32_t transportId);
bool canAttachCargo(const World& world, const Unit& transport, const Unit& cargo);
Point3 cargoAttachPoint(const World& world, const Unit& transport, const Unit& cargo);
void carriedOrientation(World& world, Unit& cargo, const Unit& carrier, int piece);
Fixed transportGoalHeight(const World& world, Fixed x, Fixed z, std::int32_t above);

void loadInto(World& world, std::int32_t cargoId, std::int32_t transportId, bool append);
void unloadAt(World& world, std::int32_t transportId, float x, float z, Fixed value, bool append);
bool embarkInto(World& world, std::int32_t cargoId, std::int32_t transportId);

void attachCargo(World& world, Unit& transport, Unit& cargo, int piece);
void releaseCargo(World& world, Unit& transport, Unit& cargo, Fixed x, Fixed z);
void startTransportScript(World& world, Unit& transport, bool drop, std::uint32_t cargo, std::uint32_t point);

bool tickTransport(World& world, Unit& transport);  // true: the load holds its body
void tickCarried(World& world, Unit& unit);         // goes where its carrier goes

}  // namespace transports
}  // namespace vh::sim
