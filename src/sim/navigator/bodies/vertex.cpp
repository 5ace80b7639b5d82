/*
 * Builds the chain of cells that a unit would follow down its field, then bisects it with a sight
 * test to learn how far along it the unit could drive straight. The sight test needs both the
 * ground and the units at rest to leave the line free. The instrument probes only units far enough
 * from their goal and adds the result to the navigator's statistics.
 */
#include "sim/navigator/bodies/vertex.h"

#include "sim/membership/kinds.h"
#include "sim/navigator/bodies/lines.h"
#include "sim/navigator/fields/descent.h"

namespace vh::sim::nav {
namespace {

// The unit's own cell and 128 steps. Once the end has been tested, bisection needs at most 7 more
// sight tests.
constexpr std::size_t longestChain = 129;
constexpr std::uint32_t nearGoal = 32 * straightCost;

}  // namespace

bool canSee(World& world, const Unit& unit, const Group& group, const Plane& plane, Cell cell) {
    return sweep(plane, unit, cell) &&
           softSweep(world, group, plane, exactly(unit), exactly(bodyOf(plane).centreAt(cell)));
}

Vertex vertexProbe(World& world, const Unit& unit, const Member& member, const Group& group,
                   const Plane& plane, const Field& field) {
    Vertex vertex;
    std::vector<Cell>& chain = vertex.chain;
    chain.push_back(cellOf(unit));
    while (chain.size() < longestChain) {
        const CellIndex next = descend(plane, field, chain.back(), member.goalCell);
        if (next == noCell) break;
        chain.push_back(plane.cellOf(next));
    }

    // From here on `hidden` is the index of a cell found out of sight, and `lastSeen` is 0 or the
    // index of one found in sight. A chain of the unit's cell alone counts as Whole.
    std::size_t hidden = chain.size() - 1;
    if (hidden == 0 || canSee(world, unit, group, plane, chain.back())) {
        vertex.lastSeen = hidden;
        return vertex;
    }
    while (hidden - vertex.lastSeen > 1) {
        const std::size_t middle = (vertex.lastSeen + hidden) / 2;
        (canSee(world, unit, group, plane, chain[middle]) ? vertex.lastSeen : hidden) = middle;
    }
    // None is tested first, so a unit that sees nothing beyond its own cell is not counted as
    // NearGoal, however low its value.
    vertex.outcome = vertex.lastSeen == 0                              ? Vertex::Outcome::None
                     : field.cellAt(chain[vertex.lastSeen]) < nearGoal ? Vertex::Outcome::NearGoal
                                                                       : Vertex::Outcome::Corner;
    return vertex;
}

void vertexInstrument(World& world, const Unit& unit, const Member& member, const Group& group,
                      const Plane& plane, const Field& field) {
    if (field.known(cellOf(unit)) < 2 * nearGoal) return;
    const Vertex vertex = vertexProbe(world, unit, member, group, plane, field);
    Stats& stats = world.navigator->stats;
    ++stats.vertexOutcomes[static_cast<std::size_t>(vertex.outcome)];
    stats.vertexChainCells += vertex.chain.size();
}

}  // namespace vh::sim::nav
