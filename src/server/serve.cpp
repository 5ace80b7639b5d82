#include "server/serve.h"

#include "base/report.h"
#include "data/archives/virtual_path.h"
#include "net/packages/cache.h"
#include "net/packages/storage.h"
#include "platform/locked_file.h"
#include "platform/quit.h"
#include "platform/this_process.h"
#include "server/certificates/acme_certificates.h"
#include "server/command_line.h"
#include "server/limits/thread_runner.h"
#include "server/loop.h"
#include "server/rooms/endings.h"
#include "server/rooms/ticks.h"
#include "sim/setup/registry_setup.h"

#include <cinttypes>
#include <cstdlib>
#include <thread>

namespace vh::srv {

namespace {

Time readClock() { return std::chrono::time_point_cast<Micros>(std::chrono::steady_clock::now()); }

// Workers and signal handlers ring it, so it lives as long as the process.
const platform::Waker& waker() {
    static const platform::Waker* const one = new platform::Waker;
    return *one;
}

std::shared_ptr<const DataSet> loadData(const std::string& folder) {
    const std::string hint =
        "\n  --data must be a Varnholt install (the folder holding varnho1.hpi,\n"
        "  the other root archives and Maps/): the referee sim and the AI players read it.";
    if (std::error_code ignored; !std::filesystem::is_directory(u8path(folder), ignored))
        throw UsageError("--data " + folder + " is not a folder." + hint);
    const std::shared_ptr<const DataSet> data = loadInstallation(u8path(folder));
    if (const std::string missing = whatIsMissing(*data); !missing.empty())
        throw UsageError("no game data in " + folder + ": " + missing + "." + hint);
    logLine("vhserver: loaded game data from %s (referee sim + AI), retail gameplay hash %016" PRIx64,
            folder.c_str(), data->hash);
    return data;
}

std::shared_ptr<net::TlsContext> loadCertificate(const Options& options) try {
    return net::TlsContext::server(options.tlsCert, options.tlsKey);
} catch (const std::runtime_error& fault) {
    throw UsageError(formatted("%s: %s and %s must be a matching pair of PEM files that this user may read",
                               fault.what(), options.tlsCert.c_str(), options.tlsKey.c_str()));
}

// Without this warning the operator would learn of it from the first file that is lost.
void checkFolder(const char* option, const std::string& folder, const char* loss) {
    const std::string name = formatted("probe-%u.tmp", platform::thisProcessId());
    if (auto probe = platform::LockedFile::create(u8path(folder) / name)) probe->remove();
    else logLine("vhserver: warning: %s %s is missing or not writable; %s", option, folder.c_str(), loss);
}

void prepareFolders(const Options& options) {
    const std::filesystem::path cache = u8path(options.mapCacheDir);
    std::error_code unwritable;  // The check says so.
    std::filesystem::create_directories(cache, unwritable);
    checkFolder("--map-cache-dir", options.mapCacheDir, "replays will lack their maps");
    net::maps::sweepCaches(cache);
    if (options.replayDir.empty()) return;
    checkFolder("--replaydir", options.replayDir, "replays will be lost");
    removeStaleTemporaries(u8path(options.replayDir));
}

void openDoors(House& house) {
    const Options& options = house.options;
    if (!options.tlsCert.empty()) house.listener.tls = loadCertificate(options);
    std::string error;
    house.listener.socket = platform::listenOn(
        options.port, error, options.local ? platform::Reach::ThisMachine : platform::Reach::Anywhere);
    if (!house.listener.socket)
        throw std::runtime_error(formatted("cannot listen on port %u: %s", options.port, error.c_str()));
    house.status.open(options.port);
    // This comes last, so that a server that cannot start troubles no authority.
    if (options.acme)
        house.listener.currentTls = [certificates = std::make_shared<AcmeCertificates>(*options.acme)] {
            return certificates->context();
        };
}

const char* transportOf(const Listener& listener) {
    if (listener.currentTls) return "TLS (ACME; connections wait for certificate)";
    return listener.tls ? "TLS (plaintext rejected)" : "UNENCRYPTED TCP";
}

void logStart(const House& house) {
    const Options& options = house.options;
    logLine("vhserver %s listening on %s port %u (protocol v%u)", version,
            options.local ? "loopback" : "all interfaces", options.port, net::protocolNumber);
    logLine("vhserver: build %s", buildName);
    logLine("vhserver: transport %s", transportOf(house.listener));
    if (house.accounts)
        logLine("vhserver: accounts required -- %zu in %s", house.accounts->store.size(),
                options.accountsFile.c_str());
    else
        logLine("vhserver: NO ACCOUNTS REQUIRED (--no-auth)%s",
                options.local ? "" : " -- anyone who can reach this port can play");
}

// Returns the exit code.
int run(House& house) try {
    Watch watch;
    while (!platform::quitRequested()) {
        const Time now = readClock();
        const Ready ready = watch.wait(house, waker(), now, nextDeadline(house, now) - now);
        turn(house, ready, readClock());
    }
    return EXIT_SUCCESS;
} catch (const std::exception& fault) {
    logLine("vhserver: %s", fault.what());
    return EXIT_FAILURE;
}

// The one way out. A tick that never ends costs its own result and nothing else. False when a job still runs.
bool windDown(House& house, ThreadRunner& runner) {
    runner.awaitIdle(1s);
    finishTicks(house.rooms, readClock());
    abandonGames(house.rooms, house.replays);
    while (house.replays.isWriting() || (house.accounts && house.accounts->store.isWriting())) {
        if (house.accounts) house.accounts->store.finishWrites();
        std::this_thread::sleep_for(1ms);
    }
    return runner.awaitIdle(100ms);
}

}  // namespace

int serve(const Options& options) {
    std::optional<LogWriter> log(std::in_place);
    if (options.parentPid) sim::leaveFaultsToParent();
    const std::shared_ptr<const DataSet> data = loadData(options.dataDir);
    prepareFolders(options);

    ThreadRunner runner([&rung = waker()] { rung.wake(); });
    House house(options, data, runner);
    openDoors(house);
    // Without replays a signal finds nothing that is worth saving.
    if (!options.replayDir.empty()) platform::catchQuitSignals([] { waker().wake(); });
    std::atomic<bool> orphaned = false;
    std::optional<platform::ParentWatch> parent;
    if (options.parentPid)
        parent.emplace(*options.parentPid, [&] {
            orphaned = true;
            platform::requestQuit();
            waker().wake();
        });
    logStart(house);

    const int exitCode = run(house);
    const bool idle = windDown(house, runner);
    if (exitCode == EXIT_SUCCESS)
        logLine("vhserver: stopped %s", orphaned ? "with its parent process" : "by signal");
    if (idle) return exitCode;
    log.reset();
    std::_Exit(exitCode);  // Destructors would wait for the stuck worker.
}

}  // namespace vh::srv
