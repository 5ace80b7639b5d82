/*
 * Sends our speech at low priority, queues the speech that arrives, and judges from ping times
 * whether talking slows the connection. step() sends the listening wish and keeps pings going, and
 * both it and onPong() lead to pace(), which starts or ends a hold. During a hold sendVoice()
 * still notes that the player speaks but sends nothing. State in `link` belongs to one connection;
 * the rest outlives a reconnect.
 */
#include "net/session/session_voice.h"

#include <algorithm>

namespace vh::net {

namespace {

constexpr std::size_t queuedPackets = 512;
constexpr std::uint64_t talkingMs = 1000;
constexpr std::uint64_t talkerPingMs = 250, listenerPingMs = 2000;
constexpr std::uint64_t leastSlackMs = 100;
constexpr std::uint64_t firstHoldMs = 5000, longestHoldMs = 60000, holdMemoryMs = 120000;
constexpr unsigned mostDoublings = 4;

// An end packet has no data and cannot also be a first one; a packet of any other kind must have
// data.
bool isSound(std::uint8_t flags, ByteView data) {
    const bool ends = flags & voice_flag::end;
    return data.size() <= maxVoiceBytes && ends == data.empty() && !(ends && flags & voice_flag::first);
}

}  // namespace

void SessionVoice::setVoiceListen(bool listen) {
    wantsToListen = listen;
    if (!listen) voiceQueue.clear();
}

void SessionVoice::sendVoice(std::uint16_t seq, std::uint16_t targets, std::uint8_t flags, ByteView data) {
    if (!line.isInRoomOrGame() || !isSound(flags, data)) return;
    const bool isSpeech = !data.empty();
    // Noted before the check for a hold, so that a player who talks on through it still counts as
    // talking and keeps the fast pings.
    if (isSpeech) lastSpokeMs = line.now;
    if (voiceHeld()) return;
    VoicePacket packet{seq, targets, flags, {}};
    if (std::exchange(link.restartsTalk, false) && isSpeech) packet.flags |= voice_flag::first;
    // Copied before the data goes in, so that hold() has the number, targets and flags with which
    // to close the talk.
    link.openTalk = isSpeech ? std::optional(packet) : std::nullopt;
    packet.data.assign(data.begin(), data.end());
    line.conn.sendLow(Msg::VoiceUp, written(packet));
    line.flushNow();
}

std::uint64_t SessionVoice::voiceSlackMs() const {
    const std::uint64_t ticksInTenSeconds = 30 * std::max<std::uint64_t>(lobby.room.options.speed, 1);
    // At speed 1 there are 30 ticks in ten seconds, so four take 40000 / 30 = 1333 ms. At speed 14
    // they take 95 ms, and the floor of 100 applies.
    return std::max(4 * 10000 / ticksInTenSeconds, leastSlackMs);
}

// The hold level stays, so a reconnect does not bring the next hold back to five seconds.
void SessionVoice::restart() {
    voiceQueue.clear();
    link = {};
}

bool SessionVoice::isTalking() const {
    return line.isInRoomOrGame() && lastSpokeMs && line.now - *lastSpokeMs < talkingMs;
}

// Measured up to the last poll that found nothing to read: a pong that waited for a slow frame was not late.
bool SessionVoice::isLate(std::uint64_t pingSentMs) const {
    return line.minRttMs && line.lastDrainMs > pingSentMs + *line.minRttMs + voiceSlackMs();
}

void SessionVoice::step() {
    // The state is tested first, so during the handshake the exchange does not run and the wish
    // stays unsent until later.
    if (line.state != SessionState::Handshake &&
        std::exchange(link.listenSent, wantsToListen) != wantsToListen)
        line.send(Msg::VoiceListen, std::array<std::uint8_t, 1>{wantsToListen});
    if (isTalking()) line.pingEvery(talkerPingMs);
    else if (wantsToListen && line.isInRoomOrGame()) line.pingEvery(listenerPingMs);
    pace();
}

void SessionVoice::onPong(std::uint64_t pingSentMs) {
    link.isOverBudget = isLate(pingSentMs);
    pace();
}

void SessionVoice::pace() {
    // A ping still without its pong counts too, so a stall shows before the answer comes.
    const auto unanswered = line.oldestPing();
    if (link.isOverBudget || (unanswered && isLate(*unanswered))) {
        // While pings are late a running hold is not lifted, even past its time.
        if (!voiceHeld() && isTalking()) hold();
    } else if (voiceHeld() && line.now >= *link.heldUntilMs) {
        link.heldUntilMs.reset();
    }
}

void SessionVoice::hold() {
    // The gap runs from the start of the previous hold. Holds that follow closely last 5, 10, 20,
    // 40 and then 60 seconds, as 80 is cut to the limit.
    if (line.now - std::exchange(lastHoldMs, line.now) > holdMemoryMs) holdLevel = 0;
    link.heldUntilMs =
        line.now + std::min(firstHoldMs << std::min(holdLevel++, mostDoublings), longestHoldMs);
    line.conn.dropLow();
    if (!link.openTalk) return;

    // The listeners are told on the queue that drops nothing, or they would wait for the rest.
    VoicePacket closing = *std::exchange(link.openTalk, std::nullopt);
    ++closing.seq;
    closing.flags = (closing.flags & voice_flag::toWatchers) | voice_flag::end;
    line.send(Msg::VoiceUp, written(closing));
    link.restartsTalk = true;
}

void SessionVoice::onVoice(Reader& reader) {
    VoiceFrame frame = read<VoiceFrame>(reader);
    if (!reader.ok || frame.data.size() > maxVoiceBytes || !wantsToListen) return;
    if (voiceQueue.size() >= queuedPackets) voiceQueue.pop_front();
    voiceQueue.push_back(std::move(frame));
}

}  // namespace vh::net
