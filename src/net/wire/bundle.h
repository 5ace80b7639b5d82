#pragma once

#include "net/wire/command.h"

#include <cstdint>
#include <vector>

namespace vh::net {

enum class EventKind : std::uint8_t {
    OutOfGame = 1,
    Left = 2,
    AiTookOver = 4,
};

// Something that happened to a seat.
struct Event {
    EventKind kind = EventKind::OutOfGame;
    std::uint8_t player = 0;
    bool operator==(const Event&) const = default;
};

// All that changes a match in one tick, in the order in which it is applied: commands, then events. The very
// bytes that the server sends are what its log and a replay keep.
struct Bundle {
    std::vector<Command> commands;
    std::vector<Event> events;
};

// The bytes that a bundle takes in a list of them.
std::size_t memoryOf(const Bundle& bundle);

// Whether a command may stand in a bundle that is read strictly.
bool isSound(const Command& command);

void putBundle(Writer& writer, std::uint32_t tick, const std::vector<Command>& commands,
               const std::vector<Event>& events);

// False: discard `out`. Strict is for stored bundles, which nobody has checked: every value must be one that
// a server could have sent, and nothing may follow.
bool getBundle(Reader& reader, std::uint32_t& tick, Bundle& out, bool strict);

}  // namespace vh::net
