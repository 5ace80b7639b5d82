#pragma once

#include <cstdint>

// Aircraft that land on pads, to be repaired.
namespace vh::sim {

class World;
struct Unit;

namespace pads {

// These order a flyer to land on a pad: the first on the given one, the second on one that it picks. Both
// return false when the flyer cannot take the order or there is no such pad.
bool canLandOn(const World& world, const Unit& flyer, std::int32_t baseId);
bool landOnAirBase(World& world, std::int32_t id, std::int32_t baseId, bool append);
bool airRepairNow(World& world, std::int32_t id);

// Returns the id of a pad in reach if the flyer is damaged, otherwise 0.
std::int32_t airPadDetour(World& world, const Unit& flyer);
// Puts a visit to the pad in front of all the flyer's orders.
void pushAirPadLanding(World& world, Unit& flyer, std::int32_t padId);

// True when the flyer's front order is a visit to a pad. The functions after it are passes of a unit's turn.
bool isOnPadTrip(const Unit& flyer);
void tickAirPad(World& world, Unit& flyer);
void tickAutoAirRepair(World& world, Unit& flyer);
void tickOnPad(World& world, Unit& unit, Unit& pad);

// Renews each player's list of pads when it is due. Call it once a tick.
void refreshCaches(World& world);

}  // namespace pads
}  // namespace vh::sim
