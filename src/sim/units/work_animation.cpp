/*
 * Tells a unit's script when work begins and ends, with workAnimOn keeping repeated calls from
 * telling it twice.
 */
#include "sim/units/work_animation.h"

#include "sim/core/trig.h"
#include "sim/units/slots.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <utility>

namespace vh::sim {

void startWorkAnimation(World& world, Unit& unit, Fixed x, Fixed z) {
    setSlotsManual(world, unit, working);
    if (std::exchange(unit.work.workAnimOn, true)) return;
    const Bam fromWork = retailDirection((unit.x - x).raw(), (unit.z - z).raw());
    // The angle is relative to the unit's heading and wraps within one turn: 0x1000 at heading
    // 0x3000 gives 0x6000.
    notifyUnitScript(world, unit, "StartBuilding", static_cast<Bam>(fromWork - unit.heading - 0x8000));
}

void stopWorkAnimation(World& world, Unit& unit) {
    unit.work.hoverWorkTarget = 0;
    unit.work.hoverGoal.reset();
    if (std::exchange(unit.work.workAnimOn, false)) notifyUnitScript(world, unit, "StopBuilding");
}

}  // namespace vh::sim
