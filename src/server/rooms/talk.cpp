#include "server/rooms/talk.h"

#include "base/report.h"
#include "net/wire/voice_messages.h"
#include "server/rooms/publish.h"

#include <algorithm>
#include <cinttypes>

namespace vh::srv {

namespace {

namespace voice_flag = net::voice_flag;

struct Audience {
    std::uint16_t seats = 0;  // one bit for each
    bool watchers = false;
};

bool hears(const Request& request, const Member& listener, Audience audience) {
    if (!request.room.game) return true;
    if (request.from.isWatcher()) return false;
    return listener.isWatcher() ? audience.watchers : (audience.seats >> listener.seat & 1) != 0;
}

// Only the end of a talk has no data, and only the server names the talker.
bool isSound(const net::VoicePacket& packet) {
    const int flags = packet.flags & ~voice_flag::toWatchers;
    return packet.data.size() <= net::maxVoiceBytes &&
           (packet.data.empty() ? flags == voice_flag::end : flags <= voice_flag::first);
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
net::VoiceFrame relayed(Member& talker, net::VoicePacket packet) {
    constexpr std::uint32_t framesPerName = 25;
    const bool named = talker.voice.relayed++ % framesPerName == 0 || (packet.flags & voice_flag::first);
    const int flags = (packet.flags & ~voice_flag::toWatchers) | (named ? voice_flag::named : 0);
    return {talker.peer.id,   talker.seatOnWire(),   packet.seq, static_cast<std::uint8_t>(flags),
            talker.peer.name, std::move(packet.data)};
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
    const auto [text, seats, toWatchers] = net::read<net::ChatRequest>(reader);
    if (!reader.ok || text.size() > longest) return;
    const Audience audience{seats, toWatchers};
    const Bytes line = written(net::ChatMessage{request.from.peer.name, text});
    for (Member& listener : request.room.members)
        if (hears(request, listener, audience)) listener.peer.send(net::Msg::Chat, line);
}

void relayVoice(const Request& request) {
    constexpr std::uint64_t messagesPerSecond = 300;
    Member& talker = request.from;
    auto packet = net::readWhole<net::VoicePacket>(request.payload);
    if (!packet || !isSound(*packet)) return talker.peer.close("invalid voice message");
    if (!talker.peer.usage.voiceMessages.take(request.now, messagesPerSecond))
        return talker.peer.close("voice rate exceeded");
    const bool hasAudio = !packet->data.empty();
    if (hasAudio ? !takeAudioBudget(request, packet->data.size()) : !talker.voice.talking) return;
    talker.voice.talking = hasAudio;

    const Audience audience{packet->targets, (packet->flags & voice_flag::toWatchers) != 0};
    const Bytes message = written(relayed(talker, std::move(*packet)));
    for (Member& listener : request.room.members) {
        if (&listener == &talker || !listener.peer.listensToVoice || listener.nextLogTick) continue;
        if (hears(request, listener, audience) && (!request.room.game || keepsUp(request, listener)))
            listener.peer.conn.sendLow(net::Msg::VoiceDown, message);
    }
}

void setVoiceListen(Peer& peer, ByteView payload) {
    if (peer.state < PeerState::Lobby) return;
    if (payload.size() != 1 || payload[0] > 1) return peer.close("invalid voice message");
    peer.listensToVoice = payload[0] != 0;
}

}  // namespace vh::srv
