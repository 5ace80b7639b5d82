/*
 * Pairs each scene's name with a pointer to its function in one constant table and hands out a
 * view of it, so that a caller can loop over the scenes and play them on a NavScene that it brings
 * along.
 */
#include "tests/support/navigator/scenes.h"

namespace vh::test {

std::span<const NamedScene> navScenes() {
    using namespace scenes;
    // Static, so the span stays good after the return.
    static constexpr NamedScene all[] = {
        {"twoFords", twoFords},
        {"twoFordsBetweenBorders", twoFordsBetweenBorders},
        {"headOn", headOn},
        {"headOnInNarrowGate", headOnInNarrowGate},
        {"onePoint", onePoint},
        {"ring", ring},
        {"waypoints", waypoints},
        {"patrol", patrol},
        {"nearGapCloses", nearGapCloses},
        {"bothGapsCloseAndOneOpens", bothGapsCloseAndOneOpens},
        {"bothGapsClose", bothGapsClose},
        {"goalIsBuiltOver", goalIsBuiltOver},
        {"mixedSizes", mixedSizes},
        {"giantsInFront", giantsInFront},
        {"giantsAmongTheOthers", giantsAmongTheOthers},
        {"factory", factory},
        {"factoryWithRallyPoint", factoryWithRallyPoint},
        {"oneByOneIntoACrowd", oneByOneIntoACrowd},
        {"island", island},
        {"penOpens", penOpens},
        {"walledInSite", walledInSite},
    };
    return all;
}

}  // namespace vh::test
