#include "sim/navigator/steering/ending/liveness.h"

#include "sim/navigator/arrival/life.h"
#include "sim/navigator/members/accepts.h"
#include "sim/navigator/steering/patience.h"
#include "sim/world/unit_facts.h"

namespace vh::sim::nav {
namespace {

// A unit that the navigator does not move is as alive as its last attempt to drive.
std::optional<Life> lifeOfOutsider(const Navigator& nav, const Unit& unit, Tick now) {
    if (nav.steering.yields.contains(unit.id)) return Life{now, now};
    const MissionKind kind = kindOf(unit);
    // A guard that has never had to register was at its post from the start.
    if (unit.orders.empty() || hasArrived(currentOf(unit)) || kind == MissionKind::Guard) return std::nullopt;
    if (kind == MissionKind::Attack) return Life{now, now};
    const Tick stepped = std::max(1U, unit.motion.lastStepTick);
    return Life{stepped, stepped + 1};
}

// An enemy in the way keeps an order alive on purpose: it will move or die, and the player can see it.
std::optional<Life> lifeOfBlocker(const Mover& mover, std::int32_t id) {
    const Unit* const other = living(mover.world, id);
    if (!other) return std::nullopt;
    if (!mover.world.allied(other->owner, mover.unit.owner) || mover.nav.core.isPending(id))
        return Life{mover.now, mover.now};
    const Member* const member = mover.nav.core.members.find(id);
    return member ? lifeOf(*member, mover.now) : lifeOfOutsider(mover.nav, *other, mover.now);
}

}  // namespace

bool swappedLately(const Navigator& nav, std::int32_t id, Tick now) {
    const auto swapped = nav.steering.swapTicks.find(id);
    return swapped != nav.steering.swapTicks.end() && now - swapped->second < patience::swapCooldown;
}

void liveGain(Mover& mover) {
    Member& member = mover.member;
    const bool helped = member.asideTick != never && mover.now - member.asideTick < asideGrace;
    if (!helped && !swappedLately(mover.nav, member.unit, mover.now)) showLife(member, mover.now);
}

bool liveStep(Mover& mover, Cell to) {
    const Bodies blockers = stepBodies(mover.world, mover.unit, mover.cell, to);
    bool allStale = !blockers.empty();
    for (const std::int32_t id : blockers) {
        const std::optional<Life> life = lifeOfBlocker(mover, id);
        if (!life) continue;
        allStale = false;
        inheritLife(mover.member, std::min(life->live, mover.now), life->stand, mover.now);
    }
    return allStale;
}

}  // namespace vh::sim::nav
