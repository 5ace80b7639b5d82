#pragma once

#include <cstdint>

// Aircraft that land on pads, to be repaired.
namespace vh::sim {

class World;
struct Unit;

namespace pads {

// The orders. False: it cannot, or there is no pad.
bool landOnAirBase(World& world, std::int32_t id, std::int32_t baseId, bool append);
bool airRepairNow(World& world, std::int32_t id);

std::int32_t airPadDetour(World& world, const Unit& flyer);  // a pad in reach if it is damaged, or 0
void pushAirPadLanding(World& world, Unit& flyer, std::int32_t padId);  // before all that it has to do

// The passes of a unit's turn.
bool isOnPadTrip(const Unit& flyer);
void tickAirPad(World& world, Unit& flyer);
void tickAutoAirRepair(World& world, Unit& flyer);
void tickOnPad(World& world, Unit& unit, Unit& pad);

void refreshCaches(World& world);  // once a tick

}  // namespace pads
}  // namespace vh::sim
