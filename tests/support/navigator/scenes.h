#pragma once

#include "tests/support/navigator/scene.h"

#include <span>
#include <string_view>

// What the group navigator has to master. Each army gets one order and is never ordered again. The time
// limits come from bounds: tanks nose to tail pass a line every 22 ticks, and a gap of three cells takes one
// abreast. The tests judge the scenes, and bench_navigator_scenes draws them.
namespace vh::test {

struct NamedScene {
    std::string_view name;
    void (*play)(NavScene&);
};

std::span<const NamedScene> navScenes();

namespace scenes {

// 500 tanks cross a river by two fords. The first river lies on a sector border, where gaps are openings.
void twoFords(NavScene& scene);
void twoFordsBetweenBorders(NavScene& scene);
// Two columns of one owner meet in a gate.
void headOn(NavScene& scene);
void headOnInNarrowGate(NavScene& scene);

// 1,000 tanks come to one point from four sides.
void onePoint(NavScene& scene);
// 40 tanks surround a structure, and then run a tank down.
void ring(NavScene& scene);
void waypoints(NavScene& scene);
void patrol(NavScene& scene);

// Structures go up in the way of 100 tanks that are on the road.
void nearGapCloses(NavScene& scene);
void bothGapsCloseAndOneOpens(NavScene& scene);
void bothGapsClose(NavScene& scene);
void goalIsBuiltOver(NavScene& scene);
// An army of three sizes, of which the largest does not fit through the nearer gap. They start on the
// flank that is next to the wider one, and only so none of them is ever held at the nearer.
void mixedSizes(NavScene& scene);
// The same with the largest in the first rank, or spread over the block. They have to cross the stream of the
// others, which carries some into the queue at the nearer gap. They work their way out, and are still in
// time.
void giantsInFront(NavScene& scene);
void giantsAmongTheOthers(NavScene& scene);

// A factory makes 60 tanks, which have to get out of its way.
void factory(NavScene& scene);
void factoryWithRallyPoint(NavScene& scene);
// 120 tanks are each sent to a place of their own, in an area that holds a third of them.
void oneByOneIntoACrowd(NavScene& scene);

// Orders that have no way to their goal, for good or for a while.
void island(NavScene& scene);
void penOpens(NavScene& scene);
void walledInSite(NavScene& scene);

}  // namespace scenes
}  // namespace vh::test
