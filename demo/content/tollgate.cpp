#include "demo/content/tollgate.h"

#include "demo/content/units.h"
#include "demo/writers/crt.h"
#include "demo/writers/tdf.h"

namespace vh::demo {

namespace {

// The codes of the rules that the map uses.
enum Condition {
    AtStart = 0,
    UnitsInRegionAbove = 15,
    UnitsInRegionBelow = 16,
    FlagAbove = 17,
    Always = 19,
    RandomPercent = 23
};
enum Action {
    SetFlag = 2,
    AddToFlag = 3,
    Lose = 6,
    CreateUnit = 7,
    ShowGameTime = 12,
    ShowMessage = 13,
    DisableGroup = 14,
    TeamWins = 21,
    EnemiesWin = 23,
    EnemiesLose = 24,
    ShowFlag = 25
};

// A rule can count the units of one type or of all. Six wind mills must not hold the gate, so one flag adds
// up whatever can move. A flag is known by its first letter alone.
constexpr int enough = 5;
const CrtFile::Rule holdsTheGate{FlagAbove, {"movers", std::to_string(enough - 1)}};

std::vector<CrtFile::Group> countMovers() {
    std::vector<CrtFile::Group> groups{{{{Always, {}}}, {{SetFlag, {"movers", "0"}}}}};
    for (const Side& side : sides)
        for (const Unit& unit : units())
            for (int others = 0; others < enough && unit.speed > 0 && unit.shape != Template::Plane; ++others)
                groups.push_back(
                    {{{UnitsInRegionAbove, {std::to_string(others), unitName(side, unit), "gate"}}},
                     {{AddToFlag, {"1", "movers"}}}});
    return groups;
}

// A seat hears how far it has come, and now and then a walker joins it at home.
std::vector<CrtFile::Group> rulesOf(const std::string& player, const std::string& walker,
                                    const std::string& home) {
    return {{{holdsTheGate}, {{ShowFlag, {player, "Toll taken: ", "hold", " of 90"}}}},
            {{{RandomPercent, {"1"}}}, {{CreateUnit, {walker, home}}}}};
}

CrtFile rules() {
    CrtFile file;
    file.types = {{"tarrad", 100, 400, 100, 0}};
    file.units = {{"tarcmd", "", 63, 21, 0, 0},
                  {"tarlit", "North watch", 58, 24, 0, 0},
                  {"scrcmd", "", 63, 105, 1, 180},
                  {"scrlit", "South watch", 68, 102, 1, 180},
                  {"tarrad", "Toll house", 63, 58, 10, 0}};
    file.regions = {{"gate", 54, 54, 73, 73}, {"north", 60, 30, 68, 36}, {"south", 60, 92, 68, 98}};
    file.rules[0] = {
        // Nothing can be added to a flag that nobody has set.
        {{{AtStart, {}}},
         {{SetFlag, {"hold", "0"}},
          {ShowGameTime, {}},
          {ShowMessage, {"All players", "Hold the gate with five that can move, and the toll is yours."}}}},
        {{holdsTheGate}, {{AddToFlag, {"1", "hold"}}}},
        {{{FlagAbove, {"hold", "45"}}},
         {{ShowMessage, {"All players", "Somebody has held the gate half the time."}}, {DisableGroup, {}}}},
        {{{FlagAbove, {"hold", "89"}}}, {{TeamWins, {}}, {EnemiesLose, {}}}},
        // A scenario ends only by its rules, so losing everything has to be one of them.
        {{{UnitsInRegionBelow, {"1", "", "anywhere"}}}, {{Lose, {}}, {EnemiesWin, {}}}},
    };
    const std::vector<CrtFile::Group> count = countMovers();
    file.rules[0].insert(file.rules[0].begin(), count.begin(), count.end());
    file.rules[1] = rulesOf("Player 1", "tarwlk", "north");
    file.rules[2] = rulesOf("Player 2", "scrwlk", "south");
    return file;
}

}  // namespace

Plan tollGate() {
    Relief land(128, 128, 2, 44);
    land.roll(5, 24, 12);
    land.ridge({{-12, 58}, {14, 66}, {32, 60}, {50, 64}}, 3.5, 3.5, 62);
    land.channel({{16, 26}, {22, 34}, {20, 40}}, 3, 8, 8);
    land.ridge({{100, 14}, {112, 22}}, 3, 4, 50);
    return {.file = "tollgate",
            .title = "Toll Gate",
            .description = "One wall, one gate. Hold it and win. For 2 players.",
            .relief = std::move(land),
            .seaLevel = 30,
            .starts = {{64, 22}},
            .deposits = {{54, 16}, {74, 16}, {72, 30}, {40, 24}, {92, 32}, {36, 48}},
            .vents = {{82, 22}},
            .tracks = {{{64, 22}, {58, 38}, {63.5, 63.5}}},
            .woods = 0.6,
            .leastWind = 500,
            .mostWind = 2500,
            .paved = true,
            .walled = true,
            .more = "hasscenario=1;useonlyunits=tollgate.tdf;"};
}

void addTollRules(Files& files) {
    files["maps/tollgate.crt"] = writeCrt(rules());
    // No flyers and no long guns: the gate is the only way.
    std::vector<TdfSection> allowed;
    for (const Side& side : sides)
        for (const Unit& unit : units())
            if (unit.shape != Template::Plane && unit.shape != Template::Silo && unit.code != "air" &&
                unit.code != "gun")
                allowed.push_back({unitName(side, unit), {}, {}});
    files["maps/tollgate.tdf"] = writeTdf("maps/tollgate.tdf", allowed);
    const ByteView notes = viewOf(
        "Toll Gate\r\nWhoever keeps five units at the gate for long enough wins.\r\n"
        "They must be able to move: buildings pay no toll.\r\n");
    files["maps/tollgate.txt"] = {notes.begin(), notes.end()};
}

}  // namespace vh::demo
