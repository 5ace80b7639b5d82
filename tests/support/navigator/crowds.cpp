/*
 * Four crowd scenes order tanks about and record how long they take, where they end up and what
 * they leave behind. Each places its army in a NavScene, gives orders, runs the clock and hands
 * figures to atMost and atLeast, which store them without stopping the scene. Runs end at a tick
 * of the world's clock, not after a duration, so later phases add scene.now(). Each scene closes
 * with expectRest, which needs the orders to be over by then.
 */
#include "sim/world/navigator/navigator_state.h"
#include "tests/sim/combat/arms.h"
#include "tests/support/navigator/scenes.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

namespace vh::test::scenes {

using namespace sim;

namespace {

// Returns the ticks in which the slowest tank drives so many cells.
constexpr int travel(int cells) { return cells * 16 * 100 / 135; }

// Counts the members of the whole navigator, not just the attackers, so nobody else may be under
// way. The 60 ticks let the attack orders end.
void expectNoMemberSoonAfterDeathOf(NavScene& scene, std::int32_t target) {
    scene.kill(target);
    scene.runUntil(scene.now() + 60);
    scene.atMost("members after the target's death",
                 static_cast<std::int64_t>(scene.world.navigator->core.members.size()), 0);
}

}  // namespace

void onePoint(NavScene& scene) {
    // For 250 tanks this gives 16 columns. With corners three cells apart a block is 48 cells
    // wide, so it starts 24 cells before its middle.
    const int inBlock = scene.share(250), columns = static_cast<int>(std::ceil(std::sqrt(inBlock)));
    Army army;
    for (const Cell middle : {Cell{38, 128}, Cell{218, 128}, Cell{128, 38}, Cell{128, 218}}) {
        const Cell corner{middle.x - 3 * columns / 2, middle.z - 3 * columns / 2};
        const Army block = scene.addArmy(scene.tank(), inBlock, columns, corner);
        army.insert(army.end(), block.begin(), block.end());
    }
    scene.send(army, {128, 128});
    scene.atMost("ticks", scene.runUntilIdle(12'000), 4500);
    scene.expectArrived(army);
    scene.atLeast("within 1.25 spreads", scene.arrived(army, 1.25), std::ssize(army) * 4 / 5);
    scene.atMost("stood down", static_cast<std::int64_t>(scene.world.navigator->stats.standDowns), 10);
    scene.expectRest();
}

void ring(NavScene& scene) {
    constexpr std::int32_t range = 260;
    Weapon gun = beam(range);
    gun.defaultDamage = 1;
    scene.tank().weapons = {gun};
    scene.tank().turnInPlaceRate = 420;  // It has no turret, and fires only where it faces.
    UnitType &fort = scene.structure(4, 4), &runner = scene.mover("runner", 2, 1);
    fort.maxDamage = runner.maxDamage = 30'000;
    const Army army = scene.addArmy(scene.tank(), 40, 5, {40, 118});

    const std::int32_t besieged = scene.place(fort, {106, 127}, 1);
    scene.attack(army, besieged);
    std::set<std::int32_t> fired;
    // Runs before each step and returns false, so it never ends the run. The ids are collected
    // because firedThisTick tells of one tick only.
    const auto noteShots = [&] {
        for (const std::int32_t id : army)
            if (scene.unit(id).weapons.firedThisTick) fired.insert(id);
        return false;
    };
    scene.runUntil(1800, noteShots);
    scene.atLeast("have fired at the structure", std::ssize(fired), 36);
    expectNoMemberSoonAfterDeathOf(scene, besieged);

    const std::int32_t hunted = scene.place(runner, {130, 128}, 1);
    scene.send({hunted}, {240, 230});
    scene.attack(army, hunted);
    scene.runUntil(scene.now() + 3600);
    const Unit& prey = scene.unit(hunted);
    // Squares are compared: twice the range is 520 units, or 32.5 cells.
    const auto isClose = [&](const Unit& u) {
        return distanceSq(u.x, u.z, prey.x, prey.z) <= 4 * range * range;
    };
    scene.atLeast("have closed in on the runner", scene.count(army, isClose), std::ssize(army));
    expectNoMemberSoonAfterDeathOf(scene, hunted);
    scene.expectRest();
}

void waypoints(NavScene& scene) {
    const Army army = scene.addArmy(scene.tank(), 100, 10, {45, 85});
    scene.send(army, {120, 100});
    // Each send also replaces the goal that expectArrived measures against, so only the last point
    // counts there.
    scene.send(army, {120, 160}, net::Cmd::Move, net::queueAppend);
    scene.send(army, {180, 160}, net::Cmd::Move, net::queueAppend);
    scene.atMost("ticks", scene.runUntilIdle(6 * travel(180)), 3 * travel(180));
    scene.expectArrived(army);
    scene.expectRest();
}

void patrol(NavScene& scene) {
    constexpr int trips = 3, length = 60, limit = 3 * trips * travel(2 * length);
    const Army army = scene.addArmy(scene.tank(), 100, 10, {85, 113});
    scene.send(army, {100 + length, 128}, net::Cmd::Patrol);

    // A tank patrols between its own start and the point. It counts as there within a third of the way.
    std::map<std::int32_t, int> startX, legs;
    for (const std::int32_t id : army) startX[id] = scene.cellOf(id).x;
    const auto allAreBack = [&] {
        for (const std::int32_t id : army) {
            // An even count means outward bound, an odd one homeward. A tank that starts at x 85
            // has a third of 25, so it scores at 135 or beyond, then at 110 or below, and needs
            // six such legs.
            const int x = scene.cellOf(id).x, third = (100 + length - startX[id]) / 3;
            legs[id] += legs[id] % 2 == 0 ? x >= 100 + length - third : x <= startX[id] + third;
        }
        return std::ranges::all_of(legs, [](const auto& each) { return each.second >= 2 * trips; });
    };
    // The extra tick tells failure from success: a run that never finishes returns limit + 1 and
    // breaks the bound, while one that ends exactly at the limit passes.
    scene.atMost("ticks for three round trips", scene.runUntil(limit + 1, allAreBack), limit);
    scene.command(army, {.type = net::Cmd::Stop, .order = nullptr}, net::OrderShape::Exact);
    scene.expectRest();
}

}  // namespace vh::test::scenes
