/*
 * Plays a fixed match of two seats and logs its random draws and states as text, or reads two such
 * logs side by side and shows the first line that differs. The words of the command line go from
 * main to run, which picks the mode and gives the exit code: 0 for a match played or logs that
 * agree, 1 for logs that part, 2 for wrong usage or an exception. Logs can only agree when both
 * were written with the same interval between states.
 */
#include "base/files.h"
#include "data/archives/installation.h"
#include "sim/commands/commands.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "sim/world/world.h"
#include "tests/support/draw_log.h"

#include <charconv>
#include <cstdio>
#include <fstream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// Finds the place where two runs of the same match part.
namespace vh {
namespace {

constexpr const char* usage =
    "usage: vhdraws [--every-tick] <installation> <log> [<workers>]\n"
    "       vhdraws --compare <log> <log>\n"
    "\n"
    "The first plays a minute of a match on the demo installation and writes down its random draws, and the\n"
    "state after each second or, with --every-tick, after each tick. The second shows where two such runs\n"
    "part, and ends with 1 if they do.\n";

constexpr std::uint32_t ticksPerSecond = 30, ticks = 60 * ticksPerSecond;

// Sends whoever has nothing to do to the opposite side of the map, so that all meet in the middle.
void sendIdleUnits(sim::World& world, const sim::TypeRegistry& types) {
    // The size of the map times 16 is in the units of x and z. Each unit goes to its mirror image
    // through the middle: on land of 1600 by 3200, one at (100, 200) is sent to (1500, 3000).
    const auto width = static_cast<float>(world.terrain.mapWidth * 16),
               height = static_cast<float>(world.terrain.mapHeight * 16);
    for (const sim::Unit& unit : world.roster.units) {
        if (!unit.orders.empty()) continue;
        net::Command move;
        move.player = static_cast<std::uint8_t>(unit.owner);
        move.unit = unit.id;
        move.x = width - unit.x.toFloat();
        move.z = height - unit.z.toFloat();
        sim::applyCommand(world, types, move);
    }
}

void play(const std::filesystem::path& installation, const std::filesystem::path& file, int workers,
          std::uint32_t ticksBetweenStates) {
    // Opened before the installation is read, so that a bad path fails at once.
    std::ofstream log(file);
    if (!log) throw std::runtime_error("cannot write " + utf8(file));
    const hpi::Vfs data = hpi::mountRetailRoot(installation, {}, {});
    sim::TypeRegistry types;
    sim::setupRegistry(types, data);
    sim::MatchConfig config;
    // Only a pointer: `data` has to outlive the set-up.
    config.dataSet = &data;
    config.mapName = "maps/alderbrook.tnt";
    for (int seat = 0; seat < 2; ++seat) config.slots.push_back({.active = true, .side = seat, .team = seat});
    config.startingArmy = config.startingArmyAtOnce = true;
    config.unitCap = 250;

    sim::World world;
    world.runtime.wantedWorkers = workers;
    // Comes before setupMatch, so that draws made during the set-up are logged too.
    test::logDraws(world, log);
    sim::setupMatch(world, types, config);
    while (world.clock.tick < ticks) {
        // Every 300 ticks, and before the tick is played, so that the orders count in it.
        if (world.clock.tick % (10 * ticksPerSecond) == 0) sendIdleUnits(world, types);
        world.tick();
        if (world.clock.tick % ticksBetweenStates == 0) test::logState(world, log);
    }
    // A stream that has failed stays failed, so this one test also finds writes that went wrong
    // earlier.
    if (!log.flush()) throw std::runtime_error("cannot write " + utf8(file));
}

std::ifstream open(const char* file) {
    std::ifstream log(file);
    if (!log) throw std::runtime_error("cannot open " + std::string(file));
    return log;
}

// True when both runs are the same.
bool compare(const char* oneFile, const char* otherFile) {
    std::ifstream one = open(oneFile), other = open(otherFile);
    std::string before, oneLine, otherLine;
    for (int line = 1;; ++line) {
        const bool oneGoesOn = static_cast<bool>(std::getline(one, oneLine));
        const bool otherGoesOn = static_cast<bool>(std::getline(other, otherLine));
        if (!oneGoesOn && !otherGoesOn) {
            std::printf("no difference in %d lines\n", line - 1);
            return true;
        }
        if (!oneGoesOn) oneLine = "(ends here)";
        if (!otherGoesOn) otherLine = "(ends here)";
        if (oneLine != otherLine) {
            std::printf("the runs part at line %d\n  both:  %s\n  one:   %s\n  other: %s\n", line,
                        before.c_str(), oneLine.c_str(), otherLine.c_str());
            return false;
        }
        before = oneLine;
    }
}

int workersFrom(std::string_view text) {
    int workers = 0;
    const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), workers);
    // The whole text has to be the number: "8x" stops before its end, and an empty text or "+4" is
    // no number to from_chars. "-1" can be read, but is out of range.
    if (fault != std::errc() || end != text.data() + text.size() || workers < 0 || workers > 63)
        throw std::runtime_error("workers are a number from 0 to 63, not " + std::string(text));
    return workers;
}

int run(std::vector<const char*> words) {
    const auto begins = [&](std::string_view option) { return !words.empty() && words.front() == option; };
    // With a wrong number of words, --compare falls through to the test below, where its dash
    // leads to the usage text.
    if (begins("--compare") && words.size() == 3) return compare(words[1], words[2]) ? 0 : 1;
    const bool everyTick = begins("--every-tick");
    if (everyTick) words.erase(words.begin());
    if (words.size() < 2 || words.size() > 3 || *words[0] == '-') {
        std::fputs(usage, stderr);
        return 2;
    }
    play(words[0], words[1], words.size() == 3 ? workersFrom(words[2]) : 0, everyTick ? 1 : ticksPerSecond);
    return 0;
}

}  // namespace
}  // namespace vh

int main(int count, char** words) {
    try {
        return vh::run({words + 1, words + count});
    } catch (const std::exception& error) {
        std::fprintf(stderr, "vhdraws: %s\n", error.what());
        return 2;
    }
}
