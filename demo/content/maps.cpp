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
    land.channel({{150, 12}, {120, 20}, {104, 36}, {92, 38}, {83, 50}, {70, 50}, {63.5, 63.5}}, 1.8, 7, 6);
    land.ford({103, 20}, {120, 37}, 3, 23);
    return {
        .file = "alderbrook",
        .title = "Alder Brook",
        .description = "Two guilds, one brook, and two fords between them. For 2 players.",
        .relief = std::move(land),
        .seaLevel = 30,
        .starts = {{27, 34}},
        .deposits = {{17, 27}, {31, 22}, {20, 44}, {50, 12}, {44, 35}, {21, 61}, {72, 30}, {108, 8}},
        .vents = {{12, 40}},
        .tracks =
            {{{27, 34}, {48, 38}, {70, 29}, {90, 24}, {103, 20}, {120, 37}, {110, 51}, {105, 70}, {100, 93}}},
        .woods = 0.6,
        .leastWind = 500,
        .mostWind = 3500};
}

// Nothing in the way: for quick tests.
Plan plainfield() {
    return {.file = "plainfield",
            .title = "Plainfield",
            .description = "Level ground for a quick quarrel. For 2 players.",
            .relief = Relief(64, 64, 2, 40),
            .starts = {{14, 16}},
            .deposits = {{22, 12}},
            .vents = {{31.5, 31.5}}};
}

}  // namespace

std::vector<Plan> maps() { return {alderBrook(), plainfield()}; }

void addMaps(Files& files) {
    for (const Plan& plan : maps()) {
        const std::string path = "maps/" + plan.file;
        files[path + ".tnt"] = writeTnt(buildMap(plan));
        files[path + ".ota"] = writeScenario(plan, path + ".ota");
    }
}

}  // namespace vh::demo
