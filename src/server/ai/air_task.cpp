#include "server/ai/air_task.h"

#include "server/ai/marching.h"
#include "server/ai/squads.h"
#include "server/ai/stocktaking.h"

namespace vh::ai {
namespace {

Point pointOnEdge(Dice& dice, Point size) {
    const auto along = [&](float length) { return static_cast<float>(dice.below(toInt32(length))); };
    const auto end = [&](float length) { return dice.below(2) == 1 ? 0 : length - 1; };
    return dice.below(2) == 1 ? Point{along(size.x), end(size.z)} : Point{end(size.x), along(size.z)};
}

// The larger the map, the wider the round.
void patrolBase(Turn& turn, Point base) {
    Dice& dice = turn.brain.dice;
    const Point reach = turn.mapSize() * (1.0f / cellSize);
    const auto offset = [&](float most) { return static_cast<float>(dice.below(toInt32(2 * most))) - most; };
    const std::int32_t points = 2 + dice.below(2);
    for (std::int32_t i = 0; i < points; ++i) {
        const Point point = base + Point{offset(reach.x), offset(reach.z)};
        for (const UnitId id : turn.brain.squads.flyers)
            if (!turn.brain.army.defenders.contains(id))
                i == 0 ? turn.move(id, point) : turn.patrol(id, point, Queue::Append);
    }
}

// Nobody will join them any more, and the last building of an enemy may lie beside all their patrols.
void attackWhatIsLeft(Turn& turn, Point from) {
    std::map<const UnitType*, const Unit*> targets;
    for (const UnitId id : turn.brain.squads.flyers) {
        const Unit* const flyer = turn.living(id);
        if (!flyer) continue;
        const auto [known, isNew] = targets.try_emplace(flyer->type);
        if (isNew) known->second = nearestTarget(turn, *flyer->type, from);
        if (known->second) turn.attack(id, known->second->id);
    }
}

}  // namespace

void taskAir(Turn& turn) {
    constexpr std::size_t enoughToRaid = 5;
    const Squad& flyers = turn.brain.squads.flyers;
    const std::optional<Point> middle = centroid(turn, flyers);
    if (!middle) return;
    if (turn.temper.aggressive && !expectsReinforcements(turn)) {
        attackWhatIsLeft(turn, *middle);
    } else if (turn.temper.aggressive && flyers.size() >= enoughToRaid) {
        const Point edge = pointOnEdge(turn.brain.dice, turn.mapSize());
        for (const UnitId id : flyers) turn.patrol(id, edge);
    } else if (turn.brain.base.centre) {
        patrolBase(turn, *turn.brain.base.centre);
    } else if (const Unit* const enemy = nearestEnemy(turn, *middle, Among::All)) {
        for (const UnitId id : flyers) turn.patrol(id, positionOf(*enemy), Queue::Append);
    }
}

}  // namespace vh::ai
