#include "client/flow/stall_watch.h"

#include "base/report.h"
#include "client/driver/sim_driver.h"
#include "client/flow/intake.h"
#include "net/session/mp_client.h"

#include <cinttypes>
#include <cstdio>
#include <ctime>
#include <fstream>
#include <utility>

namespace vh::client {

std::optional<StallWatch::Report> StallWatch::look(Progress now, bool shouldRun, std::uint64_t nowMs) {
    const std::uint64_t stoodMs = nowMs - sinceMs;
    if (!shouldRun || now.played == 0 || now != last) {
        last = now;
        sinceMs = nowMs;
        return std::exchange(stalled, false) ? std::optional(Report{"resumed", stoodMs}) : std::nullopt;
    }
    if (stoodMs < 5000 || (stalled && nowMs - reportedMs < 30000)) return std::nullopt;
    stalled = true;
    reportedMs = nowMs;
    return Report{"STALLED", stoodMs};
}

void stallReport(const StallWatch::Report& report, const StallFacts& facts, std::uint64_t nowMs,
                 const std::filesystem::path& folder) {
    char date[32] = "";
    const std::time_t today = std::time(nullptr);
    if (const std::tm* const local = std::localtime(&today))
        std::strftime(date, sizeof date, "%Y-%m-%d %H:%M:%S", local);

    const auto& [session, driver, intake, played, catchUp] = facts;
    const auto& bundles = session.game.bundles;
    const std::optional<std::size_t> inbox = driver.tryWaitingJobs();
    const std::uint64_t tickStart = driver.tickStartMs();
    char line[1024];
    std::snprintf(line, sizeof line,
                  "%s %s for %" PRIu64 " ms: played %u, simulated %u, worker %s (tick %u, %" PRIu64
                  " ms in it), "
                  "inbox %s%zu, buffered %zu (next %u %s, newest %u), last from server %" PRIu64
                  " ms ago, "
                  "rtt %.0f ms, speed %d, delay %d ready %d, sim thread %d, catch-up %d, spectator %d, "
                  "link state %d, protocol %u",
                  date, report.what, report.forMs, played, driver.lastSimTick(),
                  tickStart ? "IN A TICK" : "idle", driver.tickInProgress(),
                  tickStart ? nowMs - std::min(tickStart, nowMs) : 0, inbox ? "" : "locked ",
                  inbox.value_or(0), bundles.size(), played, bundles.contains(played) ? "here" : "missing",
                  bundles.empty() ? 0 : bundles.rbegin()->first, session.line.msSinceRecv(nowMs),
                  session.line.smoothedRttMs, session.gameSpeed(), intake.delay(), intake.ready(),
                  driver.simThreadRunning(), catchUp, session.lobby.spectator,
                  static_cast<int>(session.state()), net::protocolNumber);
    logLine("%s", line);
    if (!folder.empty()) std::ofstream(folder / "stall.log", std::ios::app) << line << '\n';
}

}  // namespace vh::client
