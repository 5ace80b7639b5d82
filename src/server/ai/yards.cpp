#include "server/ai/yards.h"

#include "server/ai/flood.h"
#include "server/ai/order_reading.h"
#include "server/ai/site_plan.h"
#include "sim/build/reclaim.h"
#include "sim/planes/features.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

namespace vh::ai {
namespace {

std::optional<Point> roomBefore(Turn& turn, const FactorySlot& factory, const Unit& unit,
                                std::optional<Point> hint) {
    const std::int32_t clear = bodySize(*unit.type) / 2 + 2;
    return flood(turn, {.walker = *unit.type,
                        .at = factory.at,
                        .factory = factory.type,
                        .roomDistance = clear,
                        .hint = hint})
        .room;
}

bool isOnItsWayTo(const Unit& unit, Point exit) {
    constexpr float samePoint = 32;
    return std::ranges::any_of(ordersOf(unit), [&](const sim::Order& order) {
        return leadsToPoint(order) && distance(goalOf(order), exit) <= samePoint;
    });
}

// What lies so near before the door that a new unit finds no room there. Factories face south.
std::optional<std::int32_t> doorstop(const sim::World& world, const FactorySlot& factory, const Unit& unit) {
    const sim::Terrain& terrain = world.terrain;
    const sim::CellRect yard = cellsAround(factory.at, factory.type->footprintX, factory.type->footprintZ);
    const sim::CellRect doorstep{yard.x, yard.z + yard.height, yard.width, bodySize(*unit.type)};
    std::optional<std::int32_t> found;
    sim::eachCell(doorstep, terrain.mapWidth, terrain.mapHeight, [&](std::size_t index) {
        const auto cell = static_cast<std::int32_t>(index);
        const auto anchor =
            sim::features::anchorAt(terrain, {cell % terrain.mapWidth, cell / terrain.mapWidth});
        if (found || !anchor) return;
        const auto feature = static_cast<std::int32_t>(terrain.landNav.indexOf(*anchor));
        const auto wreck = world.combat.corpseByCell.find(feature);
        const std::int32_t target = wreck == world.combat.corpseByCell.end() ? feature : -wreck->second;
        if (sim::build::reclaimTargetValid(world, target, false)) found = target;
    });
    return found;
}

// Whoever is shut in keeps the next one from being made.
void clearDoor(Turn& turn, const Unit& shutIn) {
    for (const FactorySlot& factory : sitePlanOf(turn).factories) {
        if (!boxOf(factory.at, *factory.type).contains(positionOf(shutIn))) continue;
        const std::optional<std::int32_t> target = doorstop(turn.world, factory, shutIn);
        if (!target) return;
        const Unit* nearest = nullptr;
        const auto away = [&](const Unit& unit) { return distanceSq(positionOf(unit), factory.at); };
        for (const Unit* const unit : turn.own())
            if (movesOnGround(*unit) && unit != &shutIn &&
                sim::build::canReclaim(turn.world, *unit, *target) &&
                (!nearest || away(*unit) < away(*nearest)))
                nearest = unit;
        if (nearest) turn.reclaim(nearest->id, *target, Queue::Front);
        return;
    }
}

}  // namespace

bool movesOnGround(const Unit& unit) {
    return isMobile(*unit.type) && !unit.type->canFly && unit.carrierId == 0 && !unit.underConstruction;
}

std::optional<Point> yardExit(Turn& turn, const Unit& unit) {
    if (!movesOnGround(unit)) return std::nullopt;
    const Point at = positionOf(unit);
    for (const FactorySlot& factory : sitePlanOf(turn).factories) {
        if (!factory.finished || !boxOf(factory.at, *factory.type).contains(at)) continue;
        const auto [answer, isNew] = turn.yardExits.try_emplace(unit.id);
        if (isNew) answer->second = roomBefore(turn, factory, unit, at);
        return answer->second;
    }
    return std::nullopt;
}

void exitFirst(Turn& turn, const Unit& unit) {
    if (const std::optional<Point> exit = yardExit(turn, unit)) turn.move(unit.id, *exit, Queue::Front);
}

std::optional<Point> doorPoint(Turn& turn, const Unit& unit) {
    const auto beside = static_cast<float>(bodySize(*unit.type) * cellSize / 2 + 2 * cellSize);
    for (const FactorySlot& factory : sitePlanOf(turn).factories) {
        const SiteBox near = boxOf(factory.at, *factory.type).grown(beside);
        if (near.with(positionOf(unit)) != near) continue;
        if (const std::optional<Point> room = roomBefore(turn, factory, unit, std::nullopt)) return room;
    }
    return std::nullopt;
}

void clearYards(Turn& turn) {
    constexpr Tick patience = 450;
    constexpr std::int32_t stuckSteps = 2;
    auto& waits = turn.brain.army.yardWaits;
    std::erase_if(waits, [&](const auto& entry) { return turn.now - entry.second >= patience; });
    for (const Unit* const unit : turn.own()) {
        const bool getsOn = !unit->orders.empty() && unit->motion.blockedSteps < stuckSteps;
        if (getsOn || movedAside(*unit) || waits.contains(unit->id)) continue;
        const std::optional<Point> exit = yardExit(turn, *unit);
        const bool isInYard = turn.yardExits.contains(unit->id);
        if (!isInYard || (exit && isOnItsWayTo(*unit, *exit))) continue;
        waits[unit->id] = turn.now;
        exit ? exitFirst(turn, *unit) : clearDoor(turn, *unit);
    }
}

}  // namespace vh::ai
