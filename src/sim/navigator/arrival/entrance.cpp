#include "sim/navigator/arrival/entrance.h"

#include "sim/core/require.h"
#include "sim/membership/kinds.h"
#include "sim/navigator/arrival/formation_cells.h"
#include "sim/navigator/arrival/frame.h"
#include "sim/navigator/arrival/gate_span.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/fields/needs.h"
#include "sim/navigator/ground/planes.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <optional>
#include <utility>
#include <vector>

namespace vh::sim::nav {

namespace {

constexpr std::int32_t edgeCells = 24;  // A passage counts when it lies this near to the edge of the area.
constexpr std::size_t longestWalk = 4096;
constexpr std::int32_t entranceCells = 12;  // A member this near has got to the entrance.
constexpr Tick scrambleTicks = 150;  // A member that is held so long on its way is overtaken by its mates.

// The search for the entrance of one point along the way of one member.
class EntranceSearch {
  public:
    EntranceSearch(const Claimant& claimant, const Point& destination, const Field& route)
        : who(claimant),
          point(destination),
          field(route),
          label(groupComp(claimant.group, claimant.plane)),
          radius(static_cast<std::int32_t>(destination.spread / cellSize)),
          goal(bodyOf(claimant.plane).cellAt(goalOf(destination.key))) {}

    CellIndex run() {
        if (!field.complete && !coversArea()) return entranceUnknown;
        const CellIndex found = liesOpen() ? noCell : search();
        if (!offRoute) return found;
        runOnRoute(who.world, who.group, RouteNeed::Area);
        return entranceUnknown;
    }

  private:
    std::uint32_t valueAt(Cell cell) {
        const Reading reading =
            certainValue(*who.world.navigator, field, who.plane, label, who.plane.indexOf(cell));
        offRoute = offRoute || !reading.certain;
        return reading.value;
    }

    bool coversArea() const {
        if (field.onRoute) return false;
        const auto margin = 2 * diagonalCost * static_cast<std::uint32_t>(radius + edgeCells + 2);
        if (!who.plane.contains(goal) || field.ahead(goal, margin)) return true;
        const CellIndex cell = who.plane.indexOf(goal);
        if (!provenUnreached(*who.world.navigator, field, who.plane, label, cell))
            need(who.world, who.group, cell, margin, RouteNeed::Area);
        return false;
    }

    // True when the way to the goal from all eight directions is hardly longer than on open ground.
    bool liesOpen() {
        return std::ranges::all_of(neighbourSteps, [&](Cell direction) {
            const std::int32_t distance = radius + edgeCells;
            const Cell cell =
                goal + direction * (direction.x != 0 && direction.z != 0 ? distance * 7 / 10 : distance);
            return who.plane.contains(cell) && valueAt(cell) <= openGroundCost(cell, goal) * 5 / 4;
        });
    }

    CellIndex search() {
        const Cell start = cellOf(who.unit);
        if (offRoute || !who.plane.fitsAt(start) || valueAt(start) == unreached) return noCell;
        std::vector<Cell> path{start};
        std::optional<std::size_t> edge;
        while (path.size() <= longestWalk && !(edge && path.size() > *edge + edgeCells)) {
            if (!edge &&
                lengthSq(bodyOf(who.plane).centreAt(path.back()) - goalOf(point.key)) <= square(point.spread))
                edge = path.size() - 1;
            const CellIndex next =
                descendStrictly(who.plane, field, path.back(), who.member.targetCell, Lanes::Keep, offRoute);
            if (next == noCell) break;
            path.push_back(who.plane.cellOf(next));
        }
        return edge && path.size() >= 2 && entersByPassage(path, *edge) ? who.plane.indexOf(path[*edge])
                                                                        : noCell;
    }

    // True when the path, near its step `edge`, goes through a neck that is narrower than the area and opens
    // out to twice its width. The neck must not lie wholly inside the area.
    bool entersByPassage(std::span<const Cell> path, std::size_t edge) const {
        const std::size_t first = edge - std::min<std::size_t>(edge, edgeCells);
        std::vector<std::int32_t> widths;
        for (std::size_t i = first; i < std::min(path.size(), edge + edgeCells + 1); ++i)
            widths.push_back(gateSpan(who.plane, path, i).width);
        const auto neck = std::ranges::min_element(widths),
                   atEdge = widths.begin() + static_cast<std::ptrdiff_t>(edge - first);
        const auto isWide = [&](std::int32_t width) { return width >= 2 * *neck; };
        if (*neck >= radius || std::none_of(neck, widths.end(), isWide)) return false;
        return atEdge >= neck || !isWide(*atEdge);
    }

    const Claimant& who;
    const Point& point;
    const Field& field;
    const std::int32_t label, radius;
    const Cell goal;
    bool offRoute = false;
};

std::int32_t speedRankOf(const Point& point, std::int32_t unit) {
    const LayoutSlot* const slot = layoutSlotOf(point, unit);
    return slot ? slot->speedRank : -1;
}

Vec placeOf(const Plane& plane, const Member& member) {
    return bodyOf(plane).centreAt(plane.cellOf(member.goalCell));
}

// True when the other has yet to enter the area, and each of the two could take the other's place.
bool mayTrade(const Claimant& who, const Point& point, const Member& other) {
    if (other.slot < 0 || other.areaEntry == AreaEntry::Entered ||
        speedRankOf(point, other.unit) != speedRankOf(point, who.unit.id))
        return false;
    if (other.groupId == who.group.id) return true;
    const Group& group = who.world.navigator->core.groups[other.groupId];
    return group.plane == who.group.plane && groupComp(group, who.plane) == groupComp(who.group, who.plane);
}

// Takes the place with the highest score from among the members for which isBehind(unit, member) holds.
template <class IsBehind, class Score>
void tradeForBest(const Claimant& who, const Point& point, IsBehind isBehind, Score scoreOf) {
    Member* best = &who.member;
    std::int64_t bestScore = scoreOf(placeOf(who.plane, who.member));
    forMembers(who.world, point.memberIds, [&](const Unit& unit, Member& other) {
        if (!mayTrade(who, point, other) || !isBehind(unit, other)) return;
        const std::int64_t score = scoreOf(placeOf(who.plane, other));
        if (score <= bestScore) return;
        best = &other;
        bestScore = score;
    });
    if (best != &who.member) exchangePlaces(who.world, who.member, *best);
}

// Takes the place that lies deepest in the area and most nearly straight ahead, of those whose holders have
// a route value above `behind` and will come by the same entrance.
void tradeAtEntrance(const Claimant& who, const Point& point, const Field& field, CellIndex entranceCell,
                     std::uint32_t behind) {
    const Vec door = bodyOf(who.plane).centreAt(who.plane.cellOf(entranceCell));
    const Frame frame(goalOf(point.key) - door);
    const std::int64_t aside = frame.across(positionOf(who.unit) - door);
    const std::int64_t ownDepth = lengthOf(placeOf(who.plane, who.member) - door);
    const auto isBehind = [&](const Unit& unit, const Member& other) {
        const auto known = point.groupEntrances.find(other.groupId);
        const std::uint32_t value = field.cellAt(cellOf(unit));
        return (known == point.groupEntrances.end() || known->second.cell == entranceCell) &&
               value != unreached && value > behind && lengthOf(placeOf(who.plane, other) - door) > ownDepth;
    };
    tradeForBest(who, point, isBehind, [&](Vec place) {
        return lengthOf(place - door) - 2 * std::abs(frame.across(place - door) - aside);
    });
}

// Takes the place that lies farthest ahead, of those whose holders will come from the same side. The area
// then fills on a broad front, and every empty place stays open to the rear. Ahead is where all of them are
// heading, so that two streams keep to their own halves and do not cross.
void tradeInTheOpen(const Claimant& who, const Point& point) {
    const Vec goal = goalOf(point.key), here = positionOf(who.unit);
    const auto isBehind = [&](const Unit& unit, const Member& other) {
        return other.areaEntry != AreaEntry::Entered && dot(goal - positionOf(unit), goal - here) > 0;
    };
    Vec course;
    std::int64_t count = 0;
    forMembers(who.world, point.memberIds, [&](const Unit& unit, const Member& other) {
        if (!isBehind(unit, other)) return;
        course += goal - positionOf(unit);
        ++count;
    });
    if (count == 0) return;
    const Frame frame(course / count);
    tradeForBest(who, point, isBehind, [&](Vec place) {
        return frame.along(place - here) - std::abs(frame.across(place - here)) / 3;
    });
}

}  // namespace

std::int32_t middleMember(const World& world, const Point& point, std::span<const std::int32_t> units) {
    require(!units.empty(), "a crowd without members has no middle");
    return *std::ranges::min_element(units, {}, [&](std::int32_t id) {
        return lengthSq(positionOf(*world.unit(id)) - Vec{point.centreX, point.centreZ});
    });
}

CellIndex entrance(World& world, const Point& point, std::span<const std::int32_t> units) {
    if (units.empty()) return noCell;
    Core& core = world.navigator->core;
    Member& member = core.members[middleMember(world, point, units)];
    Group& group = core.groups[member.groupId];
    const Field* const field = fieldOf(world, group);
    if (!field || !field->readable()) return noCell;
    return EntranceSearch({world, *world.unit(member.unit), member, group, plane(world, group.plane)}, point,
                          *field)
        .run();
}

void enterArea(const Claimant& claimant, const Point& point, CellIndex entranceCell) {
    Member& member = claimant.member;
    const Field* const field = fieldOf(claimant.world, claimant.group);
    if (member.areaEntry == AreaEntry::Entered || !field || !field->readable()) return;
    const std::uint32_t door = field->known(entranceCell), own = field->known(cellOf(claimant.unit));
    if (!field->complete && (door == unreached || own == unreached))
        return runOnRoute(claimant.world, claimant.group, RouteNeed::Area);
    if (door == unreached) return;

    const std::uint32_t behind = door + entranceCells * straightCost;
    if (own != unreached && own > behind) {
        member.areaEntry = AreaEntry::Approaching;
    } else if (member.areaEntry == AreaEntry::Unknown) {
        member.areaEntry = AreaEntry::Entered;  // It set out from there, and nobody is held up by it.
    } else if (!field->complete) {
        runOnRoute(claimant.world, claimant.group,
                   RouteNeed::Area);  // The values of all its mates are needed.
    } else {
        member.areaEntry = AreaEntry::Entered;
        tradeAtEntrance(claimant, point, *field, entranceCell, behind);
    }
}

void enterOpenArea(const Claimant& claimant, Point& point) {
    Member& member = claimant.member;
    if (member.areaEntry == AreaEntry::Entered) return;
    const std::int64_t distanceSq = lengthSq(positionOf(claimant.unit) - goalOf(point.key));
    if (distanceSq > square(point.spread + entranceCells * cellSize)) {
        member.areaEntry = AreaEntry::Approaching;
        // Nearer than this it is held by those who have arrived.
        const bool isFarOff = distanceSq > square(point.spread + edgeCells * cellSize);
        if (isFarOff && member.state == MemberState::Held &&
            heldFor(member, claimant.world.clock.tick) >= scrambleTicks)
            point.scrambled = true;
    } else if (std::exchange(member.areaEntry, AreaEntry::Entered) == AreaEntry::Approaching &&
               point.scrambled) {
        tradeInTheOpen(claimant, point);
    }
}

}  // namespace vh::sim::nav
