#include "tests/support/navigator/scenes.h"

#include <algorithm>
#include <array>
#include <map>

namespace vh::test::scenes {

using namespace sim;

namespace {

// Notes when, and on which row, each unit first stands wholly beyond a wall.
class Crossings {
  public:
    struct Crossing {
        std::int32_t tick = 0, row = 0;
    };

    Crossings(const NavScene& s, int first, int last) : scene(s), firstX(first), lastX(last) {}

    void watch(const Army& army) {
        for (const std::int32_t id : army) {
            const Cell cell = scene.cellOf(id);
            const bool isEast = cell.x > lastX, isWest = cell.x + scene.unit(id).type->footprintX <= firstX;
            if (beganEast.try_emplace(id, isEast).first->second ? isWest : isEast)
                if (done.try_emplace(id, Crossing{scene.now(), cell.z}).second) lastTick = scene.now();
        }
    }

    std::map<std::int32_t, Crossing> done;
    std::int32_t lastTick = 0;

  private:
    const NavScene& scene;
    int firstX, lastX;
    std::map<std::int32_t, bool> beganEast;
};

void fords(NavScene& scene, int riverX) {
    constexpr int bound = 5700;  // For 250 tanks nose to tail through each ford.
    const int tanks = scene.share(500);
    scene.wall(riverX, riverX + 7, {{95, 97}, {158, 160}});
    const Army army = scene.addArmy(scene.tank(), tanks, scene.share(20), {40, 92});
    scene.send(army, {200, 128});

    Crossings crossings(scene, riverX, riverX + 7);
    scene.afterTick.push_back([&] { crossings.watch(army); });
    scene.runUntilIdle(4 * bound);
    scene.afterTick.pop_back();

    const auto north =
        std::ranges::count_if(crossings.done, [](const auto& c) { return c.second.row < 128; });
    scene.atLeast("across", std::ssize(crossings.done), tanks);
    scene.atLeast("by the north ford", north, scene.share(150));
    scene.atLeast("by the south ford", std::ssize(crossings.done) - north, scene.share(150));
    scene.atMost("tick of the last crossing", crossings.lastTick, bound * 5 / 2);
    scene.atLeast("arrived", scene.arrived(army), scene.share(495));
    scene.expectRest();
}

void meetInGate(NavScene& scene, int gateCells, int columns, int rows) {
    constexpr int bound = 1900;  // The travel takes 1,070 ticks and the gate 850.
    scene.wall(126, 129, {{125, 124 + gateCells}});
    const std::array<Cell, 2> middles{{{76, 128}, {180, 128}}};
    std::array<Army, 2> sides;
    Army all;
    for (std::size_t i = 0; i < sides.size(); ++i) {
        const Cell corner{middles[i].x - 3 * columns / 2, middles[i].z - 3 * rows / 2};
        sides[i] = scene.addArmy(scene.tank(), columns * rows, columns, corner);
        all.insert(all.end(), sides[i].begin(), sides[i].end());
    }
    scene.send(sides[0], middles[1]);
    scene.send(sides[1], middles[0]);

    Crossings crossings(scene, 126, 129);
    std::int32_t longestPause = 0;
    scene.afterTick.push_back([&] {
        crossings.watch(all);
        if (crossings.done.size() < all.size())
            longestPause = std::max(longestPause, scene.now() - crossings.lastTick);
    });
    scene.atMost("ticks", scene.runUntilIdle(8 * bound), 4 * bound);
    scene.afterTick.pop_back();

    scene.atMost("ticks without a crossing", longestPause, 899);
    scene.expectArrived(all);
    scene.expectRest();
}

}  // namespace

void twoFords(NavScene& scene) { fords(scene, 124); }
void twoFordsBetweenBorders(NavScene& scene) { fords(scene, 132); }
void headOn(NavScene& scene) { meetInGate(scene, 6, 6, 10); }
void headOnInNarrowGate(NavScene& scene) { meetInGate(scene, 3, 4, 5); }

}  // namespace vh::test::scenes
