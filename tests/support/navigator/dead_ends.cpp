/*
 * Three scenes in which the goal cannot be reached, or not at first: an island, a pen that opens
 * later and a walled building site. Each closes cells through fence, gives an order and checks
 * that the units give up or get through in time. An order that ends early makes the scene idle at
 * once, so a time limit alone proves little and is paired with a check of place or orders.
 */
#include "sim/build/build_orders.h"
#include "tests/support/navigator/scenes.h"

namespace vh::test::scenes {

using namespace sim;

namespace {

// Closes the grown box with its inside, then opens the inside again. In the other order the inside
// would stay closed.
void fence(NavScene& scene, const nav::Box& inside, int thickness) {
    scene.close(inside.grown(thickness));
    scene.open(inside);
}

}  // namespace

void island(NavScene& scene) {
    constexpr nav::Box land{180, 108, 219, 147};
    constexpr int sea = 20, shore = land.minX - sea, travel = 1300;
    fence(scene, land, sea);
    const Army army = scene.addArmy(scene.tank(), 50, 5, {50, 113});
    scene.send(army, {190, 128});

    const auto hasEnded = [](const Unit& unit) { return unit.orders.empty(); };
    scene.runUntil(travel + 1500);
    scene.atLeast("orders ended in time", scene.count(army, hasEnded), 45);
    scene.atMost("ticks", scene.runUntilIdle(20'000), travel + 6500);
    // Nobody can reach the goal, so the tanks are judged by their distance from the shore cell
    // {160, 128} instead.
    const auto isAtShore = [&](const Unit& unit) {
        return nav::cellsBetween(scene.cellOf(unit.id), {shore, 128}) <= 24;
    };
    scene.atLeast("at the near shore", scene.count(army, isAtShore), std::ssize(army));
    scene.expectRest();
}

void penOpens(NavScene& scene) {
    constexpr nav::Box pen{60, 124, 67, 131};
    fence(scene, pen, 2);
    const Army tank{scene.place(scene.tank(), {62, 126})};
    scene.send(tank, {120, 128});
    scene.runUntil(600);
    // Cuts through both cells of the west wall, x 58 to 59, while the goal lies to the east.
    scene.open({pen.minX - 2, pen.minZ + 2, pen.minX - 1, pen.maxZ - 2});  // On the side that faces away.
    scene.atMost("ticks", scene.runUntilIdle(10'000), 600 + 1500);
    scene.expectArrived(tank);
    scene.expectRest();
}

void walledInSite(NavScene& scene) {
    fence(scene, {110, 118, 129, 137}, 2);
    UnitType &hut = scene.structure(2, 2), &builder = scene.mover("builder", 2, 1.5f);
    builder.builder = true;
    builder.workerTime = 100;
    builder.buildDistance = 60;
    builder.buildOptions = {hut.name};
    const std::int32_t id = scene.place(builder, {60, 127});
    scene.change([&](World& world) { build::queueBuild(world, id, &hut, 120 * 16, 128 * 16, false, {}); });
    scene.atLeast("build orders taken", std::ssize(scene.unit(id).orders), 1);
    scene.atMost("ticks", scene.runUntilIdle(20'000), 6500);
    // The builder alone may remain, so no hut was begun. The site is 12 cells, or 192 units, from
    // the outer edge of the wall, well beyond a buildDistance of 60.
    scene.atMost("units", std::ssize(scene.world.roster.units), 1);
    scene.expectRest();
}

}  // namespace vh::test::scenes
