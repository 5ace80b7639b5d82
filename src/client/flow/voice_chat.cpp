#include "client/flow/voice_chat.h"

#include "client/view/viewer.h"
#include "media/voice/voice_engine.h"
#include "net/session/mp_client.h"
#include "ui/settings/hotkeys.h"
#include "ui/settings/settings.h"

#include <utility>

namespace vh::client {

static_assert(voice::talkStart == net::voice_flag::first && voice::talkEnd == net::voice_flag::end);

VoiceChat::~VoiceChat() {
    parts.engine.setMonitoring(false);
    parts.engine.update(false, false, {});
}

bool VoiceChat::key(const SDL_Event& event, bool keysTaken) {
    if (parts.settings.voiceActivation) return false;
    if (event.type == SDL_KEYUP)
        return event.key.keysym.sym == parts.hotkeys.chord(Act::PushToTalk).key &&
               std::exchange(pushToTalkHeld, false);
    if (event.type != SDL_KEYDOWN ||
        !parts.hotkeys.pushToTalkPress(event.key.keysym.sym, event.key.keysym.mod))
        return false;
    if (event.key.repeat) return pushToTalkHeld;
    if (!mayTalk() || keysTaken) return false;
    return pushToTalkHeld = true;
}

void VoiceChat::pump(bool keyStillDown) {
    receive();
    const bool activation = parts.settings.voiceActivation;
    pushToTalkHeld = pushToTalkHeld && keyStillDown && mayTalk() && !activation;

    const Diplomacy& diplomacy = parts.viewer.diplomacy;
    const bool playing = parts.session.state() == net::SessionState::Playing;
    for (int seat = 0; seat < seatCount; ++seat)
        parts.engine.setPlayerVolume(seat, playing ? diplomacy.voiceVolumes[seat] : 100);

    const std::uint8_t reach = diplomacy.voiceToSpectators ? net::voice_flag::toWatchers : 0;
    parts.engine.update(inRoom(), activation ? mayTalk() : pushToTalkHeld, [&](const voice::Frame& frame) {
        parts.session.voice.sendVoice(frame.seq, diplomacy.voiceTargets, frame.kind | reach, frame.data);
    });
}

bool VoiceChat::listening() const { return parts.engine.enabled() && inRoom(); }

bool VoiceChat::talksInVain() const { return pushToTalkHeld && !parts.settings.voiceMicEnabled; }

bool VoiceChat::talksToNobody() const {
    const Diplomacy& chosen = parts.viewer.diplomacy;
    const unsigned others = chosen.humanSeats & ~(1u << parts.viewer.localPlayer);
    return parts.session.state() == net::SessionState::Playing && !chosen.voiceToSpectators &&
           (chosen.voiceTargets & others) == 0;
}

std::string VoiceChat::recipientsKey() const { return chordName(parts.hotkeys.chord(Act::Diplomacy)); }

bool VoiceChat::inRoom() const {
    using enum net::SessionState;
    const Viewer& viewer = parts.viewer;
    if (viewer.replaying || viewer.benchmarkMode || viewer.singlePlayer || !viewer.missionSpec.empty())
        return false;
    const net::SessionState state = parts.session.state();
    return state == InRoom || state == Starting || state == Playing;
}

bool VoiceChat::mayTalk() const {
    return listening() && !parts.viewer.watches() && isSeat(parts.session.room().mySeat);
}

void VoiceChat::receive() {
    net::SessionVoice& line = parts.session.voice;
    line.setVoiceListen(listening());
    for (net::VoiceFrame& frame : line.voiceQueue)
        parts.engine.push(
            {frame.talker, frame.seat, frame.seq, frame.flags, std::move(frame.name), std::move(frame.data)});
    line.voiceQueue.clear();
}

}  // namespace vh::client
