/*
 * Runs the server program as a child process for a game on this machine. The constructor finds the
 * program, picks a port, puts the arguments together and starts the process, each step building on
 * those before it. While the caller waits for the server, `exitMessage` tells whether the process
 * has ended, and why.
 */
#include "app/local_server.h"

#include "base/files.h"
#include "base/report.h"
#include "data/archives/installation.h"
#include "net/link/server_address.h"
#include "platform/desktop.h"
#include "platform/socket.h"
#include "platform/this_process.h"
#include "sim/core/sim_pool.h"
#include "ui/settings/settings.h"

namespace vh::app {

namespace {

using Arguments = std::vector<std::string>;

std::filesystem::path resolveServerBin(const std::filesystem::path& clientProgram) {
    const std::string name = platform::programFileName("vhserver");
    std::vector<std::filesystem::path> folders = platform::programFolders();
    if (!clientProgram.empty()) folders.insert(folders.begin(), clientProgram.parent_path());
    // With an error code to write to, a folder that cannot be read counts as one without the
    // program and throws nothing.
    std::error_code unreadable;
    for (const std::filesystem::path& folder : folders)
        if (std::filesystem::is_regular_file(folder / name, unreadable)) return folder / name;
    // Never a bare name, which would be whatever lies in the current folder.
    return (folders.empty() ? std::filesystem::path("/") : folders.front()) / name;
}

// A server binds its port only once it has loaded its data. Until then another client would find the port
// free too, and end up as a guest of the server that was faster. So whoever hosts on the game port also holds
// this one, on which nobody speaks.
constexpr std::uint16_t markPort = 7679;

bool claimGamePort(platform::Socket& mark) {
    // Exclusive use makes this fail while another client holds the mark. The socket is stored with
    // the caller, since the claim lasts only as long as it is open.
    mark =
        platform::datagramReceiver(platform::SocketAddress::loopback(markPort), platform::PortUse::Exclusive);
    std::string refusal;
    // The listening socket is only a test. It is a temporary that is gone after this line, so the
    // server can bind the port itself.
    return mark && platform::listenOn(net::gamePort, refusal, platform::Reach::Anywhere);
}

// 0 when there is none.
std::uint16_t freePort(LocalServer::Guests guests, platform::Socket& mark) {
    // Without guests any free port will do. A LAN game takes one too when the game port cannot be
    // claimed.
    if (guests == LocalServer::Guests::Lan && claimGamePort(mark)) return net::gamePort;
    return platform::portForProgram();
}

Arguments processorArguments(const Settings& settings, const std::optional<CcdPlan>& plan) {
    // With a plan, the process as a whole is given its processors and its simulation threads get
    // none of their own.
    if (plan)
        return {"--sim-threads", std::to_string(plan->serverThreads),    "--sim-cpus", "none",
                "--cpus",        platform::cpuListText(plan->serverCpus)};
    const platform::Cpus cpus = platform::detectCpus();
    const auto threads = sim::SimPool::session(settings.simThreads, cpus, true, nullptr);
    const std::vector<int> own =
        sim::SimPool::handOut(cpus.list, threads, true, settings.simPin && cpus.pinnable).server;
    // A share of 0 threads is raised to 1, and an empty list of processors is passed as `none`.
    return {"--sim-threads", std::to_string(std::max(threads.server, 1U)), "--sim-cpus",
            own.empty() ? "none" : platform::cpuListText(own)};
}

Arguments argumentsFor(const LocalServer::Wish& wish, std::uint16_t port, const Arguments& processors) {
    Arguments all{"--port", std::to_string(port), "--data", wish.dataDir};
    const auto add = [&all](const Arguments& more) { all.insert(all.end(), more.begin(), more.end()); };
    add(processors);
    add(wish.guests == LocalServer::Guests::Lan ? Arguments{"--lan"} : Arguments{"--no-auth", "--local"});
    if (!hpi::userMapRoot().empty()) add({"--map-cache-dir", utf8(hpi::userMapRoot())});
    add({"--parent-pid", std::to_string(platform::thisProcessId())});
    return all;
}

platform::Process start(const std::filesystem::path& program, std::uint16_t port,
                        const Arguments& arguments) {
    try {
        // Port 0 is not tried at all. It ends in the same error as a program that cannot be
        // started, whose cause is logged before the player's text is thrown.
        if (port != 0) return {program, arguments};
    } catch (const std::exception& error) {
        logLine("single-player: %s", error.what());
    }
    logLine("single-player: could not launch a local server (%s)", utf8(program).c_str());
    throw std::runtime_error("could not start the local server (" + utf8(program) + ")");
}

}  // namespace

// Members are built in the order of their declaration, and this relies on it: `freePort` writes to
// `hostMark`, which must exist by then, and `process` needs both the program and the port. Being
// last, `process` is also destroyed first, so the mark is held until then.
LocalServer::LocalServer(const Wish& wish, const Settings& settings, const std::optional<CcdPlan>& plan)
    : program(resolveServerBin(wish.clientProgram)),
      gamePort(freePort(wish.guests, hostMark)),
      process(start(program, gamePort, argumentsFor(wish, gamePort, processorArguments(settings, plan)))) {}

std::string LocalServer::exitMessage() {
    constexpr int notRunnable = 127;
    const std::optional<int> code = process.exitCode();
    if (!code) return {};
    if (*code == notRunnable) return "could not run the local server (" + utf8(program) + ")";
    return "the local server stopped while starting (exit code " + std::to_string(*code) + ")";
}

}  // namespace vh::app
