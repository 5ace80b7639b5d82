/*
 * Keeps the list of types that a factory is to make, and the one it repeats. The front entry of
 * productionQueue is the one in work, and factory.childId names the unit being made for it. Taking
 * the front entry away therefore also means killing that unit and forgetting it, or the two would
 * no longer agree. Requests that name a factory by id do nothing when it is missing, dead or
 * without a type.
 */
#include "sim/build/build_orders.h"
#include "sim/build/production.h"
#include "sim/combat/death.h"
#include "sim/combat/stop.h"
#include "sim/orders/entry.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::build {
namespace {

Unit* livingFactory(World& world, std::int32_t id) {
    Unit* const unit = world.unit(id);
    return unit && unit->alive() && unit->type ? unit : nullptr;
}

bool stands(const Unit& unit) { return unit.type->maxVelocity <= Fixed(); }

// A builder that makes units on the way has no other work beside it.
void stopOtherWork(World& world, Unit& builder) {
    cancelBuilds(world, builder.id);
    orders::clearOrders(world, builder);
    builder.flight.idleLanding.reset();
    builder.missions.standbyActive = false;
    builder.lastSearchTick = -1;
}

}  // namespace

void train(World& world, std::int32_t factoryId, const UnitType* type, std::int32_t count) {
    Unit* const unit = livingFactory(world, factoryId);
    if (!unit || !type || !buildAllowed(world, type)) return;
    std::vector<const UnitType*>& queue = unit->factory.productionQueue;
    // A count of zero or less still adds one entry. The outer max keeps resize from ever
    // shortening the queue: 998 entries and a count of 5 end at 1000.
    const std::size_t wished = queue.size() + static_cast<std::size_t>(std::max(1, count));
    queue.resize(std::max(queue.size(), std::min(wished, longestProduction)), type);
}

void dequeue(World& world, std::int32_t factoryId, const UnitType* type, std::int32_t count) {
    Unit* const unit = livingFactory(world, factoryId);
    if (!unit || !type) return;
    std::vector<const UnitType*>& queue = unit->factory.productionQueue;
    for (; count > 0; --count) {
        const auto last = std::find(queue.rbegin(), queue.rend(), type);
        if (last == queue.rend()) break;
        // base() lies one past the entry found, hence the step back. Removal starts at the end:
        // with A, B, A the first A taken off is the last one, and only the second removal ends the
        // work in hand.
        const auto entry = std::prev(last.base());
        if (entry == queue.begin()) {
            combat::killProductionOutput(world, *unit, true);
            unit->factory.forgetChild();
        }
        queue.erase(entry);
    }
    if (unit->factory.repeatType != type || std::ranges::find(queue, type) != queue.end()) return;
    unit->factory.repeatType = nullptr;
    if (!stands(*unit)) unit->standing.rallyOrders.clear();
}

void setRepeat(World& world, std::int32_t factoryId, const UnitType* type) {
    Unit* const unit = livingFactory(world, factoryId);
    if (!unit || !type || !buildAllowed(world, type)) return;
    UnitFactory& factory = unit->factory;
    if (factory.repeatType == type) {
        factory.repeatType = nullptr;
        combat::killProductionOutput(world, *unit, true);
        factory.forgetChild();
        factory.productionQueue.clear();
        if (!stands(*unit)) unit->standing.rallyOrders.clear();
        return;
    }
    if (!stands(*unit)) stopOtherWork(world, *unit);
    factory.repeatType = type;
    // Entries already waiting stay as they are; the type is added only when there is nothing to
    // begin with.
    if (factory.productionQueue.empty()) factory.productionQueue.push_back(type);
}

Unit* productionOwnerOf(World& world, const Unit& unit) {
    // Both sides must name each other, and the front of the queue must still ask for this type.
    if (!unit.underConstruction || unit.site.yardHostId == 0) return nullptr;
    Unit* const factory = livingFactory(world, unit.site.yardHostId);
    if (!factory || factory->factory.childId != unit.id || factory->owner != unit.owner) return nullptr;
    const std::vector<const UnitType*>& queue = factory->factory.productionQueue;
    return !queue.empty() && queue.front() == unit.type ? factory : nullptr;
}

}  // namespace vh::sim::build
