/*
 * Writes and reads the pieces of a replay file that recorder, loader and recovery share: tick
 * records, checks and the magic bytes.
 */
#include "net/replays/recording.h"

#include "net/wire/replay_header.h"

#include <algorithm>

namespace vh::net {

void Recording::add(ByteView bundle) {
    records.resize(records.size() + 4);
    setU32(records, records.size() - 4, static_cast<std::uint32_t>(bundle.size()));
    records.insert(records.end(), bundle.begin(), bundle.end());
    ++ticks;
}

void putCheck(Writer& writer, const ReplayCheck& check) {
    writer.u32(check.tick);
    writer.u64(check.stateHash);
    writer.u64(check.posDigest);
}

// Braces evaluate from left to right, so the reads follow the order in which putCheck writes.
ReplayCheck getCheck(Reader& reader) { return {reader.u32(), reader.u64(), reader.u64()}; }

Bytes checksSection(std::span<const ReplayCheck> checks) {
    Writer writer;
    writer.u32(static_cast<std::uint32_t>(checks.size()));
    for (const ReplayCheck& check : checks) putCheck(writer, check);
    return std::move(writer.payload);
}

bool getReplayMagic(Reader& reader) {
    return std::ranges::equal(reader.raw(replayMagic.size()), viewOf(replayMagic));
}

bool TickScanner::next() {
    // The position moves only after a record has passed, so after a failure offset() still points
    // behind the last good one. The tick must equal the number passed, which rules out gaps and
    // repeats.
    Reader rest(bytes.subspan(at));
    Reader record(rest.raw(rest.u32()));
    scratch.commands.clear();
    scratch.events.clear();
    std::uint32_t tick = 0;
    if (!rest.ok || !getBundle(record, tick, scratch, true) || tick != passed) return false;
    at = bytes.size() - rest.left();
    ++passed;
    return true;
}

}  // namespace vh::net
