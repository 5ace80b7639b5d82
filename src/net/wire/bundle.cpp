/*
 * Writes and reads what changes a match in one tick: the tick number, a counted list of commands
 * and a counted list of events. putBundle() and getBundle() must agree on that order byte for
 * byte. Strict reading also puts each command and event through isSound(); loose reading checks
 * only that the bytes can be decoded.
 */
#include "net/wire/bundle.h"

#include <algorithm>
#include <cmath>

namespace vh::net {

namespace {

constexpr std::size_t eventSize = 2;
constexpr std::uint32_t mostTrained = 10;

bool isSound(const Event& event) {
    const bool isKnown = event.kind == EventKind::OutOfGame || event.kind == EventKind::Left ||
                         event.kind == EventKind::AiTookOver;
    return isKnown && event.player < seatCount;
}

// A claimed count is believed only as far as the bytes behind it reach.
bool getCount(Reader& reader, std::size_t recordSize, std::uint32_t& count) {
    count = reader.u32();
    // With 11 bytes left and records of 2, a count of 5 passes and 6 fails. Without this a few
    // bytes could make the caller reserve gigabytes.
    return reader.ok && count <= reader.left() / recordSize;
}

}  // namespace

std::size_t memoryOf(const Bundle& bundle) {
    // An allowance for the list's own bookkeeping, so the sum is an estimate.
    constexpr std::size_t listEntry = 64;
    std::size_t bytes = sizeof bundle + listEntry + bundle.commands.size() * sizeof(Command) +
                        bundle.events.size() * eventSize;
    for (const Command& command : bundle.commands)
        if (command.order) bytes += sizeof(SelectionOrder) + 4 * command.order->members.size();
    return bytes;
}

bool isSound(const Command& command) {
    if (command.type >= Cmd::End || command.player >= seatCount) return false;
    // Refuses infinities and NaN.
    if (!std::ranges::all_of(std::array{command.x, command.z, command.x2, command.z2},
                             [](float value) { return std::isfinite(value); }))
        return false;
    if (command.type == Cmd::Train || command.type == Cmd::Dequeue)
        return static_cast<std::uint32_t>(command.param) <= mostTrained;
    return command.type != Cmd::Selection || (command.order && validOrder(*command.order));
}

void putBundle(Writer& writer, std::uint32_t tick, const std::vector<Command>& commands,
               const std::vector<Event>& events) {
    writer.u32(tick);
    writer.u32(static_cast<std::uint32_t>(commands.size()));
    for (const Command& command : commands) writer.cmd(command);
    writer.u32(static_cast<std::uint32_t>(events.size()));
    for (const Event& event : events) {
        writer.u8(static_cast<std::uint8_t>(event.kind));
        writer.u8(event.player);
    }
}

bool getBundle(Reader& reader, std::uint32_t& tick, Bundle& out, bool strict) {
    tick = reader.u32();
    std::uint32_t count = 0;
    if (!getCount(reader, smallestCommandBytes, count)) return false;
    out.commands.reserve(out.commands.size() + count);
    for (std::uint32_t i = 0; i < count; ++i) {
        out.commands.push_back(reader.cmd());
        if (!reader.ok || (strict && !isSound(out.commands.back()))) return false;
    }
    if (!getCount(reader, eventSize, count)) return false;
    for (std::uint32_t i = 0; i < count; ++i) {
        // Braces evaluate from left to right, so the kind is read before the player. getCount()
        // has already made sure that the bytes are there.
        const Event event{static_cast<EventKind>(reader.u8()), reader.u8()};
        if (strict && !isSound(event)) return false;
        out.events.push_back(event);
    }
    // In loose reading, bytes after the bundle are left in the reader for the caller.
    return !strict || reader.left() == 0;
}

}  // namespace vh::net
