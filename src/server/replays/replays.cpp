#include "server/replays/replays.h"

#include "base/files.h"
#include "base/report.h"
#include "data/archives/virtual_path.h"
#include "net/packages/storage.h"
#include "platform/spare_memory.h"

namespace vh::srv {

namespace {

namespace fs = std::filesystem;

constexpr std::uint64_t roomForHeader = 64 * kib;

// Room ids and the steady clock both begin anew after a restart, so the plain name may be an older replay's.
fs::path freeName(const fs::path& folder, const EndedGame& ended) {
    const std::string stem = formatted("game-%u-%lld", ended.id, wholeMillis(ended.createdAt - Time()));
    fs::path file = folder / (stem + ".vhrep");
    for (int copy = 2; fs::exists(file); ++copy) file = folder / formatted("%s-%d.vhrep", stem.c_str(), copy);
    return file;
}

bool writeReplay(const EndedGame& ended, const fs::path& folder, std::uint64_t quota) try {
    const TickLog& log = ended.game->log;
    storageRoom(storageUsage(folder), log.weight() + roomForHeader, quota);

    net::Writer head;
    net::writeReplayHeader(head, ended.header);
    head.u32(log.ticks());
    const Bytes checks = net::checksSection(ended.game->checks);
    std::vector<ByteView> pieces = {head.payload};
    pieces.insert(pieces.end(), log.blocks().begin(), log.blocks().end());
    pieces.push_back(checks);
    std::size_t size = 0;
    for (const ByteView piece : pieces) size += piece.size();

    const fs::path file = freeName(folder, ended);
    const Written outcome = writeAtomic(file, pieces);
    if (outcome == Written::Done)
        logLine("game %u: wrote replay %s (%u ticks, %zu bytes)", ended.id, utf8(file).c_str(), log.ticks(),
                size);
    else
        logLine("game %u: replay not saved: cannot %s %s", ended.id,
                outcome == Written::NotSaved ? "write" : "rename", utf8(file).c_str());
    return outcome == Written::Done;
} catch (const std::exception& fault) {
    logLine("replay not saved: %s", fault.what());
    return false;
}

}  // namespace

Replays::Replays(const Options& serverOptions, Runner& runner)
    : options(serverOptions), worker(runner.hire()) {}

bool Replays::mayKeep(std::uint32_t gameId, const Party& party, Time now) {
    const std::string& key = party.network.empty() ? party.account : party.network;
    if (key.empty() || options.replayDir.empty() || options.isAmongFriends()) return true;
    byParty.expire(now);
    const bool isFree = byParty.lockedFor(key, now) == Micros();
    if (isFree) byParty.count(key, now, {60, 1min, 1min});
    else logLine("game %u: replay not saved: too many short games from one address or account", gameId);
    return isFree;
}

void Replays::keep(EndedGame ended) {
    latest.emplace(*worker, [owned = std::move(ended), folder = u8path(options.replayDir),
                             quota = options.limits.replayStorage]() mutable {
        const bool written =
            !folder.empty() && owned.isKept && owned.game->tick() > 0 && writeReplay(owned, folder, quota);
        owned.game.reset();
        owned.packages = {};
        platform::releaseSpareMemory();
        // An operator who sees this rise over weeks has found a leak.
        logLine("game %u: memory freed; the server uses %.1f MiB", owned.id,
                static_cast<double>(platform::memoryInUse()) / mib);
        return written;
    });
}

}  // namespace vh::srv
