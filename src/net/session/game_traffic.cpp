/*
 * Carries a running game between the match and the server. Bundles come in by tick, are recorded
 * and then held in `bundles` until takeBundle() moves them out; `bundleBytes` is kept in step on
 * both sides. begin() has to come before a game's first bundle, because it clears the news, the
 * tick counter and the recording. In the other direction, commands, orders, checks and progress
 * are written into messages and queued on the line, which the two progress reports also flush.
 * Each arriving bundle also feeds the measure of how unevenly the server delivers.
 */
#include "net/session/game_traffic.h"

#include <algorithm>

namespace vh::net {

namespace {

constexpr float longestReportedRttMs = 60000;
// This is 12 ms per second, so even the highest jitter of 500 ms fades away in about 42 seconds.
constexpr float jitterDecayPerMs = 0.012F;
// One long gap is an accident of the other side. It must not cost its whole length for minutes.
constexpr float mostLateMs = 500;
// What the match takes out in every frame piles up while a World is being built.
constexpr std::size_t mostDroppedInputs = 4096;
// Replays of more cannot be loaded. Checks need the rest.
constexpr std::size_t mostRecorded = maxReplayBytes / 16 * 15;

}  // namespace

void GameTraffic::reportLoadProgress(int percent) {
    // Without a seat there is no loading of ours to show.
    if (lobby.spectator || lobby.room.mySeat < 0) return;
    line.send(Msg::LoadProgress, std::array{static_cast<std::uint8_t>(std::clamp(percent, 0, 100))});
    line.flushNow();
}

void GameTraffic::reportLoaded(std::uint64_t gameplayHash, std::uint64_t mapDigest) {
    line.send(Msg::Loaded, written(LoadReport{gameplayHash, mapDigest}));
}

void GameTraffic::sendCommands(std::span<const Command> commands) {
    if (commands.empty()) return;
    Writer writer;
    writer.u32(static_cast<std::uint32_t>(commands.size()));
    for (const Command& command : commands) writer.cmd(command);
    line.send(Msg::Commands, writer.payload);
}

// An order goes out as a begin, its members in pieces and a commit, each led by the order's
// number. The commit repeats the member count and adds a digest of all members.
void GameTraffic::sendOrder(const SelectionOrder& order) {
    const auto sendStep = [&](Msg type, auto write) {
        Writer writer;
        writer.u32(order.number);
        write(writer);
        line.send(type, writer.payload);
    };
    const std::size_t count = order.members.size();
    const auto members = static_cast<std::uint32_t>(count);
    sendStep(Msg::OrderBegin, [&](Writer& writer) {
        put(writer, OrderHead{order.templateCommand, order.shape, members});
    });
    std::int32_t previous = -1;
    // The last piece takes what is left: at 100 members a message, 250 would go as 100, 100 and
    // 50. An order without members sends no piece at all.
    for (std::size_t first = 0; first < count; first += membersPerMessage)
        sendStep(Msg::OrderMembers, [&](Writer& writer) {
            putMembers(writer, &order.members[first], std::min(membersPerMessage, count - first), previous);
        });
    sendStep(Msg::OrderCommit, [&](Writer& writer) {
        put(writer, OrderEnd{members, orderDigest(order.members)});
    });
}

void GameTraffic::sendHash(std::uint32_t tick, std::uint64_t hash, std::uint64_t position) {
    // Recorded checks stay in strictly rising order. After tick 100, a second 100 or a 90 is still
    // sent, but not recorded.
    const bool isNew = recording.checks.empty() || tick > recording.checks.back().tick;
    if (isRecording && !lobby.spectator && isNew) recording.checks.push_back({tick, hash, position});
    line.send(Msg::StateHash, written(StateCheck{tick, hash}));
}

void GameTraffic::sendProgress(std::uint32_t tick) {
    // The cast cuts off the fraction, so the added half rounds: 41.6 becomes 42. The limit keeps
    // the value within what the cast can hold.
    const float delayMs = std::min(line.smoothedRttMs + 0.5F, longestReportedRttMs);
    // The map is sorted, so its last key is the newest tick held. A match at tick 100 that holds
    // bundles up to 104 reports 104.
    const std::uint32_t received = bundles.empty() ? tick : std::max(tick, bundles.rbegin()->first);
    line.send(Msg::Progress, written(ProgressReport{tick, static_cast<std::uint32_t>(delayMs), received}));
    line.flushNow();
}

bool GameTraffic::takeBundle(std::uint32_t tick, Bundle& out) {
    auto held = bundles.extract(tick);
    if (held.empty()) return false;
    // The size must be taken before the move empties the bundle, or the total would no longer
    // match what onBundle() added.
    bundleBytes -= memoryOf(held.mapped());
    out = std::move(held.mapped());
    return true;
}

void GameTraffic::begin(std::uint32_t gameSeed, std::uint32_t ticksPlayed) {
    // This resets all of GameNews, so it must come before the fields below are filled.
    forgetGame();
    seed = gameSeed;
    ticksAtStart = ticksPlayed;
    seatsAtStart = lobby.room.slots;
    watchStartPending = lobby.spectator;
    lastBundleMs = 0;
    // The first game only sets the flag. A later one calls out while the old recording is still
    // whole, as it is emptied just below.
    if (std::exchange(isRecording, true) && onNewGame) onNewGame();
    recording = {};
}

// Only what a replay would load is played: sound bundles, each tick once and in order.
void GameTraffic::onBundle(ByteView payload) {
    if (!line.isInGame()) return;
    Reader reader(payload);
    std::uint32_t tick = 0;
    Bundle bundle;
    if (!getBundle(reader, tick, bundle, true))
        return line.protocolViolation("the server sent a malformed tick");
    if (tick > nextTick)
        return line.protocolViolation("the server left out tick " + std::to_string(nextTick));
    // With `nextTick` at 7, a 9 is a violation, a 5 is a repeat to ignore, and 7 is taken.
    if (tick < nextTick) return;
    bundleBytes += memoryOf(bundle);
    if (bundleBytes > mostBundleBytes)
        return line.protocolViolation("the server sent more ticks than we can hold");
    // Once a bundle is left out for its size, `recording.ticks` stays behind and no later tick
    // matches. The recording is thus cut short but has no gap.
    if (recording.ticks == tick && recording.records.size() + payload.size() <= mostRecorded)
        recording.add(payload);
    bundles.emplace_hint(bundles.end(), nextTick++, std::move(bundle));
    noteArrival();
    line.state = SessionState::Playing;
}

// A bundle is late by as long as we are sure that it was not there: up to the poll before this one.
void GameTraffic::noteArrival() {
    const std::uint64_t before = std::exchange(lastBundleMs, line.now);
    // Zero means that there is no earlier arrival to measure from, or that the gap was excused.
    if (before == 0) return;
    // A tick lasts 333 ms at speed 1 and about 67 ms at speed 5. The lower bound avoids a division
    // by zero.
    const float tickMs = 1000.0F / (3.0F * std::max<float>(lobby.room.options.speed, 1));
    // At speed 5, with the last bundle at 1000 and the previous poll at 1100, the new one is 100 -
    // 67 = 33 ms late. The comparison also keeps the unsigned subtraction from wrapping.
    const float lateMs = before < line.previousPollMs
                             ? std::min(static_cast<float>(line.previousPollMs - before) - tickMs, mostLateMs)
                             : 0;
    // Jitter rises at once and sinks slowly: 40 ms is down to 28 after a second without lateness.
    arrivalJitterMs =
        std::max({arrivalJitterMs - jitterDecayPerMs * static_cast<float>(line.now - before), lateMs, 0.0F});
}

void GameTraffic::onSeatEvent(Reader& reader) {
    const auto [seat, event, value] = read<SeatNews>(reader);
    // The seat indexes the arrays below, so it is checked first.
    if (!reader.ok || seat >= seatCount) return;
    if (event == SeatEvent::Loaded) seatLoaded[seat] = true;
    if (event == SeatEvent::Loading) seatProgress[seat] = static_cast<std::uint8_t>(std::min(value, 100U));
}

void GameTraffic::onPause(bool begins) {
    paused = begins;
    // Both the start and the end of a pause break the rhythm of arrivals.
    excuseGap();
}

void GameTraffic::onDesync(Reader& reader) {
    const auto news = read<DesyncNews>(reader);
    desynced = true;
    desyncText = news.text + " (tick " + std::to_string(news.tick) + ")";
}

void GameTraffic::onMissionOutcome(Reader& reader) {
    // The byte is read as signed, so 255 becomes -1, a defeat. An empty message changes nothing.
    if (reader.left() > 0) missionOutcome = static_cast<std::int8_t>(reader.u8());
}

void GameTraffic::onInputDropped(Reader& reader) {
    const auto dropped = read<DroppedInput>(reader);
    // When the list is full, the oldest entries stay and new ones are discarded.
    if (reader.ok && droppedInputs.size() < mostDroppedInputs) droppedInputs.push_back(dropped);
}

void GameTraffic::onGameOver(Reader& reader) {
    const auto over = read<GameOver>(reader);
    if (!reader.ok) return;
    gameOver = true;
    gameOverTick = over.tick;
    winningTeam = over.winner == noWinner ? -1 : over.winner;
}

}  // namespace vh::net
