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

// Islands round a lagoon. Seven sandbars tie them together, just high enough for wheels.
Plan sevenWeirs() {
    Relief sea(256, 256, 2, 47);
    sea.roll(7, 34, 4);
    sea.raise({{34, 40}, {58, 46}, {66, 66}}, 15, 16, 87);
    sea.raise({{196, 62}, {222, 44}, {224, 66}}, 13, 16, 87);
    sea.raise({{108, 104}, {116, 114}}, 7, 12, 86);
    sea.raise({{124, 36}, {142, 42}}, 8, 13, 86);
    sea.raise({{30, 122}, {36, 138}}, 7, 13, 86);
    sea.ridge({{30, 28}, {44, 24}, {60, 30}}, 2, 6, 44);
    sea.ridge({{226, 36}, {236, 50}, {234, 64}}, 2, 6, 44);
    // The lagoon's weirs: one across its middle, and three for each half.
    sea.ford({118, 118}, {137, 137}, 3, 69);
    sea.ford({72, 74}, {110, 108}, 3, 69);
    sea.ford({76, 50}, {120, 38}, 3, 69);
    sea.ford({148, 43}, {192, 60}, 3, 69);
    return {
        .file = "sevenweirs",
        .title = "Seven Weirs",
        .description = "Islands, and seven sandbars between them. Who holds the water? For 2 or 4 players.",
        .planet = "Water World",
        .relief = std::move(sea),
        .seaLevel = 75,
        .starts = {{48, 50}, {208, 58}},
        .seats = {2, 4},
        .deposits = {{36, 44},
                     {58, 40},
                     {60, 62},
                     {198, 50},
                     {218, 50},
                     {214, 72},
                     {114, 113},
                     {134, 46},
                     {33, 130},
                     {92, 40},
                     {88, 96},
                     {170, 84},
                     {176, 30}},
        .vents = {{38, 58}, {224, 62}},
        .tracks = {{{48, 50}, {76, 50}, {120, 38}, {148, 43}, {192, 60}, {208, 58}},
                   {{48, 50}, {72, 74}, {110, 108}, {127.5, 127.5}}},
        .woods = 0.55,
        .leastWind = 300,
        .mostWind = 1500,
        .tides = 20};
}

}  // namespace

std::vector<Plan> maps() { return {alderBrook(), plainfield(), sevenWeirs()}; }

void addMaps(Files& files) {
    for (const Plan& plan : maps()) {
        const std::string path = "maps/" + plan.file;
        files[path + ".tnt"] = writeTnt(buildMap(plan));
        files[path + ".ota"] = writeScenario(plan, path + ".ota");
    }
}

}  // namespace vh::demo
