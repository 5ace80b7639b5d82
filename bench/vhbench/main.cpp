/*
 * Reads the command line and runs one of three benchmarks. readOptions checks all words before
 * anything is built, so a mistake shows at once and not after a long run. Errors from reading or
 * from a benchmark arrive in main as exceptions and end the program with a message and status 1.
 */
#include "bench/vhbench/battle.h"
#include "bench/vhbench/march.h"
#include "bench/vhbench/set_up.h"

#include <charconv>
#include <cstdio>
#include <stdexcept>
#include <string>
#include <string_view>

using namespace vh::bench;

namespace {

// The limits repeat those in readOptions, and the defaults those that a Scene starts with: change
// them together.
constexpr const char* usage =
    "usage: vhbench march|battle|set-up [--units <number>] [--ticks <number>] [--workers <number>] "
    "[--rirozo]\n"
    "\n"
    "Measures how long the ticks of a large match take. The last line names the state in which it ends: it\n"
    "depends on units and ticks alone, not on workers or the machine.\n"
    "\n"
    "  march                ten armies of tanks that all drive about\n"
    "  battle               two teams: tanks drive into each other under the fire of their artillery, and\n"
    "                       engineers mend them\n"
    "  set-up               the phases of the start of a match for ten full armies; takes no options\n"
    "  --units <number>     20 to 20000, in tens; 5000 unless given\n"
    "  --ticks <number>     180 to 100000, of which the first third warms up; 1800 unless given. After 3600\n"
    "                       the armies reach the border of the map and get in each other's way\n"
    "  --workers <number>   threads that help the first one, 0 to 63; 0 unless given\n"
    "  --rirozo             with the group navigator. The march is played both ways, and the two compared\n";

// Accepts a number only if it fills the whole text: 12x stops at the x and is refused, as are an
// empty text and a value too large for an int. Both limits are allowed values.
int numberOf(std::string_view option, std::string_view text, int least, int most) {
    int value = 0;
    const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (fault != std::errc() || end != text.data() + text.size() || value < least || value > most)
        throw std::runtime_error(std::string(option) + " takes a number from " + std::to_string(least) +
                                 " to " + std::to_string(most) + ", not " + std::string(text));
    return value;
}

// An option that is not given leaves the default of Scene. The set-up benchmark does not look at
// the scene.
struct Options {
    std::string benchmark;
    Scene scene;
    bool help = false;
};

Options readOptions(int count, char** words) {
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string_view word = words[i];
        // Takes the word after the option and moves i past it, so that the loop does not read it
        // again as an option or benchmark. `word` still names the option for the message.
        const auto value = [&](int least, int most) {
            if (i + 1 == count) throw std::runtime_error(std::string(word) + " needs a value; try --help");
            return numberOf(word, words[++i], least, most);
        };
        // Options and benchmark may come in any order, and of a repeated option the last one
        // counts.
        if (word == "--help") options.help = true;
        else if (word == "--rirozo") options.scene.rirozo = true;
        else if (word == "--units") options.scene.units = value(20, 20000);
        else if (word == "--ticks") options.scene.ticks = value(180, 100000);
        else if (word == "--workers") options.scene.workers = value(0, 63);
        else if (word.starts_with("-"))
            throw std::runtime_error("unknown option " + std::string(word) + "; try --help");
        else if (options.benchmark.empty()) options.benchmark = word;
        else throw std::runtime_error("one benchmark is enough, but there is also " + std::string(word));
    }
    // Has to come before the checks below, since --help needs no benchmark.
    if (options.help) return options;
    if (options.benchmark.empty()) throw std::runtime_error("name a benchmark; try --help");
    if (options.benchmark != "march" && options.benchmark != "battle" && options.benchmark != "set-up")
        throw std::runtime_error("there is no benchmark " + options.benchmark + "; try --help");
    // The benchmarks divide by ten and drop the rest: 25 units would play as 20 but be reported as
    // 25.
    if (options.scene.units % 10 != 0)
        throw std::runtime_error("--units takes tens: ten players have equally many");
    return options;
}

}  // namespace

int main(int count, char** words) {
    try {
        const Options options = readOptions(count, words);
        // The last branch can only be the march, as readOptions lets no other name through.
        if (options.help) std::fputs(usage, stdout);
        else if (options.benchmark == "set-up") runSetUp();
        else if (options.benchmark == "battle") runBattle(options.scene);
        else runMarch(options.scene);
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "vhbench: %s\n", error.what());
        return 1;
    }
}
