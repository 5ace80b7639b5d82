/*
 * Looks one cell round the member for a step that gets it past a unit or a reserved cell, and
 * records that step as the member's via cell. flowStep and makeRoom try candidates in order and
 * return the first stride that passes freeStride, while sidestep sets the via cell without a
 * stride. The first two share the drive memo: flowStep writes where the member came from and went,
 * so that the next call does not undo the step, and makeRoom clears it. Nothing in the member
 * changes when no candidate is found.
 */
#include "sim/navigator/steering/remedies/dodges.h"

#include "sim/core/require.h"
#include "sim/navigator/arrival/packing.h"
#include "sim/navigator/steering/course.h"
#include "sim/navigator/steering/patience.h"

#include <algorithm>
#include <array>

namespace vh::sim::nav {
namespace {

// Returns how far a cell is from where the member wants to be, on a scale that depends on what it aims at.
std::int64_t flowMeasure(const Mover& mover, const Aim& aim, Cell cell) {
    // Squared cells here and for a lane, path cost for the field. Such values compare only under
    // one and the same aim.
    if (aim.direct) return cellsApartSq(cell, mover.goal());
    if (aim.laneCell != noCell) return cellsApartSq(cell, mover.plane.cellOf(aim.laneCell));
    return aim.field->cellAt(cell);
}

// Until flowUntil runs out, a step with a part against the remembered flow direction is refused.
// With flow (1, 0), the step (-1, 1) gives -1 and is out, while (0, 1) gives 0 and stays allowed.
bool flowsAgainstItsSide(const Mover& mover, Cell direction) {
    const Member& member = mover.member;
    return mover.now < member.flowUntil && direction.x * member.flowX + direction.z * member.flowZ < 0;
}

// True for a mate that has waited long, and longer than the member, to enter the reserved cell.
bool hasPrecedence(const Mover& mover, std::int32_t id) {
    // A reservation counts only while its tick is recent. One that was not renewed within
    // restStride ticks belongs to a mate that has stopped asking.
    const Member* const mate = mover.nav.core.members.find(id);
    if (!mate || mate->groupId != mover.member.groupId || mate->state != MemberState::Held ||
        mover.now - mate->reservedTick > mover.nav.tuning.restStride)
        return false;
    const Tick waited = heldFor(*mate, mover.now);
    return waited >= patience::longHold && waited > heldFor(mover.member, mover.now);
}

// Returns the first reserved cell that the member would run over if it kept its direction.
std::optional<Cell> reservedAhead(const Mover& mover, Cell direction) {
    constexpr std::int32_t lookAhead = 24;
    std::int32_t reach = 0;
    while (reach < lookAhead && mover.plane.fitsAt(mover.cell + direction * (reach + 1))) ++reach;
    // The line runs over the cells ahead where the body fits, at most 24, so a reservation behind
    // a wall does not matter.
    Box line;
    line.include(mover.cell + direction);
    line.include(mover.cell + direction * reach);
    const Footprint body = mover.body;
    // Widened to every origin from which an equal body could touch the line: for a body 3 wide and
    // a line from x 10 to 20, that is 8 to 22.
    const Box box =
        Box{line.minX - body.x + 1, line.minZ - body.z + 1, line.maxX + body.x - 1, line.maxZ + body.z - 1}
            .clipped(mover.plane.width, mover.plane.height);

    const auto& reservations = mover.nav.steering.reservations;
    std::optional<Cell> first;
    for (std::int32_t z = box.minZ; z <= box.maxZ; ++z) {
        // The map is ordered by cell index, so each row of the box is one contiguous range,
        // entered at its lower bound.
        auto entry = reservations.lower_bound({mover.plane.indexOf({box.minX, z}), 0});
        for (; entry != reservations.end() && entry->first <= mover.plane.indexOf({box.maxX, z}); ++entry) {
            const Cell reserved = mover.plane.cellOf(entry->first);
            // A cell that the member already covers can no longer be avoided by swerving.
            if (body.overlaps(reserved, mover.cell) || !hasPrecedence(mover, entry->second)) continue;
            for (std::int32_t ahead = 1; ahead <= reach; ++ahead) {
                if (!body.overlaps(reserved, mover.cell + direction * ahead)) continue;
                first = reserved;
                // Shortens the search, so a later entry replaces this one only if it would be met
                // sooner. It also ends this loop.
                reach = ahead - 1;
            }
        }
    }
    return first;
}

}  // namespace

std::optional<Vec> flowStep(const Drive& drive) {
    Mover& mover = drive.mover;
    Member& member = mover.member;
    const Aim& aim = drive.aim;
    require(aim.field, "a member without a field looks for a way round");
    // The measure may be another one in the next cell, so the member must not flow back where it came from.
    const bool justCame = mover.here == member.driveMemoCell && member.restCount < patience::jamDetour;

    const std::int64_t own = flowMeasure(mover, aim, mover.cell);
    const std::uint8_t open = steps(mover.plane, mover.cell);
    std::array<std::int64_t, neighbourSteps.size()> measures;
    for (std::size_t i = 0; i < neighbourSteps.size(); ++i) {
        const Cell direction = neighbourSteps[i], cell = mover.cell + direction;
        // The field is asked even when the measure is a plain distance, since a near cell may
        // still have no way to the goal. A refused direction gets the member's own measure and so
        // can't win.
        const bool wanted = (open >> i & 1) && !flowsAgainstItsSide(mover, direction) &&
                            !(mover.inFormation() && dot(wide(direction), drive.way) < 0) &&
                            !(justCame && mover.plane.indexOf(cell) == member.driveMemoFrom) &&
                            aim.field->cellAt(cell) != unreached;
        measures[i] = wanted ? flowMeasure(mover, aim, cell) : own;
    }

    // Each round retires the best candidate by raising it to the own measure, so the loop ends.
    // With own 50 and measures 40, 45 and 50, it tries 40, then 45, and stops.
    for (auto best = std::ranges::min_element(measures); *best < own;
         best = std::ranges::min_element(measures)) {
        *best = own;
        const Cell cell = mover.cell + neighbourSteps[at(best - measures.begin())];
        if (!stepFree(mover.world, mover.unit, mover.cell, cell)) continue;
        const std::optional<Vec> stride = freeStride(mover, cell, drive.speed);
        if (!stride) continue;
        setVia(mover, cell, ViaKind::Flow);
        member.viaBrisk = mover.rules.completes && !mover.rules.passesOn && mover.inFormation();
        member.driveMemoCell = member.viaCell;
        member.driveMemoFrom = mover.here;
        return stride;
    }
    return std::nullopt;
}

void sidestep(Mover& mover, Cell blocked) {
    if (mover.member.restCount < patience::sidestep) return;
    const Bodies bodies = bodiesOn(mover.world, mover.unit, blocked);
    const Member* const oncoming = bodies.empty() ? nullptr : mover.nav.core.members.find(bodies[0]);
    if (!oncoming || oncoming->goalCell == noCell) return;
    const Unit& other = *mover.world.unit(oncoming->unit);
    if (other.orders.empty() ||
        angleBetween(courseOf(other, *oncoming), courseOf(mover.unit, mover.member)) <= quarterTurn)
        return;

    const Cell ours = mover.goal() - mover.cell,
               theirs = mover.plane.cellOf(oncoming->goalCell) - cellOf(other);
    // The goals have to lie in opposing directions too, since a course may turn away for a moment
    // on a bend.
    if (dot(wide(ours), wide(theirs)) >= 0 ||
        std::min(cellsBetween(ours, {}), cellsBetween(theirs, {})) <= homeStretch)
        return;
    // Each takes its own right, so two that meet head-on move to opposite sides.
    const Cell side = rightOf(signsOf(blocked - mover.cell));
    const std::uint32_t value = mover.field->cellAt(mover.cell + side);
    // A slight loss is accepted, up to one diagonal step. The sum is taken in 64 bits so that it
    // cannot wrap.
    if (value != unreached && value <= std::uint64_t{mover.field->cellAt(mover.cell)} + diagonalCost &&
        mover.canStep(side))
        setVia(mover, mover.cell + side, ViaKind::Sidestep);
}

std::optional<Vec> makeRoom(Mover& mover, Cell direction, std::int64_t speed) {
    require(mover.field, "a member without a field makes room");
    const std::uint32_t own = mover.field->cellAt(mover.cell);
    // Close to the goal, within twice the area bound, members have to crowd together and nobody
    // swerves.
    if (own == unreached || own <= 2 * std::uint64_t{areaBound(mover.world, mover.group, mover.member)})
        return std::nullopt;
    const std::optional<Cell> reserved = reservedAhead(mover, direction);
    // The sign tells on which side of the line of travel the reserved cell lies. It is 0 for one
    // dead ahead, where neither side is better, and then no room is made.
    const std::int32_t away = reserved ? signOf(cross(wide(direction), wide(mover.cell - *reserved))) : 0;
    if (away == 0) return std::nullopt;

    const Cell side = rightOf(direction) * away;
    // Tries the step that still gains ground first, then the one straight to the side. A single
    // step has to clear the reserved cell entirely and may not raise the field value.
    for (const Cell by : {signsOf(direction + side), side}) {
        const Cell cell = mover.cell + by;
        if (mover.body.overlaps(cell, *reserved) || mover.field->cellAt(cell) > own || !mover.canStep(by))
            continue;
        const std::optional<Vec> stride = freeStride(mover, cell, speed);
        if (!stride) continue;
        setVia(mover, cell, ViaKind::Room);
        mover.member.viaBrisk = true;
        // The swerve is no flow step, so an old memo must not bar a direction in the next cell.
        mover.member.driveMemoCell = noCell;
        return stride;
    }
    return std::nullopt;
}

}  // namespace vh::sim::nav
