#pragma once

#include "sim/navigator/arrival/claimant.h"

#include <cstdint>

// The places of members, whichever scheme hands them out: a ring, a formation, or a set of slots.
namespace vh::sim::nav {

struct Field;

// Sees to it that the member gets a place of its own at its goal, now or in a later tick. Call it in every
// step in which the group has a usable field; `cell` is the unit's.
void claimSlot(const Claimant& claimant, Cell cell);

// Returns the group's set of `count` slots round the member's target cell. It is empty, and not `ready`,
// while the field does not reach far enough; the field is then asked to grow.
Slots& slotsFor(const Claimant& claimant, std::int32_t count);

// Claims the member's next cell when that lies in a passage one footprint wide, so that two members do not
// wedge each other in its mouth. The field is null while it has not reached the unit.
void updateClaim(const Claimant& claimant, const Field* field, Cell cell);

}  // namespace vh::sim::nav
