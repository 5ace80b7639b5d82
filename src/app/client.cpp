/*
 * Runs the game from its arguments to its exit code. `runClient` sets up the log and a `Run`, and
 * `runWithWindow` does everything that needs SDL: it picks and mounts the data, builds the
 * `Shell`, and plays either one test map or the menus. The `Ending` it returns decides whether the
 * program is started anew. Failures on the way arrive as exceptions, which `runClient` logs and
 * turns into exit code 1.
 */
#include "app/client.h"

#include "app/front_end.h"
#include "app/launch_options.h"
#include "app/movies.h"
#include "app/shell.h"
#include "app/start_failure.h"
#include "app/stream_taps.h"
#include "app/test_map.h"
#include "base/files.h"
#include "base/report.h"
#include "data/archives/installation.h"
#include "data/archives/virtual_path.h"
#include "media/audio/music_files.h"
#include "net/packages/cache.h"
#include "net/replays/recovery.h"
#include "platform/desktop.h"
#include "platform/process.h"
#include "platform/quit.h"
#include "platform/wall_clock.h"
#include "ui/settings/settings_store.h"

#include <SDL_error.h>

namespace vh::app {

namespace {

// `Failed` comes only from a test map; a game lost to an error in the menus leads back to the
// menus.
enum class Ending { Normal, Failed, Restart };

// What outlasts SDL.
struct Run {
    std::filesystem::path program = platform::selfExecutable();
    SteadyClock clock;
    SettingsStore settings{settingsPath()};
    // Must stand behind `settings`: members are initialised in the order of their declaration, and
    // this one reads the path just tried, along with SDL's error text before a later call can
    // replace it.
    std::string noFolder = settings.path().empty() ? SDL_GetError() : "";  // why there is none
    Identity identity;
};

// Without a folder there is nothing to recover or sweep, and no root for user maps is set.
void openUserFolder(const SettingsStore& settings) {
    if (settings.replayDir().empty()) return;
    net::recoverReplayParts(settings.replayDir());
    net::maps::sweepCaches(settings.replayDir());
    hpi::setUserMapRoot(settings.replayDir());
}

// Who plays for an evening must not learn at its end that nothing was kept.
std::string lossNotice(const Run& run) {
    // An empty notice means that saving works. Otherwise the cause is either that no folder was
    // found, for which `noFolder` has SDL's words, or that the folder found cannot be written.
    if (run.settings.canSave()) return {};
    std::string notice =
        "Nothing will be kept, be it settings, progress, replays or maps: " +
        (run.settings.path().empty() ? run.noFolder
                                     : "the folder " + utf8(run.settings.replayDir()) + " cannot be written");
    logLine("settings: %s", notice.c_str());
    return notice;
}

DataFolder chooseDataFolder(const LaunchOptions& options, SettingsStore& settings) {
    const auto pick = [](const std::string& title, const std::string& startFolder) {
        return platform::pickDirectory(title, startFolder, {});
    };
    // With an error code `current_path` does not throw but returns an empty path, which
    // `resolveDataDir` does not take for an installation, so the search goes on.
    std::error_code unreadable;
    return resolveDataDir(options.dataDir, utf8(std::filesystem::current_path(unreadable)), settings,
                          {pick, showErrorBox});
}

Ending playFromMenus(Shell& shell, const std::string& notice) {
    playOpeningMovies(shell);
    FrontEnd front(shell, notice);
    // Each result goes back to the front end before it is asked for the next launch. No launch
    // means that the player leaves, and only then does `restartAsked` tell a restart from a plain
    // exit.
    while (const std::optional<Launch> launch = front.nextLaunch())
        front.afterGame(*launch, playSession(shell, *launch));
    return front.restartAsked() ? Ending::Restart : Ending::Normal;
}

Ending runWithWindow(Run& run, const LaunchOptions& options) {
    SettingsStore& settings = run.settings;
    // Declared ahead of the data and the shell, so that it is destroyed after them: locals go in
    // reverse order.
    const Sdl sdl(settings.value);
    platform::catchQuitSignals();
    music::setCustom(settings.value.customMusic);
    const std::string notice = lossNotice(run);
    openUserFolder(settings);
    adjustToDisplayScale(settings);
    setAudioDevice(settings.value.audioDevice);

    DataFolder folder = chooseDataFolder(options, settings);
    hpi::Vfs data = hpi::mountRetailRoot(u8path(folder.path), {}, {});
    logLine("data: mounted %s", folder.path.c_str());
    std::optional<Launch> testMap;
    // Test map and mod need `data` and `folder.path`, so both steps come before the shell takes
    // these over by move.
    if (!options.playMap.empty()) testMap = prepareTestMap(data, options.playMap);
    if (!options.gameMod.empty()) selectGameMod(options.gameMod, testMap.has_value(), folder.path, settings);

    Shell shell{run.clock,
                settings,
                run.identity,
                run.program,
                std::move(folder),
                std::move(data),
                {settings.value, run.clock}};
    tapMenuMusic(shell);
    if (!testMap) return playFromMenus(shell, notice);
    // A test map skips the opening movies and the menus, and its failure text, if there is one,
    // becomes the exit code.
    return playSession(shell, *testMap).failure.empty() ? Ending::Normal : Ending::Failed;
}

void relaunch(const Run& run, std::span<const std::string> arguments) {
    const std::vector<std::string> kept = clientRestartArguments(arguments);
    logLine("restart: relaunching with %zu argument(s) for data folder %s", kept.size(),
            run.settings.value.dataDir.c_str());
    // A missing path and a failed start end in the same message. The window is gone by now, so the
    // player learns of it through the box that `runClient` shows.
    try {
        if (run.program.empty()) throw std::runtime_error("cannot locate this program's executable");
        platform::Process(run.program, kept, {.life = platform::ChildLife::Detached});
    } catch (const std::exception& error) {
        const std::string why = std::string("could not start the program (") + error.what() + ")";
        throw StartFailure(
            "restart failed: " + why, "Restart failed",
            "The new game data folder is saved. Start the game again to use it.\n\n(" + why + ")");
    }
}

}  // namespace

int runClient(std::span<const std::string> arguments) {
    const LaunchOptions options = releaseGate(arguments);
    // Leaves before a log or a `Run` exists.
    if (options.exitCode) return *options.exitCode;
    // Lives outside the `try`, so it is still there when the handlers below write their lines.
    const LogWriter log;
    try {
        Run run;
        const Ending ending = runWithWindow(run, options);
        // SDL and the window are gone here, but `run` still holds the identity and the clock. A
        // relaunch comes after this call.
        net::revokeSessionToken(run.identity.token, run.identity.gameplayHash, run.clock);
        if (ending == Ending::Restart) relaunch(run, arguments);
        // Converts to 1 for a failure and 0 for the other endings.
        return ending == Ending::Failed;
    } catch (const StartFailure& failure) {
        // The line comes first: a box may not be seen.
        logLine("%s", failure.what());
        // A failure without a title is only logged.
        if (!failure.boxTitle.empty()) showErrorBox(failure.boxTitle, failure.boxText);
    } catch (const std::exception& error) {
        logLine("error: %s", error.what());
    }
    return 1;
}

}  // namespace vh::app
