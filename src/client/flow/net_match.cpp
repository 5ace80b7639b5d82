#include "client/flow/net_match.h"

#include "base/report.h"
#include "client/flow/seating.h"
#include "client/frame/snapshots.h"
#include "net/session/mp_client.h"

#include <cinttypes>
#include <utility>

namespace vh::client {

namespace {

using net::SessionState;

constexpr std::uint32_t ticksBetweenProgress = 4, ticksBetweenPolls = 64;
constexpr std::size_t mostWaitingJobs = 2;
constexpr std::uint32_t hopelessBacklog = 900;
constexpr std::uint64_t backlogPatienceMs = 5000, spectatorPingEveryMs = 400, resultShownMs = 3000;

}  // namespace

std::string speedLevelText(int level) {
    if (level == 0) return "NORMAL";
    if (level > 100) return "MAX";
    return (level > 0 ? "+" : "") + std::to_string(level);
}

NetMatch::NetMatch(const Parts& parts, const std::filesystem::path& replayFolder)
    : lifeline(parts.session),
      session(parts.session),
      driver(parts.driver),
      snapshots(parts.snapshots),
      viewer(parts.viewer),
      messages(parts.messages),
      outbox(parts.outbox),
      requests(parts.requests),
      folder(replayFolder),
      recorder(session, replayFolder) {}

Due NetMatch::step(std::uint64_t nowMs) {
    const bool connected = keepLine(nowMs);
    if (match.started) {
        viewer.sessionSpeed = session.gameSpeed();
        viewer.paused = session.game.paused;
        showSpeed();
        showChat();
        followHost();
        followFate();
        watchForTheEnd(nowMs);
        showPlan();
        recorder.pump(nowMs);
    }
    if (!connected) return {};
    if (autoRoom && !match.started) fail(autoRoom->step(session));

    const bool announced =
        session.state() == SessionState::Starting || session.state() == SessionState::Playing;
    if (session.game.watchStartPending || (announced && !match.started)) return {.start = true};
    return match.started ? play(nowMs) : Due{};
}

Due NetMatch::play(std::uint64_t nowMs) {
    if (stoppedByFault()) return {};
    if (!catchingUp()) match.sender.send(outbox, session.game, match.played);
    driver.startSimThread();
    const std::optional<int> taken = takeTicks(nowMs);
    if (!taken) return {};
    report(nowMs);
    watchPace(nowMs);

    const PresentationClock& clock = snapshots.clock();
    const double ticksShown = clock.started() ? clock.advanced() : *taken;
    return ticksShown > 0 ? Due{.cosmetic = static_cast<float>(ticksShown) * tickSeconds} : Due{};
}

void NetMatch::beginRecording(std::uint64_t gameplayDigest, std::uint64_t nowMs) {
    dataDigest = gameplayDigest;
    recorder.begin(gameplayDigest, nowMs);
}

void NetMatch::started(std::uint64_t nowMs) {
    match = {};
    match.started = true;
    outbox.pendingCommands.clear();
    messages.failureText.clear();
    viewer.sessionSpeed = session.gameSpeed();
    session.line.rttProbe = true;

    if (std::exchange(session.game.watchStartPending, false)) {
        match.catchUpTarget = session.game.ticksAtStart;
        logLine("spectating -- replaying to catch up...");
    }
    if (session.lobby.spectator) {
        messages.status.statsClockStartMs = nowMs;
        return;
    }
    logLine("loaded: reporting map digest %016" PRIx64, snapshots.facts.mapDigest);
    session.game.reportLoaded(dataDigest, snapshots.facts.mapDigest);
}

bool NetMatch::inLobbyPhase() const {
    return !match.started && session.state() != SessionState::Idle && !session.line.isInGame();
}

std::uint32_t NetMatch::ticksBehind() const {
    const std::uint32_t simulated = std::min(driver.lastSimTick() + 1, match.played);
    return match.played - simulated + static_cast<std::uint32_t>(session.game.bundles.size());
}

// The first cause is the one that explains the others.
void NetMatch::fail(std::string text) {
    if (messages.failureText.empty()) messages.failureText = std::move(text);
}

bool NetMatch::keepLine(std::uint64_t nowMs) {
    const bool seatAtStake = !viewer.spectator && !viewer.fallen && driver.matchOutcome() == 0;
    switch (lifeline.poll(seatAtStake ? Lifeline::Stake::Seat : Lifeline::Stake::Nothing, nowMs)) {
        case Lifeline::State::Up:
            return true;
        case Lifeline::State::Resuming:
            return false;
        case Lifeline::State::Resumed:
            match.catchUpTarget = session.resume.serverTick;
            match.sender.forgetUnanswered(match.played);
            messages.failureText.clear();
            messages.postNotice("RECONNECTED", 3);
            return true;
        case Lifeline::State::Lost:
            // A server may hang up once its game is over. What it has sent is still to be seen.
            if (match.started && (isDecided() || (match.intake.ready() && !session.game.bundles.empty())))
                return true;
            fail(lifeline.failure());
    }
    return false;
}

void NetMatch::showSpeed() {
    const std::uint8_t speed = session.gameSpeed();
    const std::optional<std::uint8_t> before = std::exchange(match.shownSpeed, speed);
    if (before && *before != speed) messages.systemChat("Game speed: " + speedLevelText(speed - 10));
}

void NetMatch::showChat() {
    for (net::ChatLine& line : session.lobby.chatLines)
        messages.hear(
            {.sender = std::move(line.sender), .text = std::move(line.text), .system = line.isOurs});
    session.lobby.chatLines.clear();
}

// The host's powers may pass to a player in the middle of a match, and nobody else can use them. He keeps
// them for as long as he is in it, although a new connection is without them for a moment.
void NetMatch::followHost() {
    if (match.isHost || !session.lobby.isHost()) return;
    match.isHost = true;
    if (match.played == 0 || viewer.singlePlayer) return;
    const bool speedIsFree = session.room().options.speedUnlock != 0;
    messages.systemChat(std::string("You are the host now: you can pause the game") +
                        (speedIsFree ? " and change its speed" : ""));
}

// Computer players count as well unless only people are asked for.
int NetMatch::othersInMatch(bool people) const {
    const auto& slots = session.room().slots;
    int others = 0;
    for (int seat = 0; seat < std::ssize(slots); ++seat) {
        if (seat == session.room().mySeat) continue;
        const net::SeatKind kind = slots[static_cast<std::size_t>(seat)].kind;
        // The room does not say that a computer has taken a seat over.
        const bool isPerson = kind == net::SeatKind::Human && !viewer.seats.seatIsComputer[seat];
        others += isPerson || (!people && (kind == net::SeatKind::Human || kind == net::SeatKind::Ai));
    }
    return others;
}

int NetMatch::guests() const { return carriesServer && match.started ? othersInMatch(true) : 0; }

void NetMatch::surrender() {
    if (guests() == 0) {
        driver.surrender();
        requests.leave = true;
        return;
    }
    session.watchOn();
    outbox.pendingCommands.clear();
    lookOn();
}

void NetMatch::lookOn() {
    viewer.fallen = viewer.revealAll = true;
    messages.postNotice("YOU ARE OUT -- YOU WATCH UNTIL THE GAME IS DECIDED", 6);
}

// Who falls while others still decide his match looks on. He may leave at any time.
void NetMatch::followFate() {
    viewer.carriesOthers = guests() > 0;
    if (viewer.spectator || !viewer.missionSpec.empty() || driver.matchOutcome() != 0) return;
    if (!viewer.fallen && snapshots.frame().player(viewer.localPlayer).defeated) lookOn();
    // Nothing will happen any more between the armies that have been left behind.
    if (viewer.fallen && othersInMatch(false) == 0) driver.surrender();
}

bool NetMatch::isDecided() const {
    return session.game.gameOver ||
           (viewer.spectator ? snapshots.frame().winningTeam >= 0 : driver.matchOutcome() != 0);
}

// The server of a LAN game may end with its host before it has said that the game is over.
bool NetMatch::seenToTheEnd() const {
    if (!session.game.gameOver) return isDecided() && !session.line.isOpen();
    return snapshots.frame().tick >= session.game.gameOverTick;
}

void NetMatch::watchForTheEnd(std::uint64_t nowMs) {
    if (viewer.spectator && !match.watchEnded && seenToTheEnd()) {
        match.watchEnded = true;
        const Frame& frame = snapshots.frame();
        const std::string winner =
            frame.winningTeam < 0 ? "no winner" : "team " + std::to_string(frame.winningTeam + 1) + " wins";
        logLine("watch: the server ended the game after %u ticks (%s)", frame.tick, winner.c_str());
    }
    if (driver.takeResultReached() && recorder.saveResult(match.played, viewer.spectator, nowMs))
        messages.postNotice("REPLAY SAVED", 5);

    if (viewer.spectator ? !match.watchEnded : driver.matchOutcome() == 0) return;
    // A mission has a page of its own for its end.
    const std::uint64_t shownMs = viewer.missionSpec.empty() ? resultShownMs : 0;
    if (match.resultPause.isOver(messages.chatOpen, messages.chatText, shownMs, nowMs)) requests.leave = true;
}

bool NetMatch::stoppedByFault() {
    const std::string fault = session.game.desynced ? session.game.desyncText : driver.fault();
    fail(fault);
    return session.game.desynced || !fault.empty();
}

void NetMatch::queueTick(net::Bundle bundle) {
    const int seat = session.room().mySeat;
    // Numbers must stay above all that the server has seen of us, also of those sent before the line dropped.
    for (const net::Command& command : bundle.commands)
        if (command.player == seat && command.order)
            outbox.nextOrderId = std::max(outbox.nextOrderId, command.order->number + 1);
    if (!catchingUp()) match.sender.noteAnswers(bundle, seat);
    for (const net::Event& event : bundle.events) noteEvent(event, match.played, viewer, messages);

    const bool checked = match.played % net::ticksPerStateCheck == 0;
    driver.queue({.bundle = std::move(bundle),
                  .tick = match.played++,
                  .viewerFacts = viewer.facts(),
                  .wantHash = checked,
                  .watchOnly = viewer.spectator,
                  .wantPosition = checked && !viewer.spectator});
}

// Who pauses to think wants to see what he has ordered, and no tick will tell him until the game goes on.
void NetMatch::showPlan() {
    const bool standsStill = session.game.paused && session.game.bundles.empty();
    if (!standsStill || viewer.watches() || catchingUp()) return;

    const std::span<const net::Command> sent = match.sender.unanswered();
    const std::span<const net::Command> unsent = outbox.pendingCommands;
    const Plan now{match.played, match.sender.losses(), sent.size() + unsent.size()};
    const Plan before = std::exchange(match.plan, now);
    if (now == before || (now.orders == 0 && before.orders == 0)) return;

    std::vector<net::Command> orders(sent.begin(), sent.end());
    orders.insert(orders.end(), unsent.begin(), unsent.end());
    const bool goesOn =
        now.played == before.played && now.losses == before.losses && now.orders > before.orders;
    if (goesOn) orders.erase(orders.begin(), orders.begin() + static_cast<std::ptrdiff_t>(before.orders));
    driver.queue({.bundle = {std::move(orders), {}},
                  .tick = std::max(match.played, 1U) - 1,
                  .viewerFacts = viewer.facts(),
                  .kind = goesOn ? SimJob::Kind::Plan : SimJob::Kind::PlanAnew});
}

std::optional<int> NetMatch::takeTicks(std::uint64_t nowMs) {
    using Pace = Intake::Pace;
    const Pace pace = catchingUp() || viewer.spectator         ? Pace::Burst
                      : driver.waitingJobs() > mostWaitingJobs ? Pace::Hold
                                                               : Pace::Even;
    const Intake::Line line{session.gameSpeed(), session.line.smoothedRttMs, session.game.arrivalJitterMs,
                            session.game.bundles.size()};
    const std::optional<int> due = match.intake.ticksDue(line, pace, nowMs);
    if (!due) return std::nullopt;

    int taken = 0;
    for (net::Bundle bundle; taken < *due && session.game.takeBundle(match.played, bundle);) {
        queueTick(std::move(bundle));
        if (++taken % ticksBetweenPolls == 0) session.poll(nowMs);
    }
    return taken;
}

void NetMatch::report(std::uint64_t nowMs) {
    driver.takeHashes(hashes);
    for (const HashJob& job : hashes) session.game.sendHash(job.tick, job.stateHash, job.posDigest);
    if (match.played == 0) return;

    const std::uint32_t simulated = std::min(match.played - 1, driver.lastSimTick());
    if (!match.reportedTick || simulated - *match.reportedTick >= ticksBetweenProgress) {
        session.game.sendProgress(simulated);
        match.reportedTick = simulated;
    }
    if (viewer.spectator && nowMs - match.spectatorPingMs > spectatorPingEveryMs) {
        session.game.sendHash(simulated, 0, 0);
        match.spectatorPingMs = nowMs;
    }
}

void NetMatch::watchPace(std::uint64_t nowMs) {
    messages.status.measuredSpeed =
        match.meter.update(match.played, speedMultiple(session.gameSpeed()), nowMs);

    const bool shouldRun = !session.game.paused && !session.game.gameOver;
    if (const auto stall = match.stalls.look({match.played, driver.lastSimTick()}, shouldRun, nowMs))
        stallReport(*stall, {session, driver, match.intake, match.played, catchingUp()}, nowMs, folder);

    if (ticksBehind() <= hopelessBacklog || match.lagSinceMs == 0) match.lagSinceMs = nowMs;
    if (nowMs - match.lagSinceMs <= backlogPatienceMs) return;
    if (!viewer.watches()) return fail("this machine can't keep up with the game speed");
    messages.postNotice("SPEED TOO HIGH -- SPECTATOR LAGGING", 2);
    match.lagSinceMs = nowMs;
}

}  // namespace vh::client
