/*
 * Records a running match to disk so that a crash costs little. open creates the part and its side
 * file; append takes over what is new in the match, flush writes it, and syncAsync has a thread
 * push it to the disk. finish stops that thread, seals the part and publishes it. A failed write
 * keeps its bytes for the next flush, while a failed sync makes the whole file be written again.
 */
#include "net/replays/replay_writer.h"

#include "base/files.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <system_error>
#include <thread>

namespace vh::net {

namespace fs = std::filesystem;
using platform::LockedFile;

namespace {

constexpr std::uint64_t namesTried = 64;

bool isTaken(const fs::path& name) {
    std::error_code unknown;
    return fs::exists(name, unknown);
}

}  // namespace

// Requests that come during a sync become one further sync.
class ReplayWriter::Syncer {
  public:
    Syncer(const LockedFile& part, const LockedFile& side)
        : thread([this, &part, &side](const std::stop_token& stop) {
              while (awaitRequest(stop)) {
                  if (!part.sync()) hasFailed = true;
                  // The side file matters only after a crash, and then only for its checks.
                  static_cast<void>(side.sync());
              }
          }) {}

    void request() {
        const std::lock_guard lock(mutex);
        wanted = true;
        changed.notify_one();
    }

    // Reading the flag clears it, so each failure is acted on once.
    bool takeFailure() { return hasFailed.exchange(false); }

    void stop() {
        thread.request_stop();
        thread.join();
    }

  private:
    std::mutex mutex;
    std::condition_variable_any changed;
    bool wanted = false;
    std::atomic<bool> hasFailed = false;
    // Declared last, the thread starts when the members it uses exist and is joined before they
    // go.
    std::jthread thread;

    bool awaitRequest(const std::stop_token& stop) {
        std::unique_lock lock(mutex);
        changed.wait(lock, stop, [this] { return wanted; });
        // Cleared before the sync begins, so a request that comes during it causes another round.
        wanted = false;
        return !stop.stop_requested();
    }
};

ReplayWriter::ReplayWriter() = default;
// A writer destroyed while open still publishes its recording.
ReplayWriter::~ReplayWriter() { finish(); }

bool ReplayWriter::open(const fs::path& folder, const ReplayHeader& header, std::uint32_t gameId,
                        std::uint64_t time) {
    if (isOpen() || folder.empty()) return false;
    Writer writer;
    writeReplayHeader(writer, header);
    // This mark holds the place of the tick count until seal overwrites it.
    writer.u32(unfinishedTickCount);
    head = std::move(writer.payload);

    for (std::uint64_t later = 0; later < namesTried; ++later) {
        fs::path name = folder / ("game-" + std::to_string(gameId) + "-" + std::to_string(time + later));
        // Both the finished name and the part name must be free. With a time of 1000 the numbers
        // 1000 to 1063 are tried.
        if (isTaken(name += replayExtension)) continue;
        auto created = LockedFile::create(name += partExtension);
        // Another program's recovery may have removed the empty file before we could lock it.
        if (!created && !isTaken(name)) created = LockedFile::create(name);
        if (created) return begin(std::move(*created));
        if (isTaken(name)) continue;
        lastError = "cannot create " + utf8(name);
        return false;
    }
    lastError = "no free replay file name in " + utf8(folder);
    return false;
}

bool ReplayWriter::begin(LockedFile created) {
    partPath = created.path();
    std::error_code noStaleOne;
    // A side file left by an earlier part of this name would mix its checks with the new ones.
    fs::remove(sideFileOf(partPath), noStaleOne);
    side = LockedFile::create(sideFileOf(partPath));
    rewind();
    part = std::move(created);
    if (side && flush()) {
        lastError.clear();
        return true;
    }
    side.reset();
    discard(*part);
    part.reset();
    lastError = "cannot write " + utf8(partPath);
    return false;
}

// Everything is to be written again, from the first byte.
void ReplayWriter::rewind() {
    // The tick count is the last 4 bytes of the head, so a head of 300 bytes has it at 296.
    written = {.countAt = head.size() - 4};
    partPending = head;
    sideSize = 0;
    checkPending.payload.clear();
    checks.clear();
}

bool ReplayWriter::failWriting() {
    hasFailed = true;
    lastError = "write failed: " + utf8(partPath);
    return false;
}

void ReplayWriter::append(const Recording& match) {
    if (!isOpen() || match.ticks < written.ticks) return;
    // After a failed sync the system may have dropped any page, and the next sync would not say so.
    if (syncer && syncer->takeFailure()) {
        failWriting();
        rewind();
    }
    // These are the record bytes already taken, written or pending. With a head of 300, 1300
    // written and 200 pending, 1200 are taken, and the match gives what lies behind them. After
    // rewind the sum is 0, so everything is taken again.
    const std::size_t seen = written.end + partPending.size() - head.size();
    if (seen > match.records.size()) return;
    const ByteView fresh = ByteView(match.records).subspan(seen);
    partPending.insert(partPending.end(), fresh.begin(), fresh.end());
    written.ticks = match.ticks;

    auto next = match.checks.begin();
    if (!checks.empty())
        next = std::ranges::upper_bound(match.checks, checks.back().tick, {}, &ReplayCheck::tick);
    // Each check is kept for seal and also queued for the side file.
    for (; next != match.checks.end(); ++next) putCheck(checkPending, checks.emplace_back(*next));
}

bool ReplayWriter::flush() {
    if (!isOpen()) return false;
    // After a failure neither the position nor the pending bytes change, so the next flush repeats
    // the same write.
    if (!part->write(written.end, partPending)) return failWriting();
    written.end += partPending.size();
    partPending.clear();
    hasFailed = false;
    // Checks that miss the side file still reach a replay that is finished in the ordinary way.
    if (side->write(sideSize, checkPending.payload)) sideSize += checkPending.payload.size();
    checkPending.payload.clear();
    return true;
}

void ReplayWriter::syncAsync() try {
    if (!isOpen()) return;
    if (!syncer) syncer = std::make_unique<Syncer>(*part, *side);
    syncer->request();
} catch (const std::system_error&) {
    // The system has no thread for it now. Only a power cut could tell.
}

fs::path ReplayWriter::finish() {
    if (!isOpen()) return {};
    bool isSound = flush();
    if (const auto ending = std::move(syncer)) {
        // The thread refers to both files, so it must be joined before they are closed or moved.
        ending->stop();
        isSound &= !ending->takeFailure();
    }
    side.reset();
    LockedFile file = std::move(*part);
    part.reset();

    if (isSound && written.ticks == 0) {
        discard(file);
        return {};
    }
    // On failure the part stays on the disk, where recovery can still find it.
    if (!isSound || !seal(file, written, checks)) {
        failWriting();
        return {};
    }
    fs::path published = publish(file);
    if (published.empty()) lastError = "could not rename " + utf8(partPath);
    return published;
}

}  // namespace vh::net
