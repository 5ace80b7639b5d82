#include "sim/navigator/arrival/slots.h"

#include "sim/membership/kinds.h"
#include "sim/membership/leaving.h"
#include "sim/navigator/arrival/formation.h"
#include "sim/navigator/arrival/packing.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/arrival/ring_claims.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/fields/needs.h"
#include "sim/navigator/grid/steps.h"

#include <cstddef>
#include <cstdlib>
#include <optional>
#include <set>
#include <utility>

namespace vh::sim::nav {

namespace {

// A member picks its slot when it is this near to the set, in route value for each cell of its size.
constexpr std::uint32_t choosingRange = 12 * straightCost;

// Returns false when the field does not reach far enough yet.
bool buildSlots(const Claimant& who, const Field& field, Slots& set, std::int32_t count) {
    const Navigator& nav = *who.world.navigator;
    const std::int32_t label = groupComp(who.group, who.plane);
    const CellSet& claimed = pointOf(who.world, who.member).claimedCells;
    bool isCertain = true;
    Packing packing = packAround(who.world, who.plane, who.member.targetCell, count, [&](Cell cell) {
        const Reading reading = certainValue(nav, field, who.plane, label, who.plane.indexOf(cell));
        isCertain = isCertain && reading.certain;
        return set.avoidClaimed && claimed.meets(bodyOf(who.plane).at(cell)) ? unreached : reading.value;
    });
    if (!isCertain) return false;
    set.cells = std::move(packing.cells);
    set.taken.assign(set.cells.size(), 0);
    set.lastValue = packing.lastValue;
    set.ready = true;
    return true;
}

// Returns the free slot that lies farthest beyond the target, so that those who follow need not pass it.
std::optional<std::size_t> farthestSlot(const Claimant& who, const Field& field, const Slots& set,
                                        Cell from) {
    const Cell target = who.plane.cellOf(who.member.targetCell);
    const CellSet& claimed = pointOf(who.world, who.member).claimedCells;
    const Vec approach{target.x - from.x, target.z - from.z};
    std::optional<std::size_t> best;
    std::pair<std::int64_t, std::int64_t> bestRank;
    for (std::size_t slot = 0; slot < set.cells.size(); ++slot) {
        const Cell cell = who.plane.cellOf(set.cells[slot]);
        if (set.taken[slot] != 0 || claimed.meets(bodyOf(who.plane).at(cell)) || !who.plane.fitsAt(cell) ||
            field.cellAt(cell) == unreached)
            continue;
        const Vec offset{cell.x - target.x, cell.z - target.z};
        const std::pair rank{-dot(approach, offset), std::abs(cross(approach, offset))};
        if (best && rank >= bestRank) continue;
        best = slot;
        bestRank = rank;
    }
    return best;
}

void claimFromSlotSet(const Claimant& who, Cell cell) {
    if (who.group.memberCount() < 2) return;
    const auto sent = who.group.targetCounts.find(who.member.targetCell);
    const Field* const field = fieldOf(who.world, who.group);
    if (sent == who.group.targetCounts.end() || sent->second < 2 || !field) return;
    Slots& set = slotsFor(who, sent->second);

    const std::uint32_t value = field->known(cell);
    const auto size = static_cast<std::uint32_t>(bodyOf(who.plane).size());
    if (value == unreached || value > set.lastValue + choosingRange * size) return;
    const std::optional<std::size_t> slot = farthestSlot(who, *field, set, cell);
    if (!slot) return;
    set.taken[*slot] = 1;
    holdPlace(who.world, who.unit, who.member, static_cast<std::int32_t>(*slot), set.cells[*slot]);
}

// True when there is no room on either side of a cell that is entered in this direction.
bool isHemmedIn(const Plane& plane, Cell cell, Cell direction) {
    const Cell beside{-direction.z, direction.x};
    return !plane.fitsAt(cell + beside) && !plane.fitsAt(cell - beside);
}

// True when the only way down from the cell leads to one that is hemmed in.
bool opensOnDefile(const Plane& plane, const Field& field, Cell cell, std::uint32_t value) {
    std::optional<Cell> only;
    for (const Cell direction : neighbourSteps) {
        if (!step(plane, cell, direction) || field.known(cell + direction) >= value) continue;
        if (only) return false;
        only = direction;
    }
    return only && isHemmedIn(plane, cell + *only, *only);
}

// True when all ground within two cells is passable, as it is for most steps of most members.
bool isInTheOpen(const Plane& plane, Cell cell) {
    constexpr std::uint8_t allSteps = 0xFF;
    for (const Cell corner : {Cell{1, 1}, Cell{-1, 1}, Cell{1, -1}, Cell{-1, -1}})
        if (steps(plane, cell + corner) != allSteps) return false;
    return true;
}

// Returns the lowest neighbour that lies in a passage one footprint wide, or in its mouth.
CellIndex defileAhead(const Plane& plane, const Field& field, Cell from, std::uint32_t lowest) {
    CellIndex found = noCell;
    if (lowest == unreached || isInTheOpen(plane, from)) return found;
    for (const Cell direction : neighbourSteps) {
        const Cell cell = from + direction;
        const std::uint32_t value = step(plane, from, direction) ? field.known(cell) : unreached;
        if (value == 0 || value >= lowest) continue;
        if (!isHemmedIn(plane, cell, direction) && !opensOnDefile(plane, field, cell, value)) continue;
        found = plane.indexOf(cell);
        lowest = value;
    }
    return found;
}

// Returns the lowest cell that a mate has claimed before and that the footprint at `from` overlaps.
CellIndex mouthUnder(const Claimant& who, const Field& field, Cell from, std::uint32_t lowest) {
    const Plane& plane = who.plane;
    const std::set<CellIndex>& claims = who.group.stepClaims;
    const Footprint body = bodyOf(plane);
    const Box box =
        Box{from.x - body.x + 1, from.z - body.z + 1, from.x + body.x - 1, from.z + body.z - 1}.clipped(
            plane.width, plane.height);
    CellIndex found = noCell;
    for (std::int32_t z = box.minZ; z <= box.maxZ && !claims.empty(); ++z) {
        for (auto claim = claims.lower_bound(plane.indexOf({box.minX, z}));
             claim != claims.end() && *claim <= plane.indexOf({box.maxX, z}); ++claim) {
            if (field.known(*claim) >= lowest) continue;
            found = *claim;
            lowest = field.known(*claim);
        }
    }
    return found;
}

}  // namespace

void claimSlot(const Claimant& claimant, Cell cell) {
    const Member& member = claimant.member;
    if (member.targetCell == noCell) return;
    if (!claimant.group.ringMembers.empty()) return claimRingPlace(claimant);
    // A crowd that cannot get to its goal forms up at the nearest place, or it would end as a long queue.
    if (!policy(member.missionKind).shares || formationSlot(claimant) || member.cutOff) return;
    if (member.slot < 0) claimFromSlotSet(claimant, cell);
}

Slots& slotsFor(const Claimant& claimant, std::int32_t count) {
    Slots& set = claimant.group.slots[claimant.member.targetCell];
    const Field* const field = fieldOf(claimant.world, claimant.group);
    if (!set.ready && field && !buildSlots(claimant, *field, set, count))
        runOnRoute(claimant.world, claimant.group, RouteNeed::Slot);
    return set;
}

void updateClaim(const Claimant& claimant, const Field* field, Cell cell) {
    Member& member = claimant.member;
    Group& group = claimant.group;
    const CellIndex here = claimant.plane.indexOf(cell);
    if (here == member.claimFrom) return;
    Navigator& nav = *claimant.world.navigator;
    dropStepClaim(nav, member);
    member.claimFrom = here;
    if (!field || !policy(member.missionKind).completes || member.cutOff) return;
    if (std::exchange(group.stepClaimsView, field->version) != field->version) group.stepClaims.clear();

    const std::uint32_t value = field->known(cell);
    member.claimCell = defileAhead(claimant.plane, *field, cell, value);
    if (member.claimCell != noCell) {
        group.stepClaims.insert(member.claimCell);
    } else {
        member.claimCell = mouthUnder(claimant, *field, cell, value);
    }
    if (member.claimCell != noCell) nav.arrival.cellClaims.emplace(member.claimCell, member.unit);
}

}  // namespace vh::sim::nav
