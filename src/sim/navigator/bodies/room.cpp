/*
 * Answers two kinds of question about a unit's footprint on a cell or over a step: which bodies it
 * would meet, and whether it may go there. The strict answer in bodiesFree adds other bodies and
 * the claims of mates to the placement test that yieldFree makes alone. Nothing here changes the
 * world, so an answer holds only until something moves or claims a cell.
 */
#include "sim/navigator/bodies/room.h"

#include "sim/navigator/bodies/occupants.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"

namespace vh::sim::nav {
namespace {

// A flyer or a site that already overlaps the unit does not keep it from driving off.
bool isTaken(const World& world, const Unit& unit, const CellRect& cells) {
    const Box own = boxOf(footprintOf(unit));
    const Box box = boxOf(cells).clipped(world.terrain.mapWidth, world.terrain.mapHeight);
    for (Cell cell{0, box.minZ}; cell.z <= box.maxZ; ++cell.z) {
        for (cell.x = box.minX; cell.x <= box.maxX; ++cell.x) {
            const CellIndex index = indexOf(cell, world.terrain.mapWidth);
            const std::int32_t id = occAt(world, index);
            if (id == 0 || id == unit.id) continue;
            // Outside the unit's present footprint any other body counts. On cells it already
            // covers, one counts only where groundCells is not 0.
            if (!own.contains(cell) || world.movement.groundCells[at(index)] != 0) return true;
        }
    }
    return false;
}

// Of two mates before a narrow passage the one whose cell is nearer to the goal goes first, then the lower
// id.
bool goesFirst(const Navigator& nav, const Member& claimer, const Member& member, CellIndex wanted) {
    const Field* const field = nav.routes.field(nav.core.groups[member.groupId].field);
    if (!field || !field->readable()) return true;
    const std::uint32_t theirs = field->known(claimer.claimCell), ours = field->known(wanted);
    // Without two values to compare, the claimer keeps its right. Otherwise the lower value wins:
    // 40 goes before 60. At 40 each, a member without a claim waits, and of two with claims the
    // lower id goes.
    if (theirs == unreached || ours == unreached) return true;
    return theirs != ours ? theirs < ours : member.claimCell == noCell || claimer.unit < member.unit;
}

bool isClaimed(const World& world, const Member& member, Cell cell) {
    const Navigator& nav = *world.navigator;
    const auto& claims = nav.arrival.cellClaims;
    const std::int32_t width = world.terrain.mapWidth;
    const CellIndex wanted = indexOf(cell, width);
    // These are the cells from which a footprint of the member's size would overlap one on the
    // wanted cell: at x = 10 and a width of 2, columns 9 to 11.
    const Box overlapping = Box{cell.x - member.footprintX + 1, cell.z - member.footprintZ + 1,
                                cell.x + member.footprintX - 1, cell.z + member.footprintZ - 1}
                                .clipped(width, world.terrain.mapHeight);
    for (std::int32_t z = overlapping.minZ; z <= overlapping.maxZ; ++z) {
        // Claims are sorted by cell and then by unit, so each row is one unbroken run, and id 0
        // starts it before the first claimer.
        auto claim = claims.lower_bound({indexOf({overlapping.minX, z}, width), 0});
        for (; claim != claims.end() && claim->first <= indexOf({overlapping.maxX, z}, width); ++claim) {
            const auto [claimed, id] = *claim;
            // Two members that claim this very cell do not hold each other up here.
            if (id == member.unit || (claimed == wanted && member.claimCell == wanted)) continue;
            const Member* const claimer = nav.core.members.find(id);
            if (claimer && claimer->groupId == member.groupId && goesFirst(nav, *claimer, member, wanted))
                return true;
        }
    }
    return false;
}

// A body that covers several cells is met several times, but add keeps it once.
void collect(const World& world, const Unit& unit, Cell cell, Bodies& bodies) {
    eachBody(world, bodyOf(*unit.type).at(cell), unit.id, [&](std::int32_t id) { bodies.add(id); });
}

}  // namespace

Bodies bodiesOn(const World& world, const Unit& unit, Cell cell) {
    Bodies bodies;
    collect(world, unit, cell, bodies);
    return bodies;
}

Bodies stepBodies(const World& world, const Unit& unit, Cell from, Cell to) {
    Bodies bodies;
    // The test returns true for each cell so that a diagonal step collects from all three, the
    // entered cell first.
    allOfStep(from, to, [&](Cell cell) {
        collect(world, unit, cell, bodies);
        return true;
    });
    return bodies;
}

bool yieldFree(const World& world, const Unit& unit, Cell cell) {
    return mobilePlacement(world, *unit.type, unit.id, cell);
}

bool yieldStepFree(const World& world, const Unit& unit, Cell from, Cell to) {
    return allOfStep(from, to, [&](Cell cell) { return yieldFree(world, unit, cell); });
}

bool bodiesFree(const World& world, const Unit& unit, Cell cell) {
    if (isTaken(world, unit, bodyOf(*unit.type).at(cell))) return false;
    const Navigator& nav = *world.navigator;
    // A unit that is no member has no mates to wait for, so claims do not hold it up.
    if (!nav.arrival.cellClaims.empty()) {
        const Member* const member = nav.core.members.find(unit.id);
        if (member && isClaimed(world, *member, cell)) return false;
    }
    return yieldFree(world, unit, cell);
}

bool stepFree(const World& world, const Unit& unit, Cell from, Cell to) {
    return from == to || allOfStep(from, to, [&](Cell cell) { return bodiesFree(world, unit, cell); });
}

}  // namespace vh::sim::nav
