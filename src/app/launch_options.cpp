/*
 * Turns the command line into options or an exit code. `releaseGate` reads pairs of a name and its
 * value; the first argument that does not start such a pair is answered on the console and ends
 * the reading. `clientRestartArguments` filters the same kind of list for a new start.
 */
#include "app/launch_options.h"

#include "base/version.h"

#include <cstdio>

namespace vh::app {

namespace {

constexpr const char* usage = "usage: vhclient --data <retail-install-dir>\n";
constexpr const char* help = R"(  Launches the game and its front-end menu.
  --play-map <snapshot.kmp>   open a Plotwright snapshot in a private lobby
  --game-mod <pack>   with --play-map: tick only this mods/game pack in that room
                      (mods/game/always_enabled packs apply as well)
  --version, -v   print version and exit
  <retail-install-dir> holds the shipped *.hpi plus Maps/ Music/ mods/.
)";

// Gives the member that takes the option's value, or null for a name that takes none.
std::string* valueOf(LaunchOptions& options, std::string_view name) {
    if (name == "--data") return &options.dataDir;
    if (name == "--play-map") return &options.playMap;
    return name == "--game-mod" ? &options.gameMod : nullptr;
}

// Returns the exit code. As the first argument, a question gets its long answer.
int answer(const std::string& argument, bool first) {
    if (argument == "--version" || argument == "-v") {
        const std::string build = first ? std::string(" (build v") + version + ")" : "";
        std::printf("vhclient (ZE ruzeze) %s%s\n", version, build.c_str());
        return 0;
    }
    if (argument == "--help" || argument == "-h") {
        std::printf("%s%s", usage, first ? help : "");
        return 0;
    }
    // Refusals go to stderr with code 2, while answers to questions go to stdout with code 0.
    std::fprintf(stderr,
                 "vhclient: unknown option '%s' -- release builds accept --data, --play-map, --game-mod, "
                 "--help and --version.\n",
                 argument.c_str());
    return 2;
}

}  // namespace

LaunchOptions releaseGate(std::span<const std::string> arguments) {
    LaunchOptions options;
    for (std::size_t i = 0; i < arguments.size() && !options.exitCode; ++i) {
        // An option at the very end has no value to take, so it goes to `answer` and is refused.
        // Any text behind an option counts as its value, even one that begins with dashes.
        if (std::string* const value = valueOf(options, arguments[i]); value && i + 1 < arguments.size()) {
            *value = arguments[++i];
        } else {
            options.exitCode = answer(arguments[i], i == 0);
        }
    }
    return options;
}

std::vector<std::string> clientRestartArguments(std::span<const std::string> arguments) {
    std::vector<std::string> kept;
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        if (arguments[i] == "--play-map" || arguments[i] == "--game-mod") {
            // The value goes with its option: `--data d --play-map m` leaves `--data d`.
            ++i;
        } else {
            kept.push_back(arguments[i]);
        }
    }
    return kept;
}

}  // namespace vh::app
