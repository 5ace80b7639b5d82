#include "server/ai/yards.h"

#include "server/ai/flood.h"
#include "server/ai/order_reading.h"
#include "server/ai/site_plan.h"
#include "sim/world/unit_facts.h"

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
        if (!exit || isOnItsWayTo(*unit, *exit)) continue;
        waits[unit->id] = turn.now;
        exitFirst(turn, *unit);
    }
}

}  // namespace vh::ai
