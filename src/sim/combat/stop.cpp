#include "sim/combat/stop.h"

#include "sim/combat/death.h"
#include "sim/orders/entry.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>
#include <utility>

namespace vh::sim::combat {

void stop(World& world, std::int32_t id) {
    Unit* const unit = world.unit(id);
    if (!unit) return;
    orders::clearOrders(world, *unit);
    unit->standing.rallyOrders.clear();
    unit->weapons.stockJobs = {};
    unit->flight.idleLanding.reset();
    unit->missions.standbyActive = false;
    if (std::exchange(unit->flight.autoRepairSent, false))
        unit->flight.autoRepairHold = std::max(unit->health, Fixed::fromRaw(1));
    unit->factory.repeatType = nullptr;
    combat::killProductionOutput(world, *unit, true);
    unit->factory.productionQueue.clear();
    unit->factory.forgetChild();
}

void killProductionOutput(World& world, Unit& factory, bool atOnce) {
    Unit* const child = world.unit(factory.factory.childId);
    if (factory.factory.childId == 0 || !factory.type || factory.type->maxVelocity > Fixed()) return;
    factory.factory.forgetChild();
    if (!child || !child->alive() || !child->underConstruction || child->site.yardHostId != factory.id ||
        child->owner != factory.owner)
        return;
    child->site.yardHostId = 0;
    child->site.siteWorked = false;
    child->health = Fixed();
    child->death.deathCause = death_cause::givenUp;
    child->hits.lastAttackerId = factory.id;
    child->hits.lastAttackerOwner = factory.owner;
    if (atOnce) sweepDeath(world, *child);
}

}  // namespace vh::sim::combat
