#include "demo/content/maps.h"

#include "demo/installation.h"

namespace vh::demo {

namespace {

// A brook from edge to edge between two seats, too deep to wade but for two fords.
Plan alderBrook() {
    Relief land(128, 128, 2, 42);
    land.roll(6, 27, 1);
    land.ridge({{2, 6}, {22, 4}, {40, 9}}, 3, 3.5, 60);
    land.ridge({{58, 24}, {68, 17}}, 2, 3.5, 52);
    land.ridge({{5, 58}, {11, 70}, {9, 80}}, 2, 3.5, 56);
    land.ridge({{88, 6}, {99, 11}}, 5, 9, 34);
    land.ridge({{38, 56}, {45, 51}}, 3, 8, 26);
    land.channel({{150, 12}, {112, 26}, {90, 44}, {74, 52}, {63.5, 63.5}}, 2.6, 7, 6);
    land.ford({92, 25}, {108, 45}, 3, 23);
    return {"alderbrook",
            "Alder Brook",
            "Two guilds, one brook, and two fords between them. For 2 players.",
            std::move(land),
            30,
            {27, 34},
            {{17, 27}, {31, 22}, {20, 44}, {50, 12}, {44, 35}, {21, 61}, {72, 30}, {108, 8}},
            {{12, 40}},
            0.42,
            500,
            3500};
}

// Nothing in the way: for quick tests.
Plan plainfield() {
    return {"plainfield",
            "Plainfield",
            "Level ground for a quick quarrel. For 2 players.",
            Relief(64, 64, 2, 40),
            0,
            {14, 16},
            {{22, 12}},
            {},
            0,
            1000,
            1000};
}

}  // namespace

std::vector<Plan> maps() { return {alderBrook(), plainfield()}; }

void addMaps(Files& files) {
    for (Plan& plan : maps()) {
        const std::string path = "maps/" + plan.file;
        files[path + ".tnt"] = writeTnt(buildMap(plan));
        files[path + ".ota"] = writeScenario(plan, path + ".ota");
    }
}

}  // namespace vh::demo
