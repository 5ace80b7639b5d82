/*
 * Runs a jam scene and, every 300 ticks, holds two fast ground queries against plain searches.
 * nearObstacle has to match a walk over the cells around a place, both with units at rest counted
 * and without them. vertexProbe has to name a cell of its chain after which sight really ends, as
 * canSee tells it cell by cell. Both checks add to one LaneGeometry, and its totals show at the
 * end that the rare cases came up often enough for the comparison to mean something.
 */
#include "sim/membership/kinds.h"
#include "sim/navigator/bodies/vertex.h"
#include "sim/navigator/ground/planes.h"
#include "sim/navigator/ground/proximity.h"
#include "sim/navigator/ground/soft.h"
#include "sim/navigator/ground/statics.h"
#include "sim/navigator/rings/geometry.h"
#include "tests/support/navigator/scenes.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>
#include <vector>

// What steering asks about the ground round a unit, held against searches that look at every cell.
namespace vh::sim::nav {
namespace {

using test::NavScene;

struct LaneGeometry {
    int besideUnits = 0;  // places whose nearest obstacle was a unit at rest
    int corners = 0;      // members that could see only a part of their way
};

// Asks whether a body whose lowest corner is on this cell would cover ground that is in the way
// for the key. The box is clipped first, so indexOf gets no cell beyond the plane.
bool standsInTheWay(const World& world, const Plane& plane, Cell corner, std::uint64_t key) {
    bool found = false;
    forCells(
        boxOf({corner.x, corner.z, plane.footprintX, plane.footprintZ}).clipped(plane.width, plane.height),
        [&](Cell cell) { found |= isInTheWay(world, plane.indexOf(cell), key); });
    return found;
}

// Only the nearest ring counts: a nearer cell throws away the sum so far, and cells on the same
// ring add up. If (12, 10) and (10, 12) are the nearest obstacles round (10, 10), the ring is 2
// and the sum is (-2, -2).
NearObstacle plainObstacle(const World& world, const Plane& plane, Cell from, std::uint64_t key) {
    NearObstacle found;
    forCells(boxAround(from, NearObstacle::farthest), [&](Cell cell) {
        const std::int32_t ring = std::max(std::abs(cell.x - from.x), std::abs(cell.z - from.z));
        if (ring == 0 || ring > found.ring) return;
        if (plane.fitsAt(cell) && (key == softOff || !standsInTheWay(world, plane, cell, key))) return;
        if (ring < found.ring) found = {ring, 0, 0};
        found.awayX += from.x - cell.x;
        found.awayZ += from.z - cell.z;
    });
    return found;
}

void checkObstacles(World& world, const Plane& plane, std::mt19937& random, LaneGeometry& seen) {
    std::vector<std::uint64_t> keys{softOff, 0};
    for (const auto& [key, stamps] : world.navigator->soft.goalKeySet) keys.push_back(key);
    for (int query = 0; query < 100; ++query) {
        const auto below = [&](std::size_t count) { return static_cast<std::int32_t>(random() % count); };
        Cell from{below(at(plane.width)), below(at(plane.height))};
        // Half the interest lies close to units, so a place moves to within 10 cells of one if the
        // drawn id exists. Otherwise the random cell stays.
        if (const Unit* const unit = world.unit(below(200)))
            from = cellOf(*unit) + Cell{below(21) - 10, below(21) - 10};
        const std::uint64_t key = keys[at(below(keys.size()))];
        const NearObstacle found = nearObstacle(plane, SoftView(world, plane, key), from);
        ASSERT_EQ(found, plainObstacle(world, plane, from, key)) << from.x << ' ' << from.z << ' ' << key;
        // Without units the ring can only be farther or the same, so a smaller ring means that a
        // unit was the nearest obstacle.
        seen.besideUnits += found.ring < nearObstacle(plane, SoftView(), from).ring;
    }
}

void checkVertex(World& world, const Member& member, LaneGeometry& seen) {
    const Unit& unit = *world.unit(member.unit);
    const Group& group = world.navigator->core.groups[member.groupId];
    const Plane& ground = plane(world, group.plane);
    const Field* const field = world.navigator->routes.field(group.field);
    if (!field || !field->complete || field->cellAt(cellOf(unit)) == unreached) return;

    const Vertex found = vertexProbe(world, unit, member, group, ground, *field);
    std::vector<bool> sees;
    for (const Cell cell : found.chain) sees.push_back(canSee(world, unit, group, ground, cell));
    // The first cell counts as seen whatever canSee says. The false at the end stands behind the
    // chain, so lastSeen + 1 stays a valid index when the whole chain is in sight. With sight 1,
    // 1, 0, 1 the list ends as 1, 1, 0, 1, 0, and both 1 and 3 pass as lastSeen.
    sees[0] = true;
    sees.push_back(false);
    ASSERT_TRUE(sees[found.lastSeen] && !sees[found.lastSeen + 1]) << member.unit;
    // A chain that comes into sight again has several such ends.
    const auto hidden = std::ranges::find(sees, false);
    const bool staysHidden = std::find(hidden, sees.end(), true) == sees.end();
    ASSERT_TRUE(!staysHidden || found.lastSeen + 1 == at(hidden - sees.begin())) << member.unit;
    seen.corners += found.outcome == Vertex::Outcome::Corner;
}

void laneGeometryCheck(World& world, const UnitType& type, std::mt19937& random, LaneGeometry& seen) {
    syncStatic(world);
    checkObstacles(world, plane(world, planeFor(world, type)), random, seen);
    for (const Member& member : world.navigator->core.members) checkVertex(world, member, seen);
}

TEST(LaneGeometry, FastAnswersAreThoseOfPlainSearchesInAJam) {
    NavScene scene;
    LaneGeometry seen;
    std::mt19937 random(1);
    scene.afterTick.push_back([&] {
        if (scene.now() % 300 != 0) return;
        laneGeometryCheck(scene.world, scene.tank(), random, seen);
    });
    test::scenes::nearGapCloses(scene);
    // Without these counts the test would also pass if no member ever stood at a corner.
    EXPECT_GT(seen.corners, 100);
    EXPECT_GT(seen.besideUnits, 100);
}

}  // namespace
}  // namespace vh::sim::nav
