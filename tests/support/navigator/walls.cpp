/*
 * Plays armies against a wall over columns 126 to 129 with two gaps in it. setOut or sendMixedArmy
 * builds the ground and gives the single order. A scene may then plug a gap, open it again or
 * build over the goal, and expectAllThereBy runs to the end and judges. The limits are ticks of
 * the scene's clock, so they include the way before a gap closes.
 */
#include "sim/planes/footprint.h"
#include "sim/world/navigator/navigator_state.h"
#include "tests/support/navigator/scenes.h"

namespace vh::test::scenes {

using namespace sim;

namespace {

constexpr int wallX = 126, nearGap = 125, farGap = 40;
constexpr Cell goal{200, 128};

// The army is on its way to the near gap, and its first tanks are ten cells short of it.
Army setOut(NavScene& scene) {
    scene.wall(wallX, wallX + 3, {{nearGap, nearGap + 5}, {farGap, farGap + 5}});
    const Army army = scene.addArmy(scene.tank(), 100, 10, {60, 113});
    scene.send(army, goal);
    scene.runUntil(300);
    return army;
}

// Four by six cells at column 126 fill either opening exactly: for the near gap, rows 125 to 130.
std::int32_t plug(NavScene& scene, int gap) { return scene.place(scene.structure(4, 6), {wallX, gap}); }

void expectAllThereBy(NavScene& scene, const Army& army, std::int32_t tick) {
    scene.atMost("ticks", scene.runUntilIdle(2 * tick), tick);
    scene.expectArrived(army);
    scene.expectRest();
}

// The nearer gap has two rows, enough for a tank of size 2 but not for a giant of size 3.
void buildTwoGaps(NavScene& scene) { scene.wall(wallX, wallX + 3, {{127, 128}, {165, 170}}); }
UnitType& giant(NavScene& scene) { return scene.mover("giant", 3, 1); }

std::int32_t ticksOfOneGiant(Cell start) {
    NavScene alone;
    buildTwoGaps(alone);
    alone.send({alone.place(giant(alone), start)}, goal);
    return alone.runUntilIdle(10'000);
}

struct MixedArmy {
    Army all, giants;
    std::int32_t limit = 0;  // Ticks.
};

// 60 scouts, 60 tanks and 20 giants stand in one block of 14 x 10 places, which placeOf(number) fills.
MixedArmy sendMixedArmy(NavScene& scene, Cell (*placeOf)(int)) {
    constexpr int tanksInFile = 1300;
    buildTwoGaps(scene);
    MixedArmy army;
    for (int i = 0; i < 140; ++i) {
        const UnitType& type = i < 60 ? scene.mover("scout", 1, 2.5f) : i < 120 ? scene.tank() : giant(scene);
        army.all.push_back(scene.place(type, {42 + 3 * placeOf(i).x, 113 + 3 * placeOf(i).z}));
    }
    army.giants.assign(army.all.begin() + 120, army.all.end());
    // If a lone giant from the same place needs 1,000 ticks, the army gets 2 * 1,000 + 1,300 =
    // 3,300.
    army.limit = 2 * ticksOfOneGiant(scene.cellOf(army.giants.front())) + tanksInFile;
    scene.send(army.all, goal);
    return army;
}

}  // namespace

void nearGapCloses(NavScene& scene) {
    const Army army = setOut(scene);
    plug(scene, nearGap);
    expectAllThereBy(scene, army, 7000);
}

void bothGapsCloseAndOneOpens(NavScene& scene) {
    const Army army = setOut(scene);
    plug(scene, nearGap);
    const std::int32_t door = plug(scene, farGap);
    scene.runUntil(2000);
    scene.kill(door);
    expectAllThereBy(scene, army, 9000);
}

void bothGapsClose(NavScene& scene) {
    // Nobody can get there, so arrival is not asked for, only that they come to rest in time.
    setOut(scene);
    plug(scene, nearGap);
    plug(scene, farGap);
    scene.atMost("ticks", scene.runUntilIdle(20'000), 11'000);
    scene.expectRest();
}

void goalIsBuiltOver(NavScene& scene) {
    const Army army = setOut(scene);
    scene.place(scene.structure(8, 8), {goal.x - 4, goal.z - 4});
    expectAllThereBy(scene, army, 7000);
}

void mixedSizes(NavScene& scene) {
    // Giants have the numbers from 120 on, so they fill the last row and the end of the one
    // before, on the side of the wider gap.
    const auto [army, giants, limit] = sendMixedArmy(scene, [](int i) { return Cell{i % 14, i / 14}; });

    constexpr nav::Box mouth = nav::Box{wallX, 127, wallX + 3, 128}.grown(4);
    int heldAtMouth = 0;
    // Adds up over giants and ticks: two held for three ticks make six. The hook refers to locals,
    // so it is taken off before they end.
    scene.afterTick.push_back([&] {
        heldAtMouth += scene.count(giants, [&](const Unit& unit) {
            const nav::Member* const member = scene.world.navigator->core.members.find(unit.id);
            return member && member->state == nav::MemberState::Held &&
                   mouth.meets(nav::boxOf(footprintOf(unit)));
        });
    });
    expectAllThereBy(scene, army, limit);
    scene.afterTick.pop_back();
    scene.atMost("ticks that giants were held at the narrow gap", heldAtMouth, 0);
}

void giantsInFront(NavScene& scene) {
    const MixedArmy army = sendMixedArmy(scene, [](int i) { return Cell{i / 10, i % 10}; });
    expectAllThereBy(scene, army.all, army.limit);
}

void giantsAmongTheOthers(NavScene& scene) {
    // 37 has no divisor in common with 140, so 140 numbers get 140 different places: 120 becomes
    // 100, which is column 2 in row 7.
    const MixedArmy army = sendMixedArmy(scene, [](int i) { return Cell{i * 37 % 14, i * 37 % 140 / 14}; });
    expectAllThereBy(scene, army.all, army.limit);
}

}  // namespace vh::test::scenes
