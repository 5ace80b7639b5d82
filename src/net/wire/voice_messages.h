#pragma once

#include "net/wire/room.h"

// Speech on its way through the server. VoiceListen is one byte: 1 for a client that wants to hear it.
namespace vh::net {

namespace voice_flag {
constexpr std::uint8_t first = 1;       // of a talk
constexpr std::uint8_t end = 2;         // of a talk; such a packet has no data
constexpr std::uint8_t named = 4;       // from the server: the talker's name is there
constexpr std::uint8_t toWatchers = 8;  // to the server
}  // namespace voice_flag

constexpr std::size_t maxVoiceBytes = 400;

// VoiceUp
struct VoicePacket {
    std::uint16_t seq = 0;
    std::uint16_t targets = 0;  // a bit for each seat
    std::uint8_t flags = 0;
    Bytes data;

    static void fields(auto& m, auto& visit) { visit(m.seq, m.targets, m.flags, m.data); }
};

// VoiceDown
struct VoiceFrame {
    std::uint32_t talker = 0;  // client id
    std::uint8_t seat = watcherSeat;
    std::uint16_t seq = 0;
    std::uint8_t flags = 0;
    std::string name;
    Bytes data;

    static void fields(auto& m, auto& visit) {
        visit(m.talker, m.seat, m.seq, m.flags, m.data);
        if (m.flags & voice_flag::named) visit(m.name);
    }
};

}  // namespace vh::net
