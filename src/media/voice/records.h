#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <functional>
#include <string>

// A spurt is an unbroken stretch of talk: it runs from a packet with `talkStart` to a marker with `talkEnd`.
namespace vh::voice {

constexpr std::uint8_t talkStart = 1, talkEnd = 2;
constexpr int playerSlots = 10;
constexpr std::uint8_t noSlot = 255;

// What the player has chosen. An empty device name means the system's default.
struct Config {
    bool enabled = false;
    bool micEnabled = true;
    bool activation = false;   // loudness opens the microphone, not a key
    int activationLevel = 15;  // percent of full scale
    int micGain = 100;         // percent, up to 400
    int outVolume = 100;       // percent
    std::string micName = {}, outName = {};

    bool operator==(const Config&) const = default;
};

// One packet to send.
struct Frame {
    std::uint16_t seq = 0;
    std::uint8_t kind = 0;  // talkStart, talkEnd or neither; these are also the bits on the wire
    Bytes data = {};        // empty for talkEnd
};
using OnFrame = std::function<void(const Frame&)>;

// One packet that has arrived. A stranger chooses all of it but `from` and `slot`.
struct Incoming {
    std::uint32_t from = 0;
    std::uint8_t slot = noSlot;  // from playerSlots on it means a spectator
    std::uint16_t seq = 0;
    std::uint8_t flags = 0;
    std::string name = {};
    Bytes data = {};
};

struct Speaker {
    std::uint32_t from = 0;
    std::uint8_t slot = noSlot;
    std::string name;
};

struct Stats {
    std::uint64_t framesSent = 0;  // without end markers
    std::uint64_t packetsDecoded = 0, framesRebuilt = 0, framesConcealed = 0;
};

}  // namespace vh::voice
