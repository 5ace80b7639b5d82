/*
 * Finds the recordings that a crash has left as .part files and finishes them. Each is read whole
 * and judged by examine, which also measures where its ticks lie; then it is left alone,
 * discarded, or sealed and published. Checks missing from the recording come from its side file. A
 * part that cannot be finished keeps its files, so that a later run can try again.
 */
#include "net/replays/recovery.h"

#include "base/files.h"
#include "base/report.h"
#include "net/replays/part_files.h"
#include "net/wire/replay_header.h"

namespace vh::net {

namespace {

namespace fs = std::filesystem;
using platform::LockedFile;

constexpr std::uint64_t largestPart = maxReplayBytes + (1 << 20);

enum class Finding : std::uint8_t { OtherVersion, NoHeader, NoTick, Unsealed, Sealed };

std::optional<Bytes> contentsOf(const LockedFile& file) {
    const auto size = file.size();
    // The size is tested before memory is taken for it.
    if (!size || *size > largestPart) return std::nullopt;
    Bytes bytes(*size);
    return file.read(0, bytes) ? std::optional(std::move(bytes)) : std::nullopt;
}

Finding examine(ByteView bytes, TickSpan& span) {
    Reader reader(bytes);
    // The 8 bytes are the format and the protocol, without which the version cannot be told.
    if (!getReplayMagic(reader) || reader.left() < 8) return Finding::NoHeader;
    ReplayHeader header;
    std::uint32_t format = 0, protocol = 0;
    const bool isWhole = readReplayHeader(reader, header, format, protocol);
    // The version is judged before the header's wholeness, because the header of another version
    // may not parse here and its file must not be discarded for that.
    if (!isReplayFormat(format) || protocol != protocolNumber) return Finding::OtherVersion;
    // The reader stands right before the tick count, which is where seal will write it.
    span.countAt = bytes.size() - reader.left();
    const std::uint32_t storedTicks = reader.u32();
    if (!isWhole || !reader.ok) return Finding::NoHeader;

    TickScanner scanner(bytes, bytes.size() - reader.left());
    while (scanner.next()) {}
    span.end = scanner.offset();
    span.ticks = scanner.ticks();
    if (span.ticks == 0) return Finding::NoTick;

    Reader rest(bytes.subspan(span.end));
    const std::uint64_t checks = rest.u32();
    // A file is sealed if its count matches the ticks found and the checks fill the rest exactly:
    // 3 checks need 60 bytes. A crash between seal and publish leaves such a file.
    const bool isSealed = storedTicks == span.ticks && rest.ok && checks * replayCheckSize == rest.left();
    return isSealed ? Finding::Sealed : Finding::Unsealed;
}

// Checks and ticks are written apart, so the side file may reach further than the recording, or be torn.
std::vector<ReplayCheck> checksBelow(std::uint32_t ticks, const fs::path& sideFile) {
    const auto side = LockedFile::open(sideFile);
    const Bytes bytes = side ? contentsOf(*side).value_or(Bytes()) : Bytes();
    std::vector<ReplayCheck> checks;
    // A torn check at the end is shorter than 20 bytes and is left out.
    for (Reader reader(bytes); reader.left() >= replayCheckSize;) {
        const ReplayCheck check = getCheck(reader);
        // With 100 ticks the last is tick 99, so a check for tick 100 is dropped. The checks kept
        // must ascend, as Recording promises.
        if (check.tick < ticks && (checks.empty() || check.tick > checks.back().tick))
            checks.push_back(check);
    }
    return checks;
}

std::optional<RecoveredReplay> recoverOne(const fs::path& path) {
    auto part = LockedFile::open(path);
    const auto bytes = part ? contentsOf(*part) : std::nullopt;
    if (!bytes) return std::nullopt;

    TickSpan span;
    const Finding finding = examine(*bytes, span);
    if (finding == Finding::OtherVersion) return std::nullopt;
    if (finding == Finding::NoHeader || finding == Finding::NoTick) {
        discard(*part);
        logLine("replay: removed unfinished recording %s (%s)", utf8(path).c_str(),
                finding == Finding::NoHeader ? "no complete header" : "no complete tick");
        return std::nullopt;
    }

    // A sealed file may not have reached the disk before the crash, so it is synced again before
    // it gets its final name.
    const bool isSealed = finding == Finding::Sealed
                              ? part->sync()
                              : seal(*part, span, checksBelow(span.ticks, sideFileOf(path)));
    const fs::path published = isSealed ? publish(*part) : fs::path();
    if (published.empty()) {
        logLine("replay: could not finish unfinished recording %s", utf8(path).c_str());
        return std::nullopt;
    }
    logLine("replay: recovered %s (%u ticks) from an unfinished recording", utf8(published).c_str(),
            span.ticks);
    return RecoveredReplay{published, span.ticks};
}

bool isPart(const fs::path& file) {
    return file.extension() == partExtension && file.stem().extension() == replayExtension;
}

}  // namespace

std::vector<RecoveredReplay> recoverReplayParts(const fs::path& folder) {
    // The names are gathered first, because the work below renames and removes files in the same
    // folder.
    std::vector<fs::path> files;
    std::error_code fault;
    for (fs::directory_iterator entry(folder, fault), end; !fault && entry != end; entry.increment(fault))
        files.push_back(entry->path());

    std::vector<RecoveredReplay> recovered;
    for (const fs::path& file : files)
        if (auto replay = isPart(file) ? recoverOne(file) : std::nullopt)
            recovered.push_back(std::move(*replay));
    for (const fs::path& file : files) {
        const fs::path part = fs::path(file).replace_extension();
        // A side file goes only when its part is surely gone; if that cannot be found out, it
        // stays.
        if (file.extension() == sideExtension && isPart(part) && !fs::exists(part, fault) && !fault)
            fs::remove(file, fault);
    }
    return recovered;
}

}  // namespace vh::net
