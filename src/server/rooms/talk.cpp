#include "server/rooms/talk.h"

#include "base/report.h"
#include "server/rooms/publish.h"

#include <algorithm>
#include <cinttypes>

namespace vh::srv {

namespace {

struct Audience {
    std::uint16_t seats = 0;  // one bit for each
    bool watchers = false;
};

bool hears(const Request& request, const Member& listener, Audience audience) {
    if (!request.room.game) return true;
    if (request.from.isWatcher()) return false;
    return listener.isWatcher() ? audience.watchers : (audience.seats >> listener.seat & 1) != 0;
}

enum VoiceFlag : std::uint8_t { burstBegins = 1, burstEnds = 2, nameFollows = 4, forWatchers = 8 };

struct VoiceFrame {
    std::uint16_t sequence = 0;
    Audience audience;
    std::uint8_t flags = 0;
    ByteView audio;  // empty at the end of a burst
};

std::optional<VoiceFrame> readVoice(ByteView payload) {
    constexpr std::size_t longestAudio = 400;
    net::Reader reader(payload);
    VoiceFrame frame;
    frame.sequence = reader.u16();
    frame.audience.seats = reader.u16();
    const std::uint8_t flags = reader.u8();
    frame.audience.watchers = flags & forWatchers;
    frame.flags = flags & ~forWatchers;
    frame.audio = reader.raw(reader.u16());
    const bool flagsFit = frame.audio.empty() ? frame.flags == burstEnds : frame.flags <= burstBegins;
    if (!isReadWhole(reader) || frame.audio.size() > longestAudio || !flagsFit) return {};
    return frame;
}

bool takeAudioBudget(const Request& request, std::size_t bytes) {
    constexpr std::uint64_t framesPerSecond = 60, bytesPerSecond = 16000;
    Peer& peer = request.from.peer;
    Usage& usage = peer.usage;
    if (usage.voiceFrames.take(request.now, framesPerSecond) &&
        usage.voiceBytes.take(request.now, bytesPerSecond, bytes))
        return request.peers.budgets.takeVoiceFrame(request.now);
    ++usage.droppedVoice;
    if (request.peers.logLimiter.allows(request.now, usage.voiceLine))
        logLine("game %u: client %u voice over budget (%" PRIu64 " frames dropped)", request.room.id, peer.id,
                usage.droppedVoice);
    return false;
}

// The talker's name goes with the first frame of a burst, and now and then for those who missed that.
net::Writer relayed(Member& talker, const VoiceFrame& frame) {
    constexpr std::uint32_t framesPerName = 25;
    const bool named = talker.voice.relayed++ % framesPerName == 0 || (frame.flags & burstBegins);
    net::Writer message;
    message.u32(talker.peer.id);
    message.u8(talker.seatOnWire());
    message.u16(frame.sequence);
    message.u8(frame.flags | (named ? nameFollows : 0));
    message.bytes(frame.audio);
    if (named) message.str(talker.peer.name);
    return message;
}

Micros pauseVoice(Voice& voice, Time now) {
    if (!voice.pausedAt || now - *voice.pausedAt > 2min) voice.strikes = 0;
    const Micros pause = std::min<Micros>(5s * (1 << std::min(voice.strikes++, 4U)), 1min);
    voice.paused = true;
    voice.pausedAt = now;
    voice.resumesAt = now + pause;
    return pause;
}

// Voice stops for a listener that has used three quarters of its lead, and comes back at one half.
bool keepsUp(const Request& request, Member& listener) {
    const Room& room = request.room;
    const Progress& progress = listener.progress;
    const std::uint64_t lead =
        progress.delayMs ? leadFor(*progress.delayMs, room.options.speed) : progress.lead;
    const std::uint64_t lag = room.game->tick() - std::max(progress.simulated, progress.received);
    Voice& voice = listener.voice;
    if (voice.paused) {
        voice.paused = request.now < voice.resumesAt || 2 * lag > lead;
    } else if (4 * lag > 3 * lead) {
        const Micros pause = pauseVoice(voice, request.now);
        listener.peer.conn.dropLow();
        if (request.peers.logLimiter.allows(request.now))
            logLine("game %u: client %u lags %" PRIu64 " ticks (lead %" PRIu64 "): voice to it paused %lld s",
                    room.id, listener.peer.id, lag, lead, wholeSeconds(pause));
    }
    return !voice.paused;
}

}  // namespace

void relayChat(const Request& request) {
    constexpr std::size_t longest = 512;
    net::Reader reader(request.payload);
    const std::string text = reader.str();
    const Audience audience{reader.u16(), reader.u8() != 0};
    if (!reader.ok || text.size() > longest) return;
    const net::Writer line = chatLine(request.from.peer.name, text);
    for (Member& listener : request.room.members)
        if (hears(request, listener, audience)) listener.peer.send(net::Msg::Chat, line);
}

void relayVoice(const Request& request) {
    constexpr std::uint64_t messagesPerSecond = 300;
    Member& talker = request.from;
    const std::optional<VoiceFrame> frame = readVoice(request.payload);
    if (!frame) return talker.peer.close("invalid voice message");
    if (!talker.peer.usage.voiceMessages.take(request.now, messagesPerSecond))
        return talker.peer.close("voice rate exceeded");
    const bool hasAudio = !frame->audio.empty();
    if (hasAudio ? !takeAudioBudget(request, frame->audio.size()) : !talker.voice.talking) return;
    talker.voice.talking = hasAudio;

    const net::Writer message = relayed(talker, *frame);
    for (Member& listener : request.room.members) {
        if (&listener == &talker || !listener.peer.listensToVoice || listener.nextLogTick) continue;
        if (hears(request, listener, frame->audience) && (!request.room.game || keepsUp(request, listener)))
            listener.peer.conn.sendLow(net::Msg::VoiceDown, message.payload);
    }
}

void setVoiceListen(Peer& peer, ByteView payload) {
    if (peer.state < PeerState::Lobby) return;
    if (payload.size() != 1 || payload[0] > 1) return peer.close("invalid voice message");
    peer.listensToVoice = payload[0] != 0;
}

}  // namespace vh::srv
