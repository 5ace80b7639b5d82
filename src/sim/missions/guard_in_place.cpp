#include "sim/combat/ranges.h"
#include "sim/missions/guard.h"
#include "sim/orders/current_order.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::missions {
namespace {

// The slot lets go of what it aims at and looks round anew.
void lookAgain(World& world, Unit& unit, int slot) {
    setSlotMode(world, unit, slot, false);
    setSlotMode(world, unit, slot, true);
}

bool canStillHit(const World& world, const Unit& unit, int slot) {
    const Unit* const target = world.unit(unit.weapons.slotTarget[static_cast<std::size_t>(slot)]);
    return target && target->alive() && combat::slotInRange(world, unit, *target, slot) &&
           combat::slotClearShot(world, unit, *target, slot);
}

// After a hit one time in three, and whenever the target is out of its reach.
void reviewTargets(World& world, Unit& unit) {
    constexpr std::uint32_t firstHitNote = 0x200000, hitNotesOfSlots = 0xE00000;
    const int slots = slotCount(*unit.type);
    const std::uint32_t hits = unit.pendingEvents & hitNotesOfSlots;
    unit.pendingEvents &= ~hitNotesOfSlots;
    const bool movesOn = hits != 0 && world.gameRand(3) == 0;
    for (int slot = 0; slot < slots; ++slot)
        if ((movesOn && (hits & firstHitNote << slot)) || !canStillHit(world, unit, slot))
            lookAgain(world, unit, slot);
}

}  // namespace

void tickGuardNoMove(World& world, Unit& unit) {
    UnitMissions& missions = unit.missions;
    if (!missions.guardsInPlace || unit.type->maxVelocity > Fixed() || unit.underConstruction ||
        !unit.factory.productionQueue.empty() || unit.work.buildTarget != 0 || !unit.orders.empty()) {
        missions.noMoveGuardActive = false;
        return;
    }
    RetailMissionState& mission = missions.noMoveGuard;
    if (!std::exchange(missions.noMoveGuardActive, true)) mission = {};
    if (unit.paralysisTicks > 0 || !takeEvents(unit, mission, world.clock.tick).runs) return;
    std::int32_t pause = 150;
    if (!unit.type->weapons.empty()) {
        reviewTargets(world, unit);
        pause = 7 + world.gameRand(15);
    }
    mission.waitMask = mission_event::timer;
    mission.wakeTick = world.clock.tick + static_cast<std::uint32_t>(pause);
}

}  // namespace vh::sim::missions
