#pragma once

#include "sim/core/fixed.h"

#include <cstdint>

// The orders to load and to unload. How a transport carries them out is in transports.h.
namespace vh::sim {

class World;
struct Order;
struct Unit;
struct UnitType;

namespace transports {

// True when not even the top of the unit is above the sea. No transport can reach it there.
bool isSubmerged(const World& world, const Unit& unit);
// Whether one more unit of this type fits in beside those on board.
bool hasRoomFor(const World& world, const Unit& transport, const UnitType& cargo);
// True when both are ready, of one owner, and the transport can take such a unit and has room for it.
bool canLoadInto(const World& world, std::int32_t cargoId, std::int32_t transportId);
// The orders themselves: one fetches the unit, the other sets down whoever was loaded last.
Order pickUp(const Unit& cargo);
Order setDown(const UnitType& transport, Fixed x, Fixed z);
// Whether the transport still has an order to pick the unit up.
bool isFetching(const World& world, std::int32_t transportId, const Unit& cargo);
// Both give the transport an order, which replaces its others unless `append` is set.
void loadInto(World& world, std::int32_t cargoId, std::int32_t transportId, bool append);
void unloadAt(World& world, std::int32_t transportId, float x, float z, bool append);

}  // namespace transports
}  // namespace vh::sim
