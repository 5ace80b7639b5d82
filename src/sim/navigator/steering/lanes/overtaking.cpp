/*
 * Plans a way round a slower ally that drives ahead on nearly the same course. The blocked cell
 * must hold just that one body, and a mate of the same command must pass further tests, so that
 * the crowd is not stirred up. The planner then tries the side away from the other's centre and
 * after it the opposite one, going out sideways and then straight ahead. A plan that succeeds is
 * written to the member's steps, and while steps are left no new one is made. Outside a layout, a
 * member that passes a mate also changes its place in the formation.
 */
#include "sim/navigator/steering/lanes/overtaking.h"

#include "sim/membership/leaving.h"
#include "sim/navigator/arrival/formation_cells.h"
#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/steering/attack/pressing.h"
#include "sim/navigator/steering/course.h"
#include "sim/navigator/steering/ending/ranks.h"
#include "sim/planes/footprint.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <vector>

namespace vh::sim::nav {
namespace {

// Returns the unit if it is a member that is driving at this moment.
const Unit* rolling(const Mover& mover, std::int32_t id) {
    const Member* const member = mover.nav.core.members.find(id);
    return member && member->state == MemberState::Moving ? living(mover.world, id) : nullptr;
}

std::int32_t angleTo(const Mover& mover, const Unit& other) {
    return angleBetween(courseOf(mover.nav, other), courseOf(mover.unit, mover.member));
}

bool goesOurWay(const Mover& mover, std::int32_t id) {
    const Unit* const other = rolling(mover, id);
    return other && other->speed > Fixed() && mover.world.allied(other->owner, mover.unit.owner) &&
           angleTo(mover, *other) < eighthTurn;
}

// Counts drivers of any owner, and crossing traffic too, since a quarter turn is enough. Someone
// who comes the other way could meet the member while it is out beside its column.
bool oncoming(const Mover& mover) {
    constexpr std::int32_t within = 16;  // Cells.
    return anyBody(mover.world, grownBy(mover.body.at(mover.cell), within), mover.unit.id,
                   [&](std::int32_t id) {
                       const Unit* const other = rolling(mover, id);
                       return other && angleTo(mover, *other) >= quarterTurn;
                   });
}

template <class Visit>
void eachMate(const Mover& mover, Visit&& visit) {
    // The mover itself is not left out, so its own speed and position count in the tests that use
    // this.
    for (const std::int32_t id : mover.point.memberIds)
        if (const Unit* const unit = living(mover.world, id)) visit(*unit);
}

bool isThronged(const Mover& mover) {
    constexpr std::int32_t within = 8;  // Cells.
    constexpr std::size_t throng = 7;
    Bodies around;
    return anyBody(mover.world, grownBy(mover.body.at(mover.cell), within), mover.unit.id,
                   [&](std::int32_t id) {
                       around.add(id);
                       // Stops the search at the seventh body. Six near by are not yet a throng.
                       return around.size() >= throng;
                   });
}

bool isColumn(const Mover& mover, Vec way) {
    const std::int64_t length = lengthOf(way);
    Box extent;
    eachMate(mover, [&](const Unit& mate) {
        // Turns positions into distances along the way and to its side. With the way (100,0),
        // mates at (30,5) and (90,-5) lie 60 apart along it and 10 across, which makes a column.
        // The way must not be zero, as its length is the divisor.
        extent.include(Cell{saturate32(dot(way, positionOf(mate)) / length),
                            saturate32(cross(positionOf(mate), way) / length)});
    });
    return extent.width() >= extent.height();
}

// True when a class boundary lies between the two speeds. A new class begins a third above the last one's
// slowest.
bool speedApart(const Mover& mover, Fixed one, Fixed other) {
    std::vector<std::int64_t> speeds;
    eachMate(mover, [&](const Unit& mate) { speeds.push_back(mate.type->maxVelocity.raw()); });
    std::ranges::sort(speeds);
    std::int64_t slowest = speeds.front();
    for (const std::int64_t speed : speeds) {
        // For speeds 9, 10, 12 and 15 a class begins at 12, because 3 * 12 reaches 4 * 9. 15 stays
        // in it, as 45 is below 48. So 10 and 12 are apart, but 9 and 10 are not, nor are 12 and
        // 15.
        if (3 * speed < 4 * slowest) continue;
        if (std::min(one, other).raw() < speed && speed <= std::max(one, other).raw()) return true;
        slowest = speed;
    }
    return false;
}

// Members of one command overtake each other only where that sorts them by speed without stirring up the
// crowd: in a layout, or in a thin column that is still far from its goal.
bool mayPassMate(const Mover& mover, const Unit& mate) {
    constexpr std::int32_t largestColumn = 64, fewMates = 16;
    constexpr std::int64_t sortedBefore = 512;  // Map units before the formation.
    const Point& point = mover.point;
    if (rirozoFormationGroup(mover.world, mover.unit) != 0 || rirozoFormationGroup(mover.world, mate) != 0)
        return false;
    if (!point.layout.empty()) {
        // The lower rank passes the higher one and not the reverse, so two mates cannot keep
        // overtaking each other.
        const std::int32_t rank = rankOf(point, mover.unit.id);
        return rank != noRank && rank < rankOf(point, mate.id) && !oncoming(mover);
    }
    const Vec way = goalOf(point.key) - positionOf(mover.unit);
    // The distance test also makes sure that the way is not zero before isColumn divides by its
    // length. The size limit stands first and bounds the walks over the members that follow.
    return point.refs <= largestColumn && lengthSq(way) >= square(point.spread + sortedBefore) &&
           !(point.refs > fewMates && isThronged(mover)) &&
           speedApart(mover, mover.unit.type->maxVelocity, mate.type->maxVelocity) && isColumn(mover, way) &&
           !oncoming(mover);
}

// A member that has overtaken will arrive before its mates, so it takes a place at the far side of the
// formation.
void overtakeSlot(Mover& mover) {
    Member& member = mover.member;
    Point& point = mover.point;
    const Vec target = goalOf(point.key), way = target - positionOf(mover.unit);
    // A member that stands on the target has no direction, and its length of 0 could not be
    // divided by.
    if (!mover.hasPlace() || !mover.inFormation() || way == Vec{}) return;

    const std::int64_t length = lengthOf(way);
    // Finds how far beyond the target the mates' places reach along the way. For the way (300,400)
    // and a place at (30,40) from the target, that is 25000 / 500 = 50. Starting from 0 keeps the
    // new place from being sought short of the target.
    std::int64_t farthest = 0;
    eachMate(mover, [&](const Unit& unit) {
        const Member& mate = mover.nav.core.members[unit.id];
        const Vec place = bodyOf(*unit.type).centreAt(mover.plane.cellOf(mate.goalCell));
        if (mate.slot >= 0) farthest = std::max(farthest, dot(place - target, way) / length);
    });
    // Read before the slot is given up, so that the member can go back to its old cell when no
    // other is found.
    const CellIndex old = member.goalCell;
    releaseSlot(mover.world, member);
    const CellIndex cell = formationCell(mover.world, mover.plane, groupComp(mover.group, mover.plane), point,
                                         target + way * farthest / length);
    takeFormation(mover.world, mover.unit, member, cell != noCell ? cell : old);
}

// Tries out a detour of some cells to one side followed by a run straight ahead. It changes
// nothing until a whole detour has passed the tests, so a failed side leaves the member as it was
// for the other side.
class Overtake {
  public:
    Overtake(const Drive& own, const Unit& slow, std::int64_t itsSpeed, bool inLayout)
        : drive(own),
          mover(own.mover),
          blocker(footprintOf(slow)),
          blockerSpeed(itsSpeed),
          forward(directionOf(own.way)),
          span(mover.body.size() + 1 + bodyOf(*slow.type).size()),
          fixedRun(inLayout) {}

    // Goes out to one side, cell by cell, until a run straight ahead from there is free.
    bool plan(Cell side) const {
        constexpr std::int64_t longestRun = 24;
        Cell out = mover.cell;
        for (std::int32_t width = 1; width <= mover.body.x + blocker.width; ++width) {
            // A wider detour leads through this same cell, so one that is taken ends the search on
            // this side.
            if (!isFree(out, side)) return false;
            out = out + side;
            const std::int64_t run = runAfter(width);
            // The run does not get shorter as the detour gets wider, so going on outwards would
            // not help.
            if (run > longestRun) return false;
            const auto cells = static_cast<std::int32_t>(run);
            // Still behind the other, or blocked further on: one more cell to the side may clear
            // it.
            if (overlap(mover.body.at(out + forward), blocker) || !canRun(out, cells)) continue;
            // The end must be nearer to the goal than the start, by the same measure that the
            // member is steered by.
            if (measure(out + forward * cells) >= measure(mover.cell)) return false;
            write(side, width, cells);
            return true;
        }
        return false;
    }

  private:
    // The other drives on meanwhile. In a layout it is asked to make way instead, so its length is enough.
    std::int64_t runAfter(std::int32_t width) const {
        if (fixedRun) return span;
        // With a span of 6, speeds 3 and 1 and a width of 3, the run is (21 - 1 + 2) / 2 = 11
        // cells. The other drives about 4 cells meanwhile, which leaves room for the span. The
        // divisor needs the member to be the faster one, hence the speed test before the plan.
        return ((span + 1) * drive.fullSpeed - 1 + (width - 1) * blockerSpeed) /
               (drive.fullSpeed - blockerSpeed);
    }
    std::int64_t measure(Cell cell) const {
        // The two measures have different scales, so a value may be compared only with one from
        // the same drive.
        return drive.aim.direct ? cellsApartSq(cell, mover.goal()) : drive.aim.field->cellAt(cell);
    }
    bool isOnRoute(Cell from, Cell by) const {
        return step(mover.plane, from, by) && drive.aim.field->cellAt(from + by) != unreached;
    }
    bool isFree(Cell from, Cell by) const {
        return isOnRoute(from, by) && stepFree(mover.world, mover.unit, from, from + by);
    }
    bool joinsTraffic(Cell from) const {
        return isOnRoute(from, forward) && !anyBody(mover.world, mover.body.at(from + forward), mover.unit.id,
                                                    [&](std::int32_t id) { return !goesOurWay(mover, id); });
    }
    bool canRun(Cell from, std::int32_t cells) const {
        // The first `span` cells, where the passing is done, must be free. Beyond them a cell may
        // be taken by allies that roll the same way, as the member can fall in behind them.
        for (std::int32_t i = 0; i < cells; ++i, from = from + forward)
            if (!isFree(from, forward) && !(i >= span && joinsTraffic(from))) return false;
        return true;
    }
    void write(Cell side, std::int32_t width, std::int32_t cells) const {
        Cell cell = mover.cell;
        // Appends the cells sideways and then those ahead, 3 + 11 = 14 for the numbers above,
        // without the cell that the member stands on. The list has to be empty before.
        for (std::int32_t i = 0; i < width + cells; ++i) {
            cell = cell + (i < width ? side : forward);
            mover.member.steps.push_back(mover.plane.indexOf(cell));
        }
    }

    const Drive& drive;
    const Mover& mover;
    const CellRect blocker;
    const std::int64_t blockerSpeed;
    const Cell forward;
    const std::int32_t span;  // Cells from behind the other to before it.
    const bool fixedRun;
};

}  // namespace

bool overtakeRoute(const Drive& drive, Cell blocked) {
    Mover& mover = drive.mover;
    Member& member = mover.member;
    if (!drive.aim.field || !member.steps.empty() || member.cutOff || isPressing(member) ||
        mover.rules.ownTest || mover.rules.standChecks)
        return false;
    const Bodies ahead = bodiesOn(mover.world, mover.unit, blocked);
    if (ahead.size() != 1 || !goesOurWay(mover, ahead[0]) || movedAside(mover.unit)) return false;
    const Unit& slow = *mover.world.unit(ahead[0]);
    // A unit that is just starting is judged by the speed that it can reach on its ground, not by
    // its present one. Both factors are 16-bit fixed point, so half of 2.0 is 131072 * 32768 >> 16
    // = 65536, a product that needs 64 bits.
    const std::int64_t itsSpeed = std::max<std::int64_t>(
        slow.speed.raw(), std::int64_t{slow.type->maxVelocity.raw()} * terrainFactor(slow).raw() >> 16);
    if (!isMuchSlower(itsSpeed, drive.fullSpeed)) return false;

    // The lookup finds an entry, because goesOurWay has already found this id among the members.
    const bool isMate = mover.nav.core.members[slow.id].point == member.point;
    const bool inLayout = isMate && !mover.point.layout.empty();
    // So near the goal passing gains little, but in a layout the ranks still have to sort
    // themselves.
    if (!inLayout && cellsBetween(mover.cell, mover.goal()) <= homeStretch) return false;
    if (isMate && !mayPassMate(mover, slow)) return false;

    const Overtake overtake(drive, slow, itsSpeed, inLayout);
    const Cell right = rightOf(directionOf(drive.way));
    // A positive product means that the other's centre lies to the right, so the left is tried
    // first, as the shorter way past it.
    const Cell away = dot(wide(right), wayTo(mover.unit, exactly(slow))) > 0 ? right * -1 : right;
    if (!overtake.plan(away) && !overtake.plan(away * -1)) return false;

    // Done only once a plan is written, so that older detour targets do not compete with the new
    // steps.
    member.spotCell = member.viaCell = noCell;
    member.stepsTicks = 0;
    member.viaBrisk = false;
    ++mover.nav.stats.overtakes;
    // In a layout the member keeps its place, since the overtaking there serves to bring it into
    // its rank.
    if (isMate && !inLayout) overtakeSlot(mover);
    return true;
}

}  // namespace vh::sim::nav
