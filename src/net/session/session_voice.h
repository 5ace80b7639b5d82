#pragma once

#include "net/session/session_room.h"

namespace vh::net {

namespace voice_flag {
constexpr std::uint8_t first = 1;       // of a talk
constexpr std::uint8_t end = 2;         // of a talk; such a packet has no data
constexpr std::uint8_t named = 4;       // received packets: the talker's name is there
constexpr std::uint8_t toWatchers = 8;  // sent packets
}  // namespace voice_flag

constexpr std::size_t maxVoiceBytes = 400;

struct VoiceFrame {
    std::uint32_t talker = 0;  // client id
    std::uint8_t seat = watcherSeat;
    std::uint16_t seq = 0;
    std::uint8_t flags = 0;
    std::string name;
    Bytes data;
};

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
    struct PacketHead {
        std::uint16_t seq = 0, targets = 0;
        std::uint8_t flags = 0;
    };

    // What ends with the connection.
    struct Link {
        bool listenSent = false;
        bool isOverBudget = false;  // by the last pong
        std::optional<std::uint64_t> heldUntilMs;
        std::optional<PacketHead> openTalk;  // the last packet of a talk that has not ended
        bool restartsTalk = false;
    };

    ServerLine& line;
    const SessionRoom& lobby;
    Link link;
    bool wantsToListen = false;
    std::optional<std::uint64_t> lastSpokeMs;
    std::uint64_t lastHoldMs = 0;
    unsigned holdLevel = 0;  // holds that have followed each other

    static Bytes packet(PacketHead head, ByteView data);
    bool isTalking() const;
    bool isLate(std::uint64_t pingSentMs) const;
    void pace();
    void hold();
};

}  // namespace vh::net
