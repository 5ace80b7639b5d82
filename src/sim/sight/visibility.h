#pragma once

#include "sim/core/cells.h"

#include <cstdint>

namespace vh::sim {

class World;
struct Unit;

bool playerSees(const World& world, int player, const Unit& unit);
bool playerSeesGround(const World& world, int player, SightCell cell);
bool sonarContact(const World& world, int player, const Unit& unit);

// Makes transports that are on their way to the unit lose it.
void noteCloaked(World& world, const Unit& unit);
// Keeps a unit that shoots or works from cloaking for so many ticks.
void breakCloak(const World& world, Unit& unit, std::uint32_t ticks);

namespace sight {

void collectSonar(World& world);
// True every few ticks, when the player's lists of visible units are due.
bool looksAround(World& world, int player);
// Renews the lists of these players, a bit for each. One pass serves them all: it reads every unit.
void rebuildVisibleLists(World& world, std::uint32_t players);
// Uncloaks the units that have an enemy close by.
void tickCloakProximity(World& world);

}  // namespace sight
}  // namespace vh::sim
