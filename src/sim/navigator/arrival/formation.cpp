/*
 * Gives the members that share a destination their places around its goal, and keeps that layout
 * current. formationSlot drives it with one member per call: it drops a layout that later orders
 * have outdated, lays out the crowd when that is due, and then minds the member's own entrance and
 * place. A layout starts by measuring the crowd, because the front-first order and the search for
 * the entrance read the centre and spread stored in the Point. All members share that Point, so a
 * call for one can move the others.
 */
#include "sim/navigator/arrival/formation.h"

#include "sim/membership/leaving.h"
#include "sim/membership/marks.h"
#include "sim/navigator/arrival/entrance.h"
#include "sim/navigator/arrival/formation_cells.h"
#include "sim/navigator/arrival/frame.h"
#include "sim/navigator/arrival/layout.h"
#include "sim/navigator/arrival/places.h"

#include <algorithm>
#include <cstddef>
#include <set>
#include <span>
#include <tuple>
#include <vector>

namespace vh::sim::nav {

namespace {

constexpr std::int32_t largeCrowd = 64;  // It waits for its command to close before it is laid out.
constexpr Tick layoutRetryTicks = 16;
constexpr Tick lineRetryTicks =
    20;  // A held member looks this often whether the way to its place has cleared.

// True while more units may join the command.
bool commandOpen(const World& world, const CommandKey& key) {
    // A negative issuer counts as closed, so its points never wait for more units.
    return key.issuer >= 0 && (world.navigator->arrival.commandCounts.contains({key.issuer, key.commandId}) ||
                               world.movement.convoys.isOpen(key.issuer, key.commandId, world.clock.tick));
}

// Returns the point's members that have a goal and pass the test.
template <class Test>
std::vector<std::int32_t> membersOf(World& world, const Point& point, Test test) {
    std::vector<std::int32_t> units;
    forMembers(world, point.memberIds, [&](const Unit& unit, const Member& member) {
        if (member.goalCell != noCell && test(member)) units.push_back(unit.id);
    });
    return units;
}

// Works out the middle of the crowd, the disc that it will fill, and by how much it has to shrink for that.
void measureCrowd(World& world, Point& point, std::span<const std::int32_t> units) {
    // The divisions below need at least one unit; assignFormation passes two or more.
    const auto count = static_cast<std::int64_t>(units.size());
    Vec sum;
    Extent sizes;
    std::int64_t tightArea = 0, looseArea = 0;
    forMembers(world, units, [&](const Unit& unit, const Member& member) {
        sum += positionOf(unit);
        sizes.include(bodyOf(member).span());
        tightArea += square(bodyOf(member).span());
        looseArea += square(bodyOf(member).span() + cellSize);
    });
    const Vec centre = sum / count;
    point.centreX = centre.x;
    point.centreZ = centre.z;
    // Bodies of several sizes leave gaps. The rim of three footprints is for those whose wish is taken.
    const std::int64_t radius = discRadius(sizes.width() > 0 ? looseArea : tightArea);
    point.spread = radius + 3 * sizes.low - cellSize / 2;

    std::int64_t scatter = 0;
    forMembers(world, units,
               [&](const Unit& unit, const Member&) { scatter += lengthSq(positionOf(unit) - centre); });
    // In an evenly filled disc the mean squared distance from the centre is half the squared
    // radius, hence the factor 2. Four units, each 100 from the centre, give rootOf(2 * 40000 / 4)
    // = 141.
    const std::int64_t radiusNow = rootOf(2 * scatter / count);
    // The scale only shrinks: a present radius of 141 and a disc of 80 give 80/141, while a crowd
    // already tighter than its disc keeps 1/1.
    point.scaleNum = radiusNow > radius ? radius : 1;
    point.scaleDen = radiusNow > radius ? radiusNow : 1;
}

// Call this after the places are given out. The rms values describe the crowd about its own
// centre, the extents describe the places about the goal.
SlotShape shapeOf(World& world, const Point& point, std::span<const std::int32_t> units) {
    const Vec goal = goalOf(point.key), centre{point.centreX, point.centreZ};
    const Frame frame(goal - centre);
    std::int64_t alongSq = 0, acrossSq = 0;
    Extent along, across;
    std::vector<std::tuple<std::int64_t, std::int64_t, std::int64_t>> places;  // Distance, along, across.
    forMembers(world, units, [&](const Unit& unit, const Member& member) {
        alongSq += square(frame.along(positionOf(unit) - centre));
        acrossSq += square(frame.across(positionOf(unit) - centre));
        if (member.slot < 0) return;
        const Vec offset = bodyOf(member).centreAt(cellOf(member.goalCell, world.terrain.mapWidth)) - goal;
        along.include(frame.along(offset));
        across.include(frame.across(offset));
        places.emplace_back(lengthSq(offset), frame.along(offset), frame.across(offset));
    });
    // Without any place the extents have taken in nothing, so they are set to zero.
    if (places.empty()) along = across = {0, 0};
    std::ranges::sort(places);
    std::set<std::int64_t> columns;
    // Counts the distinct columns, 16 units wide, in the quarter of the places nearest to the
    // goal. The quarter is rounded up: five places give two, none gives none.
    for (std::size_t i = 0; i < (places.size() + 3) / 4; ++i) columns.insert(std::get<2>(places[i]) >> 4);

    const auto count = static_cast<std::int32_t>(units.size());
    return {.valid = true,
            .tick = world.clock.tick,
            .members = count,
            .placed = static_cast<std::int32_t>(places.size()),
            .rmsAlong = rootOf(alongSq / count),
            .rmsAcross = rootOf(acrossSq / count),
            .minAlong = along.low,
            .maxAlong = along.high,
            .minAcross = across.low,
            .maxAcross = across.high,
            .spread = point.spread,
            .columns = static_cast<std::int32_t>(columns.size())};
}

// Those in front choose first, and so get the far side of the disc.
std::vector<std::int32_t> frontFirst(const World& world, const Point& point,
                                     std::vector<std::int32_t> units) {
    const Vec course = goalOf(point.key) - Vec{point.centreX, point.centreZ};
    // The negated product puts the farthest along the course first. The sort is stable, so units
    // level with each other keep their order.
    std::ranges::stable_sort(units, {},
                             [&](std::int32_t id) { return -dot(positionOf(*world.unit(id)), course); });
    return units;
}

void assignFormation(World& world, Point& point) {
    const std::vector<std::int32_t> units =
        membersOf(world, point, [](const Member& member) { return member.slot < 0; });
    // The point stays unlaid here, and layOutWhenDue tries again later.
    if (units.size() < 2) return;
    point.laid = true;
    measureCrowd(world, point, units);
    const std::vector<std::int32_t> inRows = arrivalLayout(world, point, units);
    // An empty result means that no rows were made, so the order falls back to front first.
    placeOrQueue(world, point, inRows.empty() ? frontFirst(world, point, units) : inRows);

    point.entranceCell = entrance(world, point, units);
    point.groupEntrances.clear();
    // The crowd's result was found for its middle member, so it is stored for that member's group;
    // other groups search for themselves. If it is still unknown, the tick `never` lets this group
    // search again at once.
    if (point.entranceCell != noCell) {
        const Member& middle = world.navigator->core.members[middleMember(world, point, units)];
        point.groupEntrances[middle.groupId] = {point.entranceCell, never};
    }
    world.navigator->arrival.lastShape = point.shape = shapeOf(world, point, units);
}

// Clearing `tried` as well lets formationSlot lay the point out again in the same call.
void undoFormation(World& world, Point& point) {
    forMembers(world, point.memberIds, [&](const Unit& unit, Member& member) {
        if (member.slot >= 0) {
            releaseSlot(world, member);
            markPass(world, unit, member.goalCell);
        }
        member.slot = noSlot;
        member.areaEntry = AreaEntry::Unknown;
    });
    point.laid = point.tried = false;
    point.pushback = 0;
    point.entranceCell = noCell;
    point.pendingIds.clear();
    point.claimedCells.clear();
    point.groupEntrances.clear();
    point.layout.clear();
    world.navigator->arrival.pendingCommands.erase(point.key);
}

// A few units form up at once, so that they never seem to hesitate. When more orders join their command
// after all, they are laid out again with the newcomers.
void layOutWhenDue(World& world, Point& point) {
    // The first try is immediate. After a failed one at tick 35, the next can come at tick 48.
    if (point.tried && world.clock.tick % layoutRetryTicks != 0) return;
    const bool isOpen = commandOpen(world, point.key);
    // While its command is open, a crowd of one part is laid out at 63 members but waits at 64.
    if (isOpen && (point.partCounts.size() > 1 || point.refs >= largeCrowd)) return;
    point.tried = true;
    assignFormation(world, point);
    point.openLaid = isOpen && point.laid;
}

// Each group of a point may come by another way, and so has an entrance of its own.
CellIndex entranceOfGroup(const Claimant& who, Point& point) {
    if (point.entranceCell == noCell) return noCell;
    const Tick now = who.world.clock.tick;
    Point::Entrance& own =
        point.groupEntrances.try_emplace(who.group.id, Point::Entrance{entranceUnknown, never}).first->second;
    // A group searches at most once per tick while its entrance is unknown. Any other answer,
    // noCell included, stands until the layout is redone.
    if (own.cell == entranceUnknown && own.tick != now) {
        const auto isMate = [&](const Member& member) { return member.groupId == who.group.id; };
        own = {entrance(who.world, point, membersOf(who.world, point, isMate)), now};
    }
    return own.cell;
}

// While the entrance is unknown nothing happens, and the member's next call asks again.
void mindEntrance(const Claimant& who, Point& point) {
    if (who.member.slot < 0 || who.member.areaEntry == AreaEntry::Entered) return;
    const CellIndex door = entranceOfGroup(who, point);
    if (door == noCell) {
        enterOpenArea(who, point);
    } else if (door != entranceUnknown) {
        enterArea(who, point, door);
    }
}

}  // namespace

bool formationSlot(const Claimant& claimant) {
    World& world = claimant.world;
    Member& member = claimant.member;
    Point& point = pointOf(world, member);
    // A laid point goes on being served when only one member is left.
    if (point.refs <= 1 && !point.laid) return false;
    if (point.openLaid && !commandOpen(world, point.key)) {
        point.openLaid = false;
        // An open command is laid out only while it has one part, so more than one now means that
        // others joined since.
        if (point.partCounts.size() > 1) undoFormation(world, point);
    }
    serveHandOut(world);
    if (!point.laid) layOutWhenDue(world, point);
    if (!isFormation(point) || member.slot == slotQueued) return true;

    const Tick held = member.state == MemberState::Held ? heldFor(member, world.clock.tick) : 0;
    // This comes up after 20, 40, 60 held ticks. Without the test for zero, a member that is not
    // held would lose its spot in every call.
    if (member.slot >= 0 && held > 0 && held % lineRetryTicks == 0) member.spotCell = noCell;
    mindEntrance(claimant, point);
    if (member.slot == noSlot) placeWithinBudget(world, point, member);
    return true;
}

}  // namespace vh::sim::nav
