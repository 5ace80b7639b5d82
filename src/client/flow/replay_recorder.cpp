/*
 * Copies the session's recording into a replay file while the match runs. `wanted` names the match
 * to be recorded and `writer` exists while its file is open, so a match can be wanted for a while
 * without a file. begin sets the first and tries to open the second; pump then retries, appends,
 * flushes and syncs by its own timers. A new game, or the destructor, drains what the session
 * holds and closes the file.
 */
#include "client/flow/replay_recorder.h"

#include "base/files.h"
#include "base/report.h"
#include "net/session/mp_client.h"

#include <ctime>

namespace vh::client {

namespace {

constexpr std::uint64_t retryMs = 5000, flushMs = 1000, syncMs = 10000;
constexpr std::size_t flushBytes = 65536;

}  // namespace

ReplayRecorder::ReplayRecorder(net::MpClient& client, std::filesystem::path replayFolder)
    : session(client), folder(std::move(replayFolder)) {
    // The callback holds `this`, so the destructor has to take it back. A game with the same id
    // and seed leaves the file open.
    session.game.onNewGame = [this] {
        if (!isOfThisGame()) drainAndFinish();
    };
}

ReplayRecorder::~ReplayRecorder() {
    drainAndFinish();
    session.game.onNewGame = nullptr;
}

bool ReplayRecorder::isOfThisGame() const {
    return wanted && wanted->gameId == session.room().gameId && wanted->seed == session.game.seed;
}

void ReplayRecorder::begin(std::uint64_t gameplayDigest, std::uint64_t nowMs) {
    if (isOfThisGame()) return;
    finish();
    // `wanted` stays empty for a benchmark, so pump does nothing.
    if (session.room().options.benchmark != 0) return;
    wanted = {session.room().gameId, session.game.seed, net::clientReplayHeader(session, gameplayDigest)};
    tryOpen(Failures::Told, nowMs);
}

void ReplayRecorder::tryOpen(Failures failures, std::uint64_t nowMs) {
    // Set before the attempt, so a missing folder waits as well: after a failure at 12000 the next
    // try comes at 17000.
    retryAtMs = nowMs + retryMs;
    if (folder.empty()) {
        if (failures == Failures::Told) logLine("replay: no replay folder yet; will keep trying");
        return;
    }
    if (!writer.emplace().open(folder, wanted->header, wanted->gameId,
                               static_cast<std::uint64_t>(std::time(nullptr)))) {
        if (failures == Failures::Told)
            logLine("replay: cannot record yet (%s); will keep trying", writer->error().c_str());
        // The writer had to exist for open and its error text. It goes again because the other
        // methods take its presence for an open file.
        return writer.reset();
    }
    logLine("replay: recording to %s", utf8(writer->path()).c_str());
    lastFlushMs = lastSyncMs = nowMs;
}

void ReplayRecorder::flush(std::uint64_t nowMs) {
    lastFlushMs = nowMs;
    // Comparing the state before and after logs a change once, not at each failed attempt.
    const bool wasFailing = writer->failed();
    if (!writer->flush()) {
        if (!wasFailing) logLine("replay: %s; will keep trying", writer->error().c_str());
    } else if (wasFailing && !writer->failed()) {
        logLine("replay: writing %s again", utf8(writer->path()).c_str());
    }
}

void ReplayRecorder::pump(std::uint64_t nowMs) {
    if (wanted && !writer && nowMs >= retryAtMs) tryOpen(Failures::Silent, nowMs);
    if (!writer) return;
    writer->append(session.game.recording);
    const std::size_t pending = writer->pendingBytes();
    // Without pending bytes nothing is overdue, however long the last flush is past.
    const bool overdue = pending != 0 && nowMs - lastFlushMs >= flushMs;
    // A full disk is asked once a second, however much has piled up.
    if (overdue || (pending >= flushBytes && !writer->failed())) flush(nowMs);
    if (nowMs - lastSyncMs < syncMs) return;
    writer->syncAsync();
    lastSyncMs = nowMs;
}

bool ReplayRecorder::saveResult(std::uint32_t played, bool watching, std::uint64_t nowMs) {
    if (!writer) return false;
    writer->append(session.game.recording);
    flush(nowMs);
    writer->syncAsync();
    lastSyncMs = nowMs;
    if (session.game.gameOver) {
        logLine(
            "replay: result at tick %u, %u ticks recorded; the server ended the game after %u "
            "ticks, and the recording ends there",
            played, writer->ticks(), session.game.gameOverTick);
    } else {
        logLine("replay: result at tick %u, %u ticks recorded; recording continues%s", played,
                writer->ticks(), watching ? " while the game does" : "");
    }
    return !writer->failed();
}

void ReplayRecorder::drainAndFinish() {
    // The last chance for a match whose file could not be opened yet. The time 0 does no harm,
    // since finish drops `wanted` and the writer right after, and the next successful open sets
    // the timers anew.
    if (wanted && !writer) tryOpen(Failures::Silent, 0);
    if (writer) writer->append(session.game.recording);
    finish();
}

void ReplayRecorder::finish() {
    wanted.reset();
    if (!writer) return;
    // Read before the writer finishes, for the messages below. If no path comes back and no tick
    // was recorded, nothing is logged.
    const std::uint32_t ticks = writer->ticks();
    if (const std::filesystem::path written = writer->finish(); !written.empty()) {
        logLine("replay: wrote %s (%u ticks)", utf8(written).c_str(), ticks);
    } else if (ticks > 0) {
        logLine("replay: could not finish %s (%s); it is completed at the next start",
                utf8(writer->path()).c_str(), writer->error().c_str());
    }
    writer.reset();
}

}  // namespace vh::client
