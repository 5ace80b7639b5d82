/*
 * Decides whether a mission is won or lost. Losses arrive through missionLoss and can mark a
 * condition met at once, while stepMission looks at the units and the clock on each full second.
 * Both work on world.scripts.mission, where `met` carries a result from one evaluation to the
 * next. The first decisive verdict is put aside and becomes the outcome after a countdown, and
 * later evaluations do not change it.
 */
#include "sim/scenario/mission_script.h"

#include "sim/scenario/census.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim::scenario {
namespace {

using enum MissionCondition::Kind;

constexpr std::int32_t evaluationsOfGrace = 5;

// A unit at zero health may still be alive until its next turn, so health is tested as well.
// `qualifies` runs last and may therefore use unit.type without a test for null.
bool anyLive(const World& world, int owner, auto&& qualifies) {
    return std::ranges::any_of(world.roster.units, [&](const Unit& unit) {
        return unit.owner == owner && unit.type && unit.alive() && unit.health > Fixed() && qualifies(unit);
    });
}

// The player cannot give orders to the others, so they neither reach a goal nor keep him in the game.
bool obeys(const Unit& unit) { return unit.carrierId == 0 && !unit.underConstruction && unit.selectable; }
bool isMobile(const UnitType& type) { return type.maxVelocity > Fixed(); }

// The edge counts as inside. The radius is widened to 64 bits before it is squared, since from
// 46341 on its square no longer fits in 32.
bool isInCircle(const Unit& unit, const std::array<std::int32_t, 3>& circle) {
    const auto [x, z, radius] = circle;
    return distanceSq(unit.x, unit.z, Fixed::fromInt(x), Fixed::fromInt(z)) <= std::int64_t{radius} * radius;
}

// The line is five cells wide, so that nobody crosses it between two evaluations.
bool isOnLine(const Unit& unit, const MissionCondition& line) {
    const Cell cell = cellOf(unit);
    const bool northSouth = line.kind == UnitTypePassesX || line.kind == AnyUnitPassesX;
    // The shift turns map units into cells of 16: a line at 800 lies in cell 50 and is met from
    // cell 48 to cell 52.
    return std::abs((northSouth ? cell.x : cell.z) - (line.params[0] >> 4)) <= 2;
}

// Returns whether the condition is met now. Most stay met once they are; some only losses can meet.
bool isMet(const World& world, const MissionCondition& condition) {
    const auto isNamed = [&](const Unit& unit) { return condition.anyType || unit.type == condition.type; };
    // Once met, these conditions return true without a search, so the unit may leave or die
    // afterwards.
    const auto everOwns = [&](int owner, auto&& qualifies) {
        return condition.met || anyLive(world, owner, qualifies);
    };
    switch (condition.kind) {
        case MoveUnitToRadius:
            return everOwns(missionHuman, [&](const Unit& unit) {
                return isNamed(unit) && obeys(unit) && isInCircle(unit, condition.params);
            });
        case UnitTypePassesX:
        case UnitTypePassesZ:
            return everOwns(missionHuman,
                            [&](const Unit& unit) { return isNamed(unit) && isOnLine(unit, condition); });
        case AnyUnitPassesX:
        case AnyUnitPassesZ:
            return everOwns(missionComputer, [&](const Unit& unit) { return isOnLine(unit, condition); });
        case BuildUnitType:
            return everOwns(missionHuman,
                            [&](const Unit& unit) { return isNamed(unit) && !unit.underConstruction; });
        case DestroyAllUnits:
            // This and AllUnitsKilled are judged anew each time: a side that gets a fitting unit
            // again makes them unmet.
            return !anyLive(world, missionComputer, [](const Unit&) { return true; });
        case AllUnitsKilled:
            return !anyLive(world, missionHuman, obeys);
        case VictoryTimerRunsOut:
        case DeathTimerRunsOut:
            return world.scripts.mission->ticks >= std::int64_t{condition.params[0]} * ticksPerSecond;
        case KillEnemyCommander:
        case KillAllMobileUnits:
        case KillAllOfType:
        case KillUnitType:
        case CommanderKilled:
        case AllUnitsKilledOfType:
        case UnitTypeKilled:
        case CaptureUnitType:
            break;  // A loss meets these, or a capture.
    }
    return condition.met;
}

// Counts the loss, and returns whether it is the one that the condition has waited for.
bool isMetByLoss(const World& world, MissionCondition& condition, const UnitType& type, int owner) {
    const auto& commanders = world.scripts.mission->commanderTypes;
    const bool named = &type == condition.type, enemy = owner == missionComputer;
    const auto isNamed = [&](const Unit& unit) { return unit.type == condition.type; };
    switch (condition.kind) {
        case KillEnemyCommander:
            return enemy && &type == commanders[missionComputer];
        case CommanderKilled:
            return owner == missionHuman && &type == commanders[missionHuman];
        case KillUnitType:
            // With a counter of 3 the third such loss brings it to 0 and meets the condition; a
            // counter that starts at 0 never does.
            return named && enemy && condition.counter > 0 && --condition.counter == 0;
        case UnitTypeKilled:
            // Losses of either side count here. A counter of 0 or less is met by the first of
            // them, and saturation keeps further losses from wrapping it round to a positive
            // number.
            if (named) condition.counter = saturate32(std::int64_t{condition.counter} - 1);
            return named && condition.counter <= 0;
        case KillAllMobileUnits:
            // The lost unit must already be dead or have its new owner when this runs, or it would
            // be found among the survivors.
            return enemy && isMobile(type) &&
                   !anyLive(world, missionComputer, [](const Unit& unit) { return isMobile(*unit.type); });
        case KillAllOfType:
            return named && enemy && !anyLive(world, missionComputer, isNamed);
        case AllUnitsKilledOfType:
            return named && !anyLive(world, missionHuman, isNamed) &&
                   !anyLive(world, missionComputer, isNamed);
        case MoveUnitToRadius:
        case DestroyAllUnits:
        case VictoryTimerRunsOut:
        case UnitTypePassesX:
        case UnitTypePassesZ:
        case AllUnitsKilled:
        case DeathTimerRunsOut:
        case AnyUnitPassesX:
        case AnyUnitPassesZ:
        case BuildUnitType:
        case CaptureUnitType:
            break;  // No loss meets these by itself.
    }
    return false;
}

// Victory needs all its conditions, and wins over a defeat of the same second.
std::int32_t evaluate(World& world) {
    // `won` starts true and one unmet victory condition clears it, while a single met defeat
    // condition sets `lost`. The loop does not stop early, so each condition gets its update and
    // its sound.
    bool won = true, lost = false;
    for (MissionCondition& condition : world.scripts.mission->conditions) {
        condition.met = isMet(world, condition);
        emitConditionSound(world, condition);
        if (condition.victory) won &= condition.met;
        else lost |= condition.met;
    }
    return won ? verdict::won : lost ? verdict::lost : verdict::open;
}

}  // namespace

void missionLoss(World& world, const UnitType& type, int owner) {
    for (MissionCondition& condition : world.scripts.mission->conditions) {
        if (isMetByLoss(world, condition, type, owner)) condition.met = true;
        emitConditionSound(world, condition);
    }
}

void stepMission(World& world) {
    MissionScript& script = *world.scripts.mission;
    // The tick is counted first, so time runs on even when the script is disabled or decided.
    if (++script.ticks % ticksPerSecond != 0 || !script.enabled || script.outcome != verdict::open) return;
    const std::int32_t decision = evaluate(world);
    if (script.countdown >= 0) {
        // The decision sets 4; the following evaluations take it through 3, 2, 1 and 0 to -1, so
        // the outcome comes at the fifth.
        if (--script.countdown < 0) script.outcome = script.pendingOutcome;
    } else if (decision != verdict::open) {
        script.countdown = evaluationsOfGrace - 1;
        script.pendingOutcome = decision;
    }
}

}  // namespace vh::sim::scenario
