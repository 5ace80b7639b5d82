/*
 * Finds the unit a group is after and reads how near an attacker goes from the weapon slot that
 * combat picks.
 */
#include "sim/navigator/rings/reach.h"

#include "sim/combat/firing_spots.h"
#include "sim/types/unit_type.h"
#include "sim/world/navigator/group.h"
#include "sim/world/world.h"

namespace vh::sim::nav {

const Unit* targetOf(const World& world, const Group& group) {
    const Unit* const target = world.unit(group.targetId);
    // Callers go on to dereference the type, so a target without one counts as gone.
    return target && target->alive() && target->type ? target : nullptr;
}

Reach reachPx(const Unit& unit, const Unit& target) {
    if (!unit.type || !target.type) return {};
    const int slot = combat::approachSlot(unit);
    if (slot < 0) return {};
    return {unit.type->weapons[at(slot)].range, combat::approachNeedsClearLine(unit, target)};
}

}  // namespace vh::sim::nav
