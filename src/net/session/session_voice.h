#pragma once

#include "net/session/session_room.h"
#include "net/wire/voice_messages.h"

namespace vh::net {

// Carries speech between the voice engine and the server. The game comes first: when pings show that talking
// delays it, our voice is held back, for 5 seconds at first and for up to a minute if that happens again and
// again.
class SessionVoice {
  public:
    std::deque<VoiceFrame> voiceQueue;  // the newest 512 that the engine has not taken

    SessionVoice(ServerLine& serverLine, const SessionRoom& sessionRoom)
        : line(serverLine), lobby(sessionRoom) {}

    void setVoiceListen(bool listen);
    // `targets` has a bit for each seat. A packet that the server would refuse is dropped.
    void sendVoice(std::uint16_t seq, std::uint16_t targets, std::uint8_t flags, ByteView data);

    bool voiceHeld() const { return link.heldUntilMs.has_value(); }
    // How much longer than the shortest round trip a ping may take: four ticks, and at least 100 ms.
    std::uint64_t voiceSlackMs() const;

    // The rest is for MpClient.
    void restart();
    void step();
    void onPong(std::uint64_t pingSentMs);
    void onVoice(Reader& reader);

  private:
    // What ends with the connection.
    struct Link {
        bool listenSent = false;
        bool isOverBudget = false;  // by the last pong
        std::optional<std::uint64_t> heldUntilMs;
        std::optional<VoicePacket> openTalk;  // the last packet of an unfinished talk, without its data
        bool restartsTalk = false;
    };

    ServerLine& line;
    const SessionRoom& lobby;
    Link link;
    bool wantsToListen = false;
    std::optional<std::uint64_t> lastSpokeMs;
    std::uint64_t lastHoldMs = 0;
    unsigned holdLevel = 0;  // holds that have followed each other

    bool isTalking() const;
    bool isLate(std::uint64_t pingSentMs) const;
    void pace();
    void hold();
};

}  // namespace vh::net
