#include "sim/navigator/steering/ending/rechoose.h"

#include "sim/membership/leaving.h"
#include "sim/membership/marks.h"
#include "sim/navigator/arrival/formation_cells.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/arrival/slots.h"
#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/bodies/window_search.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace vh::sim::nav {
namespace {

using WaySearch = WindowSearch<24>;

// The member walks round other bodies, and for that it may go uphill by two footprints.
template <class Visit>
void walkFreeGround(const Mover& mover, const Field& field, WaySearch& search, Visit&& visit) {
    const std::uint32_t highest =
        field.known(mover.cell) + 2 * straightCost * static_cast<std::uint32_t>(mover.body.size());
    auto isEmpty = search.remembering(
        [&](Cell cell) { return !anyBody(mover.world, mover.body.at(cell), mover.unit.id); });
    search.run([&](Cell from, Cell to) { return field.known(to) <= highest && allOfStep(from, to, isEmpty); },
               [&](Cell cell) {
                   visit(cell);
                   return SearchOn::FromHere;
               });
}

// The part of a formation in which a member of a layout may stand: between the faster and the slower ranks,
// and between its neighbours in its own.
class Berth {
  public:
    explicit Berth(const Mover& mover)
        : target(goalOf(mover.point.key)),
          axis(target - Vec{mover.point.centreX, mover.point.centreZ}),
          axisLength(std::max<std::int64_t>(1, lengthOf(axis))) {
        const LayoutSlot* const own = layoutSlotOf(mover.point, mover.unit.id);
        if (!own || own->speedRank < 0) return;
        const std::int64_t side = across({own->x, own->z}), leeway = 2 * (mover.body.span() + cellSize);
        left = side - leeway;
        right = side + leeway;
        // The lane through the middle stays open for the fastest.
        if (const std::int64_t lane = mover.point.pushback + mover.body.span() / 2;
            own->speedRank > 0 && mover.point.pushback != 0)
            side >= 0 ? left = std::max(left, lane) : right = std::min(right, -lane);
        for (const LayoutSlot& other : mover.point.layout) keepOrderWith(other, own->speedRank, side);
    }

    bool contains(Vec place) const {
        return along(place) >= rear && along(place) <= front && across(place) >= left &&
               across(place) <= right;
    }

  private:
    std::int64_t along(Vec place) const { return dot(place - target, axis) / axisLength; }
    std::int64_t across(Vec place) const { return cross(place - target, axis) / axisLength; }

    void keepOrderWith(const LayoutSlot& other, std::int32_t rank, std::int64_t side) {
        const Vec place{other.x, other.z};
        if (other.speedRank < rank) {
            front = std::min(front, along(place) + cellSize / 2);
        } else if (other.speedRank > rank) {
            rear = std::max(rear, along(place) - cellSize / 2);
        } else if (across(place) < side - cellSize) {
            left = std::max(left, across(place) + 1);
        } else if (across(place) > side + cellSize) {
            right = std::min(right, across(place) - 1);
        }
    }

    Vec target, axis;
    std::int64_t axisLength;
    std::int64_t rear = INT64_MIN, front = INT64_MAX, left = INT64_MIN, right = INT64_MAX;
};

// The lowest route value wins, then the lowest cell.
using Depth = std::pair<std::uint32_t, CellIndex>;

// Mates that are still on their way and hold a place that overlaps the cell look for another.
void vacate(Mover& mover, const CellRect& ground) {
    forMembers(mover.world, mover.point.memberIds, [&](const Unit& unit, Member& mate) {
        if (mate.unit == mover.unit.id || mate.slot < 0 ||
            !overlap(footprintOn(mate, mate.goalCell, mover.plane.width), ground))
            return;
        releaseSlot(mover.world, mate);
        markPass(mover.world, unit, mate.goalCell);
    });
}

bool rechooseInFormation(Mover& mover, const Field& field, Claims claims) {
    Member& member = mover.member;
    Point& point = mover.point;
    const CellRect held = mover.body.at(mover.goal());
    if (mover.hasPlace()) point.claimedCells.remove(held);

    const auto isOffered = [&](Cell cell) {
        return claims == Claims::GiveWay ||
               (lengthSq(mover.body.centreAt(cell) - goalOf(point.key)) <= square(point.spread) &&
                !point.claimedCells.meets(mover.body.at(cell)));
    };
    const Berth berth(mover);
    Depth best{field.known(mover.cell), noCell};
    WaySearch search(mover.plane, mover.cell);
    walkFreeGround(mover, field, search, [&](Cell cell) {
        const Depth depth{field.known(cell), mover.plane.indexOf(cell)};
        if (depth < best && berth.contains(mover.body.centreAt(cell)) && isOffered(cell)) best = depth;
    });

    if (mover.hasPlace()) point.claimedCells.add(held);
    if (best.second == noCell || best.second == member.goalCell) return false;
    const Cell chosen = mover.plane.cellOf(best.second);
    releaseSlot(mover.world, member);
    vacate(mover, mover.body.at(chosen));
    holdPlace(mover.world, mover.unit, member, 0, best.second);
    if (claims == Claims::GiveWay) {
        // The field leads to the middle of the crowd, and not round it.
        search.readWay(chosen, member.steps);
        holdBeforeSteps(member, mover.now);
    }
    return true;
}

bool rechooseSlot(Mover& mover, const Field& field) {
    Member& member = mover.member;
    const auto sharers = mover.group.targetCounts.find(member.targetCell);
    if (sharers == mover.group.targetCounts.end() || sharers->second < 2) return false;
    Slots& slots = slotsFor(mover.claimant(), sharers->second);
    WaySearch search(mover.plane, mover.cell);
    walkFreeGround(mover, field, search, [](Cell) {});

    Depth best{field.known(mover.cell), noCell};
    std::size_t chosen = 0;
    for (std::size_t slot = 0; slot < slots.cells.size(); ++slot) {
        const Cell cell = mover.plane.cellOf(slots.cells[slot]);
        const Depth depth{field.known(cell), slots.cells[slot]};
        if (slots.taken[slot] || depth >= best || !search.reached(cell) ||
            mover.point.claimedCells.meets(mover.body.at(cell)))
            continue;
        best = depth;
        chosen = slot;
    }
    if (best.second == noCell) return false;
    releaseSlot(mover.world, member);
    slots.taken[chosen] = 1;
    holdPlace(mover.world, mover.unit, member, static_cast<std::int32_t>(chosen), best.second);
    return true;
}

}  // namespace

bool rechoose(Mover& mover, const Field& field, Claims claims) {
    return mover.inFormation() ? rechooseInFormation(mover, field, claims) : rechooseSlot(mover, field);
}

}  // namespace vh::sim::nav
