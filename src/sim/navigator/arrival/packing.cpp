/*
 * Measures how far a crowd spreads round its goal by laying footprints on the cells of lowest
 * route value; the value of the last one laid is the bound. areaBound picks the crowd by target
 * cell and packedBound decides whether an earlier answer still holds, so that packAround scans
 * only when field, version or member count have changed.
 */
#include "sim/navigator/arrival/packing.h"

#include "sim/navigator/arrival/places.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/ground/planes.h"

#include <algorithm>

namespace vh::sim::nav {

namespace {

// Up to four windows are tried, the last with eight times the first half-width.
constexpr int windowDoublings = 3;

// A crowd never packs perfectly, so it is given a quarter more places than it has members.
std::uint32_t packedScan(World& world, const Group& group, const Field& field, CellIndex goalCell,
                         std::int32_t members) {
    const auto valueOf = [&](Cell cell) { return field.known(cell); };
    // Rounds up: 10 members get 53 / 4 = 13 places.
    return packAround(world, plane(world, group.plane), goalCell, (5 * members + 3) / 4, valueOf).lastValue;
}

}  // namespace

Packing packAround(World& world, const Plane& plane, CellIndex goalCell, std::int32_t count,
                   const std::function<std::uint32_t(Cell)>& valueOf) {
    const Footprint body = bodyOf(plane);
    // The buffer is shared through the navigator, so valueOf must not call packAround itself.
    auto& candidates = world.navigator->arrival.packScratch;
    // The first window is large enough on open ground.
    std::int32_t half = (static_cast<std::int32_t>(rootOf(count)) + 2) * body.size() + 4;
    // Sixteen bodies of size 2 start with (4 + 2) * 2 + 4 = 16 cells to each side.
    Packing packing;
    for (int doublings = 0; doublings <= windowDoublings && packing.cells.size() < at(count);
         ++doublings, half *= 2) {
        candidates.clear();
        forCells(boxAround(plane.cellOf(goalCell), half).clipped(plane.width, plane.height), [&](Cell cell) {
            const std::uint32_t value = plane.fitsAt(cell) ? valueOf(cell) : unreached;
            if (value != unreached) candidates.emplace_back(value, plane.indexOf(cell));
        });
        sortByPotential(candidates);

        // A wider window may hold lower values than those already used, so the packing starts
        // afresh. If the last window is still too small, fewer than `count` cells are returned.
        packing.cells.clear();
        CellSet taken;
        for (const auto& [value, cell] : candidates) {
            if (packing.cells.size() == at(count)) break;
            const CellRect footprint = body.at(plane.cellOf(cell));
            if (taken.meets(footprint)) continue;
            taken.add(footprint);
            packing.cells.push_back(cell);
            packing.lastValue = value;
        }
    }
    return packing;
}

std::uint32_t areaBound(World& world, Group& group, const Member& member) {
    const auto sent = group.areaSizes.find(member.targetCell);
    // The 1 lets a member exactly one straight footprint away pass the test for a lower value.
    if (member.targetCell == noCell || sent == group.areaSizes.end() || sent->second < 2)
        return straightCost * static_cast<std::uint32_t>(bodyOf(member).size()) + 1;
    return packedBound(world, group, group.areaBounds[member.targetCell], member.targetCell, sent->second);
}

std::uint32_t packedBound(World& world, const Group& group, Bound& bound, CellIndex goalCell,
                          std::int32_t members) {
    const Field* const field = fieldOf(world, group);
    // No value is lower than 0, so nobody counts as arrived without a field.
    if (!field) return 0;
    if (field->complete) {
        if (bound.fieldId != field->serial || bound.fieldVersion != field->version ||
            bound.members != members)
            bound = {field->serial, field->version, members,
                     packedScan(world, group, *field, goalCell, members)};
        return bound.value;
    }

    Navigator& nav = *world.navigator;
    // While the field is incomplete, `bound` stays untouched and the answer goes into a list
    // shared by all groups, hence the plane and the cell in the key.
    auto& memos = nav.arrival.boundMemo;
    const BoundMemo::Key key{field->serial, field->version, nav.ground.staticEpoch,
                             group.plane,   goalCell,       members};
    const auto known = std::ranges::find(memos, key, &BoundMemo::key);
    if (known != memos.end()) return known->value;
    memos.push_back({key, packedScan(world, group, *field, goalCell, members)});
    return memos.back().value;
}

}  // namespace vh::sim::nav
