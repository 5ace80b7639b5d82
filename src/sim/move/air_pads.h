#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Aircraft that land on pads for repair.
namespace vh::sim {

class World;

namespace pads {

bool onAirPad(const World& world, const Unit& unit);
bool airPadDamaged(const Unit& unit);
bool padPieceFree(const World& world, const Unit& pad, int piece);
void attachToPad(World& world, Unit& pad, Unit& unit, int piece);
void detachFromPad(World& world, Unit& unit);

std::int32_t airPadPick(World& world, Unit& unit);    // 0: none
std::int32_t airPadDetour(World& world, Unit& unit);  // the same, only for a damaged one

bool landOnAirBase(World& world, std::int32_t id, std::int32_t baseId, bool append);
bool airRepairNow(World& world, std::int32_t id);
void pushAirPadLanding(World& world, Unit& unit, std::int32_t padId);

void tickAutoAirRepair(World& world, Unit& unit);
void tickAirPad(World& world, Unit& unit);
void refreshCaches(World& world);

}  // namespace pads
}  // namespace vh::sim
