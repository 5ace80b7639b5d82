/*
 * Looks in a window round the unit for a way past bodies at rest and stores it in the member's
 * `steps`. The three entry points share findDetour and differ in window size, in scoring by field
 * or by distance, and in the limit that the end of the way must beat. A success leaves the member
 * held for a tick, and the steps are walked afterwards.
 */
#include "sim/navigator/steering/remedies/detours.h"

#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/bodies/window_search.h"
#include "sim/navigator/members/upkeep.h"
#include "sim/navigator/steering/motion.h"
#include "sim/navigator/steering/patience.h"

#include <algorithm>
#include <cstdint>

namespace vh::sim::nav {
namespace {

constexpr std::int64_t leastGain = 2;  // Cells.

// Bodies that move do not block the search, as they may be gone when the unit gets there. A
// standing unit without orders or without a member counts as staying.
bool staysPut(const Mover& mover, std::int32_t id) {
    const Unit* const other = mover.world.unit(id);
    if (!other || other->speed != Fixed()) return false;
    const Member* const member = other->orders.empty() ? nullptr : mover.nav.core.members.find(id);
    return !member || hasStopped(*member) || member->state == MemberState::Held;
}

// The score is what the field says, or without one the squared distance to the goal. Only a way that ends
// below `most` will do.
template <std::int32_t Radius>
bool findDetour(Mover& mover, const Field* field, std::int64_t most = INT64_MAX) {
    const Cell goal = mover.goal();
    const auto scoreOf = [&](Cell cell) {
        return field ? std::int64_t{field->cellAt(cell)} : cellsApartSq(cell, goal);
    };

    WindowSearch<Radius> search(mover.plane, mover.cell);
    auto hasRoom = search.remembering([&](Cell cell) {
        return !anyBody(mover.world, mover.body.at(cell), mover.unit.id,
                        [&](std::int32_t id) { return staysPut(mover, id); });
    });
    Cell best = mover.cell;
    // The limit can only lower the start, so a way has to beat both the present cell and `most`.
    const std::int64_t start = std::min(scoreOf(best), most);
    std::int64_t bestScore = start;
    search.run([&](Cell from, Cell to) { return allOfStep(from, to, hasRoom); },
               [&](Cell cell) {
                   // The goal is taken whatever its score and ends the search. Otherwise only a
                   // strictly better score replaces the best, so the first of equals stays.
                   if (const std::int64_t score = scoreOf(cell); score < bestScore || cell == goal) {
                       best = cell;
                       bestScore = score;
                   }
                   return cell == goal ? SearchOn::No : SearchOn::FromHere;
               });

    // Both branches ask for two cells, in different units. Squared distances need their roots:
    // from 100 to 81 gains 10 - 9 = 1 and fails, while from 100 to 64 gains 2 and passes.
    const bool pays = field ? start - bestScore >= leastGain * straightCost
                            : rootOf(start) - rootOf(bestScore) >= leastGain;
    // Reaching the goal needs no least gain, so a member one cell away can still go round to it.
    if (best == mover.cell || (best != goal && !pays)) return false;
    Member& member = mover.member;
    search.readWay(best, member.steps);
    member.detourBest = member.bestEver;
    // This resets `stepsTicks` and `restCount`, so the new way gets its full time and no old hold
    // counts against it.
    holdBeforeSteps(member, mover.now);
    ++mover.nav.stats.detours;
    return true;
}

}  // namespace

bool localDetour(Mover& mover, const Field* field) {
    return isLargeCrowd(mover.nav.core, mover.member.commandKey) ? findDetour<24>(mover, field)
                                                                 : findDetour<12>(mover, field);
}

bool detourToPlace(Mover& mover) {
    const Member& member = mover.member;
    const bool isKnown = member.windowGoal == member.goalCell && member.windowGoalDist >= 0;
    // The noted distance counts only if it was taken for the present goal. It is turned into cells
    // and squared to match the scores: ten cells give a limit of 100.
    return findDetour<24>(mover, nullptr, isKnown ? square(member.windowGoalDist / cellSize) : INT64_MAX);
}

bool gropesWithoutField(Mover& mover) {
    constexpr Tick fieldOverdue = 60;
    Member& member = mover.member;
    const Tick asked = mover.group.requestSince;
    // Any group field, even one that is still growing, rules this out. So does a request less than
    // 60 ticks old.
    if (mover.groupField || asked == never || mover.now - asked < fieldOverdue) return false;
    const bool stands =
        member.state == MemberState::Waiting || (mover.isHeld() && member.restCount >= patience::firstDetour);
    // The turn is tested before the search, so that a waiting unit searches at most once in 30
    // ticks and a crowd spreads its searches out.
    if (!stands || !mover.hasTurn(patience::grope) || !localDetour(mover, nullptr)) return false;
    member.why = Why::HoldDetour;
    stop(mover.unit);
    return true;
}

}  // namespace vh::sim::nav
