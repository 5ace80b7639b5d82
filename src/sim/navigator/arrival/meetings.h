#pragma once

#include "sim/core/fixed.h"
#include "sim/navigator/arrival/claimant.h"

// Two large crowds that come head on each move over to their own side, and pass like two columns on a road.
namespace vh::sim::nav {

struct Field;

// Starts the meetings that the look-ahead asked for and that contacts call for, and keeps or ends the running
// ones. Call it in every tick, after awareScan.
void meetScan(World& world);

// Steers a member whose crowd is moving over. Returns true and sets the aim, or false and leaves it alone.
// The field is null while it has not reached the unit; `cell` is the unit's.
bool meetAim(const Claimant& claimant, const Field* field, Cell cell, Fixed& aimX, Fixed& aimZ);

}  // namespace vh::sim::nav
