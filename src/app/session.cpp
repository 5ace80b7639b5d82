#include "app/session.h"

#include "app/frame_loop.h"
#include "app/open_view.h"
#include "app/server_visit.h"
#include "app/shell.h"
#include "app/stream_taps.h"
#include "base/report.h"
#include "client/flow/match_result.h"
#include "client/flow/net_match.h"
#include "client/game/game_view.h"
#include "platform/quit.h"
#include "platform/spare_memory.h"
#include "ui/gfx/render_driver.h"
#include "ui/settings/settings_store.h"

namespace vh::app {

namespace {

constexpr int lowestWindow = 480;

client::SimThreads simThreadsFor(const Launch& launch, const Settings& settings,
                                 const std::optional<CcdPlan>& plan) {
    if (plan) return {.requested = static_cast<int>(plan->gameThreads)};
    return {settings.simThreads, launch.needsLocalServer(), settings.simPin};
}

void showCcds(client::NetStatus& status, const CcdPlan& plan, bool withLocalServer) {
    status.ccdGameShown = std::to_string(plan.gameCcd + 1);
    if (!withLocalServer) return;
    status.ccdServerShown = std::to_string(plan.serverCcd + 1);
    status.ccdServerThreads = plan.serverThreads;
}

void showRendererNotice(client::Messages& messages) {
    const std::string notice = renderdriver::pendingNotice();
    if (!notice.empty()) messages.postNotice(notice, 10);
    renderdriver::active().noticeShown = true;
}

SessionEnd endOf(const client::GameView& view) {
    SessionEnd end{.quit = view.requests.quit || platform::quitRequested(),
                   .fromLobby = view.lobby != nullptr,
                   .outcome = view.driver.matchOutcome()};
    if (!view.net) return end;

    // A spectator has no side. The driver judges for the first seat, whose defeat is not his.
    if (view.viewer.spectator) end.outcome = view.snapshots.frame().winningTeam >= 0;
    const std::string& failure = view.messages.failureText;
    const bool cutShort = view.net->matchStarted() && view.viewer.missionSpec.empty() && !failure.empty();
    const bool endsMatch = view.viewer.singlePlayer || view.net->carriesServer;
    if (view.viewer.spectator ? view.net->watchEnded() : end.outcome != 0 || view.viewer.fallen)
        end.stats = client::resultStats(view.moment(), {end.outcome, endsMatch, failure});
    else if (cutShort) end.stats = client::resultStatsOfBrokenMatch(view.moment(), failure);
    // A room that never opened has shown its failure on no screen of its own.
    if (view.net->autoRoom && !view.net->matchStarted()) end.failure = failure;
    return end;
}

// What is made here ends in the opposite order: the view with its recording, the connection, the server.
SessionEnd play(Shell& shell, const Launch& launch) {
    const Settings& settings = shell.settings.value;
    const std::optional<CcdPlan> plan = planCcds(settings, launch.needsLocalServer());
    std::optional<ServerVisit> visit;
    if (launch.kind != Launch::Kind::Replay) visit.emplace(shell, launch, plan);
    const GameCcd pinned(plan);

    const client::SimThreads threads = simThreadsFor(launch, settings, plan);
    const auto view = visit ? openGameView(shell, launch, *visit, threads)
                            : makeReplayView(shell, launch.replayPath, threads);
    view->viewer.hasMainMenu = launch.kind != Launch::Kind::TestMap;
    if (plan) showCcds(view->messages.status, *plan, launch.needsLocalServer());
    showRendererNotice(view->messages);
    shell.window.setMinimumSize({view->prefs.minWindowWidth(), lowestWindow});
    tapGameSound(shell, view->sound.bank);

    runFrames(shell, *view);
    return endOf(*view);
}

void relaxBudget(TextureBudget& budget) {
    budget.relax();
    const bool unlimited = budget.cap() == TextureBudget::noLimit;
    const std::string cap =
        unlimited ? "unlimited" : std::to_string(budget.cap() / TextureBudget::mib) + " MiB";
    logLine("gpu: %zu MiB in %zu textures tracked after session teardown (cap %s)",
            static_cast<std::size_t>(budget.bytes() / TextureBudget::mib), budget.textures(), cap.c_str());
}

}  // namespace

SessionEnd playSession(Shell& shell, const Launch& launch) {
    SessionEnd end;
    try {
        end = play(shell, launch);
    } catch (const VisitCancelled&) {
        end = {.quit = platform::quitRequested(), .cancelled = true};
    } catch (const std::exception& error) {
        if (launch.kind == Launch::Kind::Replay) {
            logLine("replay: cannot read %s -- %s", launch.replayPath.c_str(), error.what());
        } else {
            logLine("error: %s", error.what());
        }
        end = {.quit = platform::quitRequested(), .failure = error.what()};
    }
    shell.window.gpu.resetState();
    shell.window.setMinimumSize({});
    relaxBudget(shell.window.gpu.budget);
    // Drivers that draw on the processor free a texture only when they have shown the next picture.
    shell.window.gpu.clear({0, 0, 0, 255});
    SDL_RenderPresent(shell.window.gpu.renderer());
    platform::releaseSpareMemory();
    return end;
}

}  // namespace vh::app
