/*
 * Reads replay files, either a short look for the list or a full load. loadReplay checks header,
 * version, every tick record and the checks section, and notes where each record starts.
 * StoredBundles then keeps the file's bytes with those offsets and decodes a tick only when it is
 * asked for. A load that fails without an error text means damage or an unreadable file.
 */
#include "net/replays/replay_file.h"

#include "platform/large_results.h"
#include "platform/open_file.h"
#include "sim/setup/room_match.h"

#include <algorithm>
#include <optional>

namespace vh::net {

namespace {

constexpr std::uint64_t peekedBytes = 4096;
constexpr std::size_t versionBytes = 8;
constexpr std::size_t smallestRecord = 16;

std::optional<platform::OpenFile> tryOpen(const std::filesystem::path& file) {
    try {
        return platform::OpenFile(file);
    } catch (const std::runtime_error&) {
        return std::nullopt;
    }
}

// Empty when the disk fails.
Bytes beginningOf(const platform::OpenFile& file, std::uint64_t most) {
    Bytes bytes;
    platform::reserveLarge(bytes, std::min(file.size(), most));
    // The memory is already reserved, so this does not allocate a second time.
    bytes.resize(std::min(file.size(), most));
    if (!file.read(0, bytes)) bytes.clear();
    return bytes;
}

// Empty for a version that this program plays.
std::string versionFault(std::uint32_t format, std::uint32_t protocol) {
    if (protocol != protocolNumber)
        return "recorded under protocol v" + std::to_string(protocol) + ", this build is v" +
               std::to_string(protocolNumber) + " -- this replay protocol is unsupported";
    if (isReplayFormat(format)) return {};
    return "replay format " + std::to_string(format) + ", this build reads format " +
           std::to_string(plainReplayFormat) + " -- this replay format is unsupported";
}

sim::MatchConfig configOf(const ReplayHeader& header) {
    GameOptions options;
    std::array<SlotInfo, seatCount> seats;
    matchInputsFrom(header, options, seats);
    return matchConfigFor(options, seats, header.seed, !header.mission.empty());
}

bool getChecks(ByteView section, std::vector<ReplayCheck>& checks) {
    Reader reader(section);
    const std::uint64_t count = reader.u32();
    // The count must match the remaining bytes before it sizes the vector, so a damaged count
    // cannot ask for gigabytes. Bytes behind the last check make the section invalid too.
    if (!reader.ok || count * replayCheckSize != reader.left()) return false;
    checks.resize(count);
    for (ReplayCheck& check : checks) check = getCheck(reader);
    return true;
}

}  // namespace

bool peekReplayFile(const std::filesystem::path& file, ReplayPeek& peek) {
    peek = {};
    const auto opened = tryOpen(file);
    if (!opened) return false;
    const Bytes head = beginningOf(*opened, peekedBytes);
    Reader reader(head);
    if (!getReplayMagic(reader) || reader.left() < versionBytes) return false;

    ReplayHeader header;
    const bool isWhole = readReplayHeader(reader, header, peek.format, peek.protocol);
    peek.playable = versionFault(peek.format, peek.protocol).empty() && opened->size() <= maxReplayBytes;
    // A header longer than the peeked bytes is not whole here. The file still counts as a replay,
    // only without map and ticks.
    if (!peek.playable || !isWhole) return true;
    peek.map = header.map;
    if (const std::uint32_t ticks = reader.u32(); ticks != unfinishedTickCount) peek.ticks = ticks;
    return true;
}

Bundle StoredBundles::operator[](std::size_t tick) const {
    // The offset points at the record's 32-bit length, and the bundle starts 4 bytes behind it.
    // The tick must be below size().
    Reader record(ByteView(file).subspan(offsets[tick] + 4, u32At(file, offsets[tick])));
    Bundle bundle;
    std::uint32_t storedTick = 0;
    // The result needs no test, since loadReplay has already passed each record through
    // TickScanner.
    getBundle(record, storedTick, bundle, false);
    return bundle;
}

bool loadReplayFile(const std::filesystem::path& file, ReplayFile& replay) {
    replay = {};
    const auto opened = tryOpen(file);
    if (!opened) return false;
    if (opened->size() <= maxReplayBytes) return loadReplay(beginningOf(*opened, maxReplayBytes), replay);
    replay.error = "replay file exceeds supported size";
    return false;
}

bool loadReplay(Bytes bytes, ReplayFile& replay) {
    replay = {};
    Reader reader(bytes);
    if (!getReplayMagic(reader)) return false;
    const bool isWhole = readReplayHeader(reader, replay, replay.format, replay.protocol);
    // If the data ran out, the version fields may be incomplete, so the error stays empty and the
    // file counts as damaged.
    if (reader.ok) replay.error = versionFault(replay.format, replay.protocol);
    const std::uint32_t ticks = reader.u32();
    // The claimed count is bounded before it sizes the offsets: 1600 bytes left allow at most 100
    // ticks. The mark of an unfinished recording fails here as well for any file that
    // loadReplayFile lets through.
    if (!isWhole || !replay.error.empty() || !reader.ok || ticks > reader.left() / smallestRecord)
        return false;

    std::vector<std::uint32_t> offsets(ticks);
    TickScanner scanner(bytes, bytes.size() - reader.left());
    for (std::uint32_t& offset : offsets) {
        offset = static_cast<std::uint32_t>(scanner.offset());
        if (!scanner.next()) return false;
    }
    if (!getChecks(ByteView(bytes).subspan(scanner.offset()), replay.checks)) return false;
    replay.config = configOf(replay);
    // The bytes are given away last, because reader and scanner look into them until here.
    replay.bundles = {std::move(bytes), std::move(offsets)};
    return true;
}

}  // namespace vh::net
