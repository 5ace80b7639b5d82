#include "demo/content/maps.h"

#include "demo/content/donors.h"
#include "demo/content/growth.h"
#include "demo/content/missions.h"
#include "demo/content/sections.h"
#include "demo/content/tollgate.h"
#include "demo/installation.h"
#include "demo/parallel.h"
#include "demo/writers/tdf.h"

#include <algorithm>

namespace vh::demo {

namespace {

// A brook from edge to edge between two seats, too deep to wade but for two fords.
Plan alderBrook() {
    Relief land(128, 128, 2, 42);
    land.roll(4.5, 27, 1);
    land.ridge({{0, 8}, {8, 3}, {24, 0}}, 3, 3.5, 60);
    land.ridge({{0, 62}, {4, 72}, {2, 84}}, 2, 3.5, 56);
    land.channel({{150, 12}, {120, 20}, {104, 36}, {92, 38}, {83, 50}, {70, 50}, {63.5, 63.5}}, 1.8, 7, 6);
    // Wide enough for an army: a narrow ford is closed by the first few who wait in it.
    land.raise({{96, 37}, {102, 36}}, 7, 5, 22);
    return {.file = "alderbrook",
            .title = "Alder Brook",
            .description = "Two guilds, one brook, and two fords between them. For 2 players.",
            .relief = std::move(land),
            .seaLevel = 30,
            .starts = {{27, 34}},
            .deposits = {{17, 27}, {31, 22}, {20, 44}, {50, 12}, {44, 35}, {21, 61}, {62, 20}, {108, 8}},
            .vents = {{12, 40}},
            .relics = {{52, 42}, {101, 26}},
            .tracks = {{{27, 34}, {48, 38}, {70, 29}, {88, 28}, {99, 36}, {107, 50}, {105, 70}, {100, 93}}},
            .woods = 0.6,
            .meadows = {{{52, 52}, 42}},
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
    sea.ford({118, 118}, {137, 137}, 9, 69);
    sea.ford({72, 74}, {110, 108}, 9, 69);
    sea.ford({76, 50}, {120, 38}, 9, 69);
    sea.ford({148, 43}, {192, 60}, 9, 69);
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
        // No wood closes the way on to a sandbar.
        .meadows = {{{72, 74}, 10},
                    {{110, 108}, 10},
                    {{76, 50}, 10},
                    {{120, 38}, 10},
                    {{148, 43}, 10},
                    {{192, 60}, 10},
                    {{118, 118}, 8}},
        .leastWind = 300,
        .mostWind = 1500,
        .tides = 20,
        .aiProfile = "islands"};
}

// Causeways of cold stone over a lake of fire, and cinders from the sky.
Plan kilnFloor() {
    Relief lake(192, 192, 4, 5);
    lake.roll(8, 17, 6);
    lake.raise({{34, 40}, {44, 32}, {50, 52}}, 11, 9, 62);
    lake.raise({{95.5, 95.5}, {104, 100}}, 12, 9, 62);
    lake.raise({{96, 26}, {110, 34}}, 5, 8, 62);
    lake.raise({{50, 52}, {72, 76}, {95.5, 95.5}}, 3, 7, 61);
    lake.raise({{44, 34}, {70, 26}, {104, 30}, {130, 26}, {150, 38}}, 2.5, 7, 61);
    lake.ridge({{26, 28}, {38, 22}, {52, 22}}, 1.5, 4, 46);
    lake.ridge({{90, 84}, {97, 82}}, 0.5, 4, 40);
    return {.file = "kilnfloor",
            .title = "Kiln Floor",
            .description = "Narrow ways over a lake of fire. Mind the sky. For 4 players.",
            .planet = "Lava",
            .relief = std::move(lake),
            .seaLevel = 20,
            .starts = {{42, 42}},
            .seats = {4},
            .deposits = {{32, 40}, {46, 30}, {54, 50}, {70, 74}, {72, 27}, {98, 31}, {108, 108}},
            .vents = {{36, 52}},
            .tracks = {{{42, 42}, {72, 76}, {95.5, 95.5}}},
            .woods = 0.4,
            .leastWind = 800,
            .mostWind = 2600,
            .more = "lavaworld=1;waterdoesdamage=1;waterdamage=60;",
            .weather =
                "meteorweapon=cinder;meteorradius=600;meteordensity=0.2;meteorduration=8;meteorinterval=40;"};
}

// Room for armies: wide level land, a few ponds, and low hills that nobody has to climb.
Plan broadLevels() {
    Relief land(384, 384, 2, 50);
    land.roll(3, 60, 8);
    land.channel({{140, 78}, {158, 84}, {172, 100}, {168, 118}}, 5, 10, 25);
    land.channel({{84, 212}, {92, 226}, {84, 244}}, 4, 9, 25);
    land.channel({{262, 74}, {270, 92}}, 6, 9, 25);
    land.channel({{180, 172}, {196, 186}, {191.5, 191.5}}, 5, 10, 25);
    land.channel({{18, 20}, {26, 14}}, 3, 8, 25);
    land.ridge({{20, 110}, {34, 130}, {30, 150}}, 4, 12, 30);
    land.ridge({{100, 24}, {132, 20}}, 4, 12, 30);
    land.ridge({{206, 124}, {232, 140}, {240, 160}}, 3, 10, 26);
    land.ridge({{352, 104}, {360, 130}}, 3, 12, 30);
    return {.file = "broadlevels",
            .title = "Broad Levels",
            .description = "Wide open land, made for armies. For 8 or 10 players.",
            .planet = "Lush",
            .relief = std::move(land),
            .seaLevel = 48,
            .starts = {{56, 60}, {320, 56}, {200, 46}, {46, 200}, {126, 140}},
            .seats = {8, 10},
            .deposits = {{46, 48},   {68, 54},   {58, 76},  {308, 48},  {332, 52}, {318, 72},  {190, 36},
                         {212, 40},  {204, 60},  {36, 190}, {58, 196},  {44, 214}, {116, 132}, {138, 136},
                         {124, 154}, {96, 96},   {160, 60}, {262, 36},  {284, 96}, {218, 100}, {160, 184},
                         {84, 166},  {110, 236}, {30, 258}, {346, 140}, {276, 158}},
            .vents = {{40, 70}, {336, 66}, {216, 54}, {34, 206}, {140, 150}},
            .tracks = {{{56, 60}, {78, 108}, {126, 140}, {152, 160}, {158, 204}, {196, 232}, {257, 243}},
                       {{56, 60}, {96, 50}, {128, 60}, {166, 56}, {200, 46}, {240, 58}, {284, 44}, {320, 56}},
                       {{56, 60}, {48, 104}, {68, 150}, {46, 200}, {60, 262}, {50, 292}, {63, 327}}},
            .woods = 0.5,
            .leastWind = 600,
            .mostWind = 2400,
            .tides = 5,
            // As a donor of Lush it would use up all the tiles that a random map may have.
            .filedUnder = "Green Planet"};
}

// The titles that screens show in place of file names. Those of the bigger maps stand in a second file, as
// if an expansion had brought them.
void addTitles(Files& files) {
    std::map<std::string, std::vector<TdfSection>> titles;
    for (const Plan& plan : maps()) {
        const bool isExpansion = plan.file == "kilnfloor" || plan.file == "broadlevels";
        titles[isExpansion ? "translate/ipmaps.tdf" : "translate/maps.tdf"].push_back(
            {plan.file, {{"english", plan.title}}});
    }
    // A list of maps only takes a title that spells the name of the file, so "tarn01" becomes "Tarn 01".
    for (const Mission& mission : missions()) {
        const std::string& file = mission.plan.file;
        const std::size_t number = file.find_first_of("0123456789");
        std::string title = file.substr(0, number) + " " + file.substr(number);
        title.front() = static_cast<char>(title.front() - 'a' + 'A');
        titles["translate/maps.tdf"].push_back({file, {{"english", title}}});
    }
    for (const auto& [path, sections] : titles) files[path] = writeTdf(path, sections);
}

}  // namespace

std::vector<Plan> maps() {
    return {alderBrook(), plainfield(), sevenWeirs(), kilnFloor(),
            tollGate(),   pearlBanks(), fernMeres(),  broadLevels()};
}

void addMaps(Files& files) {
    growths();  // the first to ask draws them all; do not let the others wait
    addTollRules(files);
    addTitles(files);
    std::vector<FileJob> jobs;
    for (const Plan& plan : maps()) {
        const std::string path = "maps/" + plan.file;
        files[path + ".ota"] = writeScenario(plan, path + ".ota");
        jobs.push_back([plan, path] { return std::pair(path + ".tnt", writeTnt(buildMap(plan))); });
    }
    std::ranges::reverse(jobs);  // the largest map first
    addSectionJobs(jobs);
    for (auto& [path, bytes] : onAllProcessors(jobs.size(), [&](std::size_t i) { return jobs[i](); }))
        files[path] = std::move(bytes);
}

}  // namespace vh::demo
