// Plays computer players against each other and against nobody, on the demo's maps and without a server.
//
//     bench_ai_matches [table]          how often each line-up ends as it should
//     bench_ai_matches islands          the rows of its table about starts that no land joins
//     bench_ai_matches peace            the rows of its table about a player who only defends
//     bench_ai_matches persons          the rows of its table about people who keep to a simple plan
//     bench_ai_matches sides MAP COUNT  which side wins when equals meet, so many matches at each level
//     bench_ai_matches duels            which army of equal cost beats which
//     bench_ai_matches speed            the processor time of brains with large armies and on a large map
//     bench_ai_matches war MINUTES      what a tick costs when ten players lack nothing, minute by minute
//     bench_ai_matches soak FIRST LAST  the matches with these numbers, watched for stalls and faults
//
// With --rirozo at the end, all are played with the group navigator.

#include "bench/ai/stall_watch.h"
#include "server/ai/brain.h"
#include "sim/economy/metal.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/terrain.h"
#include "sim/tick/consistency.h"
#include "tests/support/ai/person.h"
#include "tests/support/data_set.h"
#include "tests/support/duels.h"

#include <cstdio>
#include <numeric>

namespace vh::bench {
namespace {

using enum net::AiLevel;
using test::AiMatch;
using test::idle;
using test::Lineup;
using test::minutes;
using test::Person;

// The line-ups carry this into the matches, except for the ten-player match in speed(), which
// copies the navigator mode by hand. main() changes it before the first match is made, and nothing
// changes it afterwards.
net::GameOptions options;

// What became of a match. Times are ticks, 0 for never.
struct Story {
    // A team number, negative as long as no team has won, so a draw and a match cut short by the
    // clock look the same here.
    int winner = -1;
    std::uint32_t end = 0, firstFactory = 0, firstStrike = 0;
    // The two shot flags start false because play() ors into them. The shipyard flag starts true
    // because play() ands into it, and one player without a shipyard is enough to clear it.
    bool longGunFired = false, missileFired = false, allHaveShipyards = true;
};

// What the person on the second seat does all the time.
using Plan = void (Person::*)();

// Plays one match for at most the given number of ticks and notes what the rows of the table ask
// about. The callback samples the world as the match goes on, and the result is read once
// playUntil returns. The stall counts belong to the caller and keep growing from match to match.
Story play(const test::GameFiles& files, Lineup lineup, std::uint32_t length, StallWatch::Counts& stalls,
           Plan plan = nullptr) {
    // Replaces whatever options the caller's line-up held, so --rirozo reaches each match played
    // through here.
    lineup.options = options;
    AiMatch match(files, lineup);
    // Made even when there is no plan. The person then simply gets no calls, and the seat does
    // nothing.
    Person person(match, 1);
    StallWatch watch(lineup.map + " seed " + std::to_string(lineup.seed), stalls);
    Story story;
    match.playUntil(length, [&] {
        const std::uint32_t now = match.world.clock.tick;
        // The plan acts before the stall watch looks, so orders given in this tick are already
        // part of what it sees.
        if (plan) (person.*plan)();
        watch.look(match.world);
        if (now % 30 == 0) requireConsistent(match.world);
        // Looks at the first seat only and at every 30th tick, so the time noted can be up to 29
        // ticks late. The zero test keeps the first sighting from being overwritten.
        if (story.firstFactory == 0 && now % 30 == 0 && match.countOf(0, "fac") > 0) story.firstFactory = now;
        // Any brain's strike counts, not just that of the first seat. A row that reads this as the
        // first seat's doing needs an opponent without a brain.
        for (const ai::Controller& controller : match.controllers)
            if (story.firstStrike == 0 && match.isStriking(controller)) story.firstStrike = now;
        // A shot is in this list only while it flies, so the list is searched at each call and the
        // flags remember what was seen. Shots without a weapon are passed over.
        for (const sim::Projectile& shot : match.world.combat.projectiles) {
            story.longGunFired |= shot.weapon && shot.weapon->key == "longgun";
            story.missileFired |= shot.weapon && shot.weapon->key == "comet";
        }
    });
    // Asked once, after the match: a shipyard that was built and lost again counts as missing.
    for (const ai::Controller& controller : match.controllers)
        story.allHaveShipyards &= match.countOf(controller.player(), "yrd") > 0;
    story.winner = match.world.roster.winningTeam;
    story.end = match.world.clock.tick;
    return story;
}

void printStalls(const StallWatch::Counts& stalls) {
    for (std::size_t kind = 0; kind < stalls.size(); ++kind)
        std::printf("%s: %d\n", StallWatch::names[kind], stalls[kind]);
}

// Plays groups of matches and prints verdicts on them. The stories of the latest group stay until
// the next playTen or playEverywhere clears them, so several rows can judge the same matches, and
// each row must come after the group it speaks of. The stall counts are not cleared and cover all
// groups.
class Table {
  public:
    explicit Table(const test::GameFiles& game) : files(game) {}

    void print() {
        printHead();
        for (const char* map : {"sevenweirs", "kilnfloor", "broadlevels", "alderbrook"}) {
            playTen({map, {Normal, idle}}, 20);
            row("NORMAL beats an idle player, " + std::string(map), 9, firstWins);
        }
        // Zero means never, and taking one from it wraps the unsigned number round to 4294967295,
        // which fails the comparison. A match without a factory is therefore not taken for one
        // with a very early factory. A factory at exactly 2:30 still passes.
        row("the same: a factory by 2:30, a strike by 10:00", 9, [](const Story& s) {
            return s.firstFactory - 1 < minutes(5) / 2 && s.firstStrike - 1 < minutes(10);
        });
        printIslands();
        playTen({"plainfield", {Normal, idle}}, 15);
        // A win for either side is enough here, unlike in the rows that use firstWins.
        row("NORMAL against an idle player is decided, plainfield", 9,
            [](const Story& s) { return s.winner >= 0; });
        playTen({"alderbrook", {Easy, Hard}}, 60);
        // The next playTen clears the stories, so those of the first seating have to be copied out
        // before it.
        std::vector<Story> swapped = stories;
        // HARD sat second in these, so its win as team 1 becomes a win of team 0, and anything
        // else becomes -1. A win of EASY and a draw both end up as "not won by HARD", and
        // firstWins can then judge both seatings alike.
        for (Story& story : swapped) story.winner = story.winner == 1 ? 0 : -1;
        playTen({"alderbrook", {Hard, Easy}}, 60);
        // The row now judges 20 stories, which is why its bar is 14 and not a number up to ten.
        stories.insert(stories.end(), swapped.begin(), swapped.end());
        row("HARD beats EASY, alderbrook, both seatings", 14, firstWins);
        playTen({"alderbrook", {RetailMedium, idle}}, 30);
        row("RETAIL MEDIUM beats an idle player, alderbrook", 6, firstWins);
        printPeace();
        playTen({test::randomMap(mapgen::worlds::archipelago, 6), {Defensive, Defensive}}, 20);
        // Both conditions must hold in the same match: shipyards for all brains at its end, and no
        // strike by either at any time.
        row("two DEFENSIVE own shipyards and never strike, Archipelago of seed 6", 9,
            [](const Story& s) { return s.allHaveShipyards && s.firstStrike == 0; });
        playTen({"broadlevels", {Absurd, AbsurdlyDefensive}}, 30);
        row("ABSURD against ABSURDLY DEFENSIVE, broadlevels: a long gun fires", 8,
            [](const Story& s) { return s.longGunFired; });
        row("the same: a missile is fired", 1, [](const Story& s) { return s.missileFired; });
        printPersons();
        // These are the sums over all matches played by this table, not those of the last row. The
        // shorter modes call the row printers directly and leave them out.
        printStalls(stalls);
    }

    // Kept apart from the rows, so that main() can print it once before a part of the table.
    static void printHead() { std::puts("| Match | Bar | Result | Minutes |\n|---|---|---|---|"); }

    // No land joins the starts of these.
    void printIslands() {
        for (const int seed : {3, 6, 12}) {
            playTen({test::randomMap(mapgen::worlds::archipelago, seed), {Normal, idle}}, 20);
            row("NORMAL beats an idle player, Archipelago of seed " + std::to_string(seed), 9, firstWins);
        }
        playTen({test::randomMap(mapgen::worlds::water, 1), {Normal, idle}}, 25);
        row("NORMAL beats an idle player, the open sea of Water World", 8, firstWins);
    }

    // Whoever chooses such an opponent wants to build in peace.
    void printPeace() {
        // Ten matches on each of seven maps make 70, with one row for each map.
        for (const char* const map : everyMap) {
            playTen({map, {Passive, idle}}, 20);
            row("PASSIVE against a player who does nothing: undecided after 20 minutes, " + std::string(map),
                9, isUndecided);
        }
        // The first element spells out the pair, which turns its name into a plain pointer. The
        // second is written in bare braces and takes the same type, although its name has another
        // length.
        for (const auto& [name, level] :
             {std::pair("DEFENSIVE", Defensive), {"ABSURDLY DEFENSIVE", AbsurdlyDefensive}}) {
            playTen({"plainfield", {level, idle}}, 20);
            row(name +
                    std::string(" against a player who does nothing: undecided after 20 minutes, plainfield"),
                9, isUndecided);
        }
    }

    void printPersons() {
        // Only a win of the brain breaks the promise. A match that is undecided, drawn or won by
        // the person counts as spared.
        const auto spared = [](const Story& story) { return story.winner != 0; };
        // Seven maps with two seeds each give 14 stories, so a bar of 13 forgives a single lost
        // match.
        playEverywhere({Passive, idle}, 20, &Person::settle);
        row("PASSIVE spares a beginner who builds on his own half for 20 minutes, seven maps", 13, spared);
        playEverywhere({Defensive, idle}, 20, &Person::settle);
        row("DEFENSIVE does the same", 13, spared);
        playEverywhere({Easy, idle}, 30, &Person::gather);
        // The person sits on the second seat, so team 1 must win. A match that is still running
        // after 30 minutes does not count.
        row("EASY loses to a beginner who sets out with eight soldiers, seven maps", 9,
            [](const Story& story) { return story.winner == 1; });
        playEverywhere({Normal, idle}, 15, &Person::duel);
        row("NORMAL beats a commander who walks over and fires the D-gun, seven maps", 10, firstWins);
        playTen({"alderbrook", {Hard, idle}}, 15, &Person::duel);
        row("HARD does the same, alderbrook", 8, firstWins);
        playEverywhere({Hard, idle}, 25, &Person::rush);
        // Holding out asks for less than winning: being undecided when time is up is enough, and
        // only a win of team 1 counts against it.
        row("HARD holds out for 25 minutes against a player who sends each new unit at once, seven maps", 9,
            [](const Story& story) { return story.winner != 1; });
    }

  private:
    static constexpr const char* everyMap[] = {"alderbrook", "plainfield", "sevenweirs", "kilnfloor",
                                               "pearlbanks", "fernmeres",  "broadlevels"};

    static bool firstWins(const Story& story) { return story.winner == 0; }
    static bool isUndecided(const Story& story) { return story.winner < 0; }

    // The length is in minutes. The seed of the line-up passed in is overwritten with 1 to 10,
    // while the seed inside a random map's name stays, so all ten matches share one map.
    void playTen(Lineup lineup, std::uint32_t length, Plan plan = nullptr) {
        stories.clear();
        for (lineup.seed = 1; lineup.seed <= 10; ++lineup.seed)
            stories.push_back(play(files, lineup, minutes(length), stalls, plan));
    }

    // Two matches on each map.
    void playEverywhere(const std::vector<std::optional<net::AiLevel>>& seats, std::uint32_t length,
                        Plan plan) {
        stories.clear();
        for (const char* const map : everyMap)
            for (const std::uint32_t seed : {1, 2})
                stories.push_back(play(files, {map, seats, seed}, minutes(length), stalls, plan));
    }

    // Counts the stories for which the condition holds and marks the row when there are fewer than
    // the bar. A miss is only printed and does not change the exit code of the program. The
    // condition is a plain function pointer, so a lambda passed here cannot capture anything.
    // There must be at least one story, because minmax needs one.
    void row(const std::string& what, int bar, bool (*holds)(const Story&)) {
        const auto count = std::ranges::count_if(stories, holds);
        const auto [shortest, longest] = std::ranges::minmax(stories, {}, &Story::end);
        // The minutes are rounded down: a match that ends after 12 minutes and 59 seconds shows as
        // 12.
        std::printf("| %s | %d | %td of %zu%s | %u to %u |\n", what.c_str(), bar, count, stories.size(),
                    count < bar ? " (missed)" : "", shortest.end / minutes(1), longest.end / minutes(1));
        // The next group of matches can take long, and without this a finished row could sit in
        // the buffer when the output goes to a file.
        std::fflush(stdout);
    }

    // Held by reference, so the files must outlive the table.
    const test::GameFiles& files;
    std::vector<Story> stories;
    StallWatch::Counts stalls{};
};

// The seats take turns with the sides, so a better place on the map favours neither. The columns are the wins
// of either side, the draws, the matches that would not end, and the median of the minutes.
void sides(const test::GameFiles& files, const std::string& map, std::uint32_t count) {
    constexpr std::pair<const char*, net::AiLevel> levels[] = {
        {"EASY", Easy}, {"NORMAL", Normal}, {"HARD", Hard}};
    for (const auto& [name, level] : levels) {
        std::array<int, 2> wins{};
        int draws = 0, endless = 0;
        std::vector<std::uint32_t> lengths;
        for (std::uint32_t seed = 1; seed <= count; ++seed) {
            AiMatch match(files, {map, {level, level}, seed, options});
            // Matches that reach this limit still enter the median with their 45 minutes.
            match.playUntil(minutes(45));
            lengths.push_back(match.world.clock.tick / minutes(1));
            if (const int winner = match.world.roster.winningTeam; winner >= 0) {
                // Adding the seed swaps the columns from one match to the next. If team 0 won all
                // of ten matches thanks to its place, seed 1 would count for column 1, seed 2 for
                // column 0 and so on, and the result would be 5 to 5.
                ++wins[(static_cast<std::uint32_t>(winner) + seed) % 2];
            } else if (match.isOver()) {
                // The match is over and yet no team has won, as when both sides fall together.
                ++draws;
            } else {
                ++endless;
                // Goes to stderr, so that the rows on stdout remain a readable table.
                std::fprintf(stderr, "%s, %s, seed %u does not end\n", map.c_str(), name, seed);
            }
        }
        std::ranges::sort(lengths);
        // With an even count this takes the upper of the two middle lengths: for ten matches it is
        // index 5, the sixth shortest.
        std::printf("| %s | %s | %d | %d | %d | %d | %u |\n", map.c_str(), name, wins[0], wins[1], draws,
                    endless, lengths[lengths.size() / 2]);
        std::fflush(stdout);
    }
}

// A row shows how one army fares against each of the others, in percent: 100 when it wins unhurt.
void duels() {
    // Each entry is one army, its unit types separated by spaces. A type named twice has twice the
    // share in the list.
    constexpr const char* armies[] = {"sct", "wlk", "tnk",         "art",         "hov",        "lit",
                                      "hvy", "cmd", "tnk tnk wlk", "tnk tnk art", "tnk wlk art"};
    test::Duels field(test::demoInstallation());
    std::printf("| |");
    for (const char* const other : armies) std::printf(" %s |", other);
    std::printf("\n|---|");
    for ([[maybe_unused]] const char* const other : armies) std::printf("---|");
    for (const char* const army : armies) {
        std::printf("\n| %s |", army);
        // Both pointers come from the same array, so they are equal exactly on the diagonal. An
        // army is not sent against itself, and 0 is printed there.
        for (const char* const other : armies)
            std::printf(" %.0f |", army == other ? 0.0 : 100 * field.fight(army, other));
        std::fflush(stdout);
    }
    std::puts("");
}

// Adds up the thinking time that the match reports at each tick and remembers the worst. The mean
// divides by the final clock, so the match must start at tick 0 and be played in this one call.
void timeBrains(const char* what, AiMatch& match, std::uint32_t length) {
    double sum = 0, worst = 0;
    std::uint32_t worstTick = 0;
    std::size_t commands = 0;
    std::ptrdiff_t mostUnits = 0;
    match.playUntil(length, [&] {
        sum += match.thinkingMs;
        commands += match.commands.size();
        // Only a strictly longer time replaces the worst, so of equal ticks the earliest is named.
        if (match.thinkingMs > worst) worst = match.thinkingMs, worstTick = match.world.clock.tick;
        // Going through all units is kept to every 300th tick. A peak between two samples is not
        // seen.
        if (match.world.clock.tick % 300 == 0)
            mostUnits =
                std::max(mostUnits, std::ranges::count_if(match.world.roster.units, &sim::Unit::alive));
    });
    std::printf("%s: %u ticks, up to %td units, %zu commands: %.3f ms a tick, %.1f ms at worst (tick %u)\n",
                what, match.world.clock.tick, mostUnits, commands, sum / match.world.clock.tick, worst,
                worstTick);
}

// No map of the demo is that large. This one is level and dry but for a lake in the middle, with ore every 48
// cells.
void moveToLargestMap(AiMatch& match) {
    constexpr std::int32_t side = sim::maxMapCells;
    sim::World& world = match.world;
    // Copied, not referenced, because the reset below comes before they are put back. The
    // commander's type is fetched now for the same reason: it is read from the first unit, which
    // must be a commander.
    const std::vector<sim::Player> players = world.roster.players;
    const sim::UnitType* const commander = world.roster.units.front().type;
    world.resetForMatch();
    std::vector<std::uint8_t> heights(side * side, 60);
    // The lake spans cells 900 to 1147 both ways, so its centre is at 1024. Its height of 10 is
    // below the level of 50 given to setTerrain, while the 60 of the plain is above it.
    sim::eachCell({900, 900, 248, 248}, side, side, [&](std::size_t cell) { heights[cell] = 10; });
    setTerrain(world.terrain, heights, side, side, 50);
    // Works from the terrain, so it has to follow setTerrain, and the components and the survey
    // further down come later still.
    buildNavClasses(world.terrain, match.files.types.types());
    world.economy.defaultMetal = 3;
    // On 2048 cells this runs from 10 to 2026 in 43 steps each way, which makes 1849 patches of 3
    // x 3 cells.
    for (std::int32_t z = 10; z < side - 10; z += 48)
        for (std::int32_t x = 10; x < side - 10; x += 48)
            stampFeatureMetal(world.economy, {x, z, 3, 3}, 200, side, side);
    world.roster.players = players;
    std::vector<const sim::UnitType*> types;
    for (const auto& [name, type] : match.files.types.types()) types.push_back(&type);
    prebuildComponents(world.terrain, types);
    // The controllers were made on the map the match began with. One survey of the new ground is
    // made here and given to each of them, since it is the same for all.
    const auto survey = ai::surveyMap(world, match.files.types);
    for (ai::Controller& controller : match.controllers) {
        const int seat = controller.player();
        // Two rows of five. Seat 7, for example, starts at x = 3000 + 2 * 6500 = 16000 in the
        // second row, at z = 20000.
        sim::units::spawn(world, commander, static_cast<float>(3000 + seat % 5 * 6500),
                          seat < 5 ? 13000.0f : 20000.0f, 0.0f, seat, true);
        controller.setSurvey(survey);
    }
}

void speed(const test::GameFiles& files) {
    // The number 8 cannot become a seat, so these braces mean eight copies of the level and not a
    // list of two seats.
    AiMatch eight(files, {"broadlevels", {8, AbsurdlyDefensive}, 1, options});
    timeBrains("eight ABSURDLY DEFENSIVE, broadlevels", eight, minutes(30));
    AiMatch ten(files, {"broadlevels", {10, Absurd}});
    moveToLargestMap(ten);
    // This line-up was given no options, so the choice of navigator is set on the world itself,
    // after the reset in moveToLargestMap().
    ten.world.rules.pathfindingMode = static_cast<sim::PathfindingMode>(options.pathfindingMode);
    timeBrains("ten ABSURD, 2048 x 2048 cells", ten, minutes(12));
}

// Everything costs a tenth, and commanders make what an army needs.
void makePlenty(sim::TypeRegistry& types) {
    for (const auto& [name, listed] : types.types()) {
        // The registry only hands out const types, and the cast lets the numbers be changed
        // without loading other data.
        auto& type = const_cast<sim::UnitType&>(listed);
        type.buildCostMetal /= 10;
        type.buildCostEnergy /= 10;
        // The added one keeps short build times from falling to zero.
        type.buildTime = type.buildTime / 10 + 1;
        // Commanders have become cheaper like the rest by now. Only they get past this line to the
        // income and the work speed, which are fixed values and not multiples of the old ones.
        if (!type.commander) continue;
        type.metalMake = 400;
        type.energyMake = 4000;
        type.workerTime = 2000;
    }
}

// Two sides of five, which meet with thousands of units from the fourth minute on.
void war(test::GameFiles& files, std::uint32_t length) {
    makePlenty(files.types);
    Lineup lineup{"broadlevels", {10, Absurd}, 1, options};
    // Set on this line-up's copy, so the shared options stay as they were.
    lineup.options.commanderContinues = 1;
    AiMatch match(files, lineup);
    // Even seats form team 0 and odd seats team 1. This is done on the finished match, before its
    // first tick is played.
    for (std::size_t seat = 0; seat < 10; ++seat)
        match.world.roster.players[seat].team = static_cast<std::int32_t>(seat % 2);
    std::puts("minute  units  tick ms    99%  longest");
    std::vector<double> ticks;
    match.playUntil(length, [&] {
        ticks.push_back(match.tickMs);
        // Gathers tick times until a minute is full, then prints one row and starts afresh. Each
        // row thus describes its own minute only, and a minute left incomplete at the end prints
        // nothing.
        if (ticks.size() < minutes(1)) return;
        // In ascending order the last value is the longest, and the one at 99 hundredths of the
        // way is the percentile. Of 1800 values that would be index 1782, with 17 behind it.
        std::ranges::sort(ticks);
        std::printf("%6u %6td %8.1f %6.1f %8.1f\n", match.world.clock.tick / minutes(1),
                    std::ranges::count_if(match.world.roster.units, &sim::Unit::alive),
                    std::accumulate(ticks.begin(), ticks.end(), 0.0) / static_cast<double>(ticks.size()),
                    ticks[ticks.size() * 99 / 100], ticks.back());
        std::fflush(stdout);
        ticks.clear();
    });
}

void soak(const test::GameFiles& files, std::uint32_t first, std::uint32_t last) {
    constexpr std::pair<const char*, std::size_t> maps[] = {
        {"alderbrook", 2}, {"sevenweirs", 4}, {"kilnfloor", 4}, {"plainfield", 2}, {"broadlevels", 3}};
    constexpr net::AiLevel levels[] = {Normal, Hard,       RetailMedium,      Absurd, Defensive,
                                       Easy,   RetailHard, AbsurdlyDefensive, Passive};
    StallWatch::Counts stalls{};
    for (std::uint32_t number = first; number <= last; ++number) {
        // The number alone fixes map, levels and seed, so a match can be repeated by giving its
        // number as both FIRST and LAST. Number 7 gives 7 % 5 = 2, kilnfloor with four seats, and
        // levels 7, 8, 0 and 1: ABSURDLY DEFENSIVE, PASSIVE, NORMAL and HARD. Maps and levels
        // recur together after 45 numbers, with another seed.
        const auto& [map, seats] = maps[number % std::size(maps)];
        Lineup lineup{.map = map, .seats = {}, .seed = number};
        for (std::size_t seat = 0; seat < seats; ++seat)
            lineup.seats.push_back(levels[(number + seat) % std::size(levels)]);
        std::printf("match %u, %s: ", number, map);
        // A logic error ends this match but not the run: its message takes the place of the
        // result, and the next number follows. Stalls counted up to then stay in the totals.
        try {
            const Story story = play(files, lineup, minutes(20), stalls);
            std::printf("%u minutes, winner %d\n", story.end / minutes(1), story.winner);
        } catch (const std::logic_error& broken) {
            std::printf("%s\n", broken.what());
        }
        std::fflush(stdout);
    }
    printStalls(stalls);
}

}  // namespace
}  // namespace vh::bench

int main(int argc, char** argv) {
    using namespace vh;
    if (std::string_view(argv[argc - 1]) == "--rirozo") {
        bench::options.pathfindingMode = static_cast<std::uint8_t>(sim::PathfindingMode::Rirozo);
        // Dropping the flag lets the exact argument counts below hold with and without it.
        --argc;
    }
    const std::string_view mode = argc > 1 ? argv[1] : "table";
    test::GameFiles files(test::demoInstallation());
    if (mode == "table") {
        bench::Table(files).print();
    } else if (mode == "islands") {
        bench::Table::printHead();
        bench::Table(files).printIslands();
    } else if (mode == "peace") {
        bench::Table::printHead();
        bench::Table(files).printPeace();
    } else if (mode == "persons") {
        bench::Table::printHead();
        bench::Table(files).printPersons();
    } else if (mode == "sides" && argc == 4) {
        bench::sides(files, argv[2], static_cast<std::uint32_t>(std::stoul(argv[3])));
    } else if (mode == "duels") {
        bench::duels();
    } else if (mode == "speed") {
        bench::speed(files);
    } else if (mode == "war" && argc == 3) {
        bench::war(files, test::minutes(static_cast<std::uint32_t>(std::stoul(argv[2]))));
    } else if (mode == "soak" && argc == 4) {
        bench::soak(files, static_cast<std::uint32_t>(std::stoul(argv[2])),
                    static_cast<std::uint32_t>(std::stoul(argv[3])));
    } else {
        // A known mode with the wrong number of arguments also ends up here, because the count is
        // part of its condition.
        std::fputs(
            "usage: bench_ai_matches [table | islands | peace | persons | sides MAP COUNT | duels | speed | "
            "war MINUTES | soak FIRST LAST] [--rirozo]\n",
            stderr);
        return 2;
    }
}
