#pragma once

#include "net/wire/bundle.h"

// A replay file is its header, the number of ticks, a record for each tick (a 32-bit length and the bundle as
// the server sent it), the number of checks, and the checks. It holds no state of the World.
namespace vh::net {

constexpr std::string_view replayExtension = ".vhrep";
constexpr std::uint64_t maxReplayBytes = 512 << 20;
constexpr std::uint32_t unfinishedTickCount = 0xFFFFFFFF;  // in the file of a running recording

// What the recording side computed for a tick. Playback compares it.
struct ReplayCheck {
    std::uint32_t tick = 0;
    std::uint64_t stateHash = 0;
    std::uint64_t posDigest = 0;  // 0 when none was taken
    bool operator==(const ReplayCheck&) const = default;
};
constexpr std::size_t replayCheckSize = 20;

// A match as far as it has come, with its ticks already in the form of the file.
struct Recording {
    Bytes records;
    std::uint32_t ticks = 0;
    std::vector<ReplayCheck> checks;  // in the order of their ticks

    void add(ByteView bundle);
};

void putCheck(Writer& writer, const ReplayCheck& check);
ReplayCheck getCheck(Reader& reader);
// Their number and then the checks, as a replay ends.
Bytes checksSection(std::span<const ReplayCheck> checks);

// Passes the magic bytes. False when they are not there.
bool getReplayMagic(Reader& reader);

// Goes through the tick records of a file that nobody has checked, from tick 0 on.
class TickScanner {
  public:
    TickScanner(ByteView file, std::size_t firstRecord) : bytes(file), at(firstRecord) {}

    // Steps over the next record if it is whole, sound and of the next tick.
    bool next();

    std::uint32_t ticks() const { return passed; }
    std::size_t offset() const { return at; }  // of what follows the records passed

  private:
    ByteView bytes;
    std::size_t at;
    std::uint32_t passed = 0;
    Bundle scratch;
};

}  // namespace vh::net
