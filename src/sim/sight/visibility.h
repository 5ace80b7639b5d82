#pragma once

#include "sim/core/cells.h"

#include <cstdint>

namespace vh::sim {

class World;
struct Unit;

bool playerSees(const World& world, int player, const Unit& unit);
bool playerSeesGround(const World& world, int player, SightCell cell);
bool sonarContact(const World& world, int player, const Unit& unit);

void noteCloaked(World& world, const Unit& unit);  // transports on their way to it lose it
void breakCloak(const World& world, Unit& unit, std::uint32_t ticks);  // it shoots or works, and is seen

namespace sight {

void collectSonar(World& world);
void refreshVisibleLists(World& world, int player);  // every few ticks
void rebuildVisibleLists(World& world, int player);
void tickCloakProximity(World& world);  // enemies close by see through a cloak

}  // namespace sight
}  // namespace vh::sim
