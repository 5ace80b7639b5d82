#include "server/packages/uploads.h"

#include "base/report.h"
#include "base/stop_token.h"
#include "data/archives/virtual_path.h"
#include "net/packages/cache.h"
#include "net/packages/map_package.h"
#include "net/packages/mod_package.h"

#include <utility>

namespace vh::srv {

struct Validation::State {
    PeerId uploader;
    Upload upload;
    std::shared_ptr<std::atomic<bool>> cancelled;
    Task<Checked> task;
    bool ended = false;
};

namespace {

constexpr std::size_t mostAtOnce = 3, mostOfOneParty = 2;

// The job. It owns all that it touches.
struct Check {
    Upload upload;
    std::filesystem::path cache;
    std::optional<net::StorageLimit> storage;  // none where packages are not kept
    StopToken stop;

    bool isMap() const { return upload.kind == PackageKind::Map; }

    void requireWanted() const {
        if (isStopped(stop)) throw std::runtime_error("map validation cancelled");
    }

    PackagePtr lookUp() const {
        return isMap() ? net::maps::loadCache(cache, upload.digest, upload.size, upload.size, stop)
                       : net::mods::loadCache(cache, upload.digest, upload.size, upload.size);
    }

    PackagePtr decode() {
        if (upload.bytes->size() != upload.size) throw std::runtime_error("uploaded package size mismatch");
        return isMap() ? net::maps::decode(std::move(*upload.bytes), upload.digest, stop)
                       : net::mods::decode(std::move(*upload.bytes), upload.digest);
    }

    std::string store(const net::maps::Package& package) const try {
        if (!storage) return {};
        if (isMap()) net::maps::saveCache(cache, package, *storage);
        else net::mods::saveCache(cache, package, *storage);
        return {};
    } catch (const std::exception& fault) {
        return fault.what();
    }

    Checked operator()() {
        requireWanted();
        const PackagePtr package = upload.bytes ? decode() : lookUp();
        requireWanted();
        return {package, upload.bytes ? store(*package) : ""};
    }
};

// A player's own server shares the player's cache, and the client beside it keeps what is worth keeping.
std::optional<net::StorageLimit> storageOf(const Options& options, std::string inUse) {
    if (options.local || options.lan) return std::nullopt;
    return net::StorageLimit{options.limits.mapStorage, u8path(options.replayDir),
                             [](std::uint64_t bytes) {
                                 logLine("packages: removed %llu bytes that no replay needs",
                                         static_cast<unsigned long long>(bytes));
                             },
                             std::move(inUse)};
}

}  // namespace

Validation& Validation::operator=(Validation&& other) noexcept {
    const Validation replaced(std::exchange(state, std::move(other.state)));
    return *this;
}

Validation::~Validation() {
    if (state) *state->cancelled = true;
}

const Upload& Validation::upload() const { return state->upload; }

bool Validation::hasEnded() const { return state->ended; }

Checked Validation::take() { return state->task.take(); }

Uploads::Uploads(const Options& serverOptions, Runner& runner)
    : options(serverOptions), worker(runner.hire()) {}

void Uploads::requireCapacity(const Peers& peers, const Peer& uploader) const {
    std::size_t wanted = 0, ofParty = 0;
    for (const auto& check : running) {
        if (*check->cancelled) continue;
        ++wanted;
        const Peer* const other = peers.find(check->uploader);
        if (other && sameParty(*other, uploader)) ++ofParty;
    }
    if (wanted >= mostAtOnce || (ofParty >= mostOfOneParty && !options.isAmongFriends()))
        throw std::runtime_error("map validation capacity reached; retry later");
    if (running.size() >= mostAtOnce) throw std::runtime_error("map validation queue full; retry later");
}

Validation Uploads::validate(const Peers& peers, const Peer& uploader, Upload upload) {
    requireCapacity(peers, uploader);
    const Upload summary{upload.kind, upload.digest, upload.size, {}};
    const std::optional<net::StorageLimit> storage = storageOf(options, std::move(upload.inUse));
    const auto cancelled = std::make_shared<std::atomic<bool>>(false);
    const Task<Checked> task(*worker,
                             Check{std::move(upload), u8path(options.mapCacheDir), storage, cancelled});
    running.push_back(
        std::make_shared<Validation::State>(Validation::State{uploader.id, summary, cancelled, task}));
    return Validation(running.back());
}

void Uploads::collect() {
    for (const auto& check : running) check->ended = check->task.ready();
    std::erase_if(running, [](const auto& check) { return check->ended; });
}

void Uploads::countInto(MemoryAccount& account, const Peers& peers) const {
    for (const auto& check : running) {
        const Peer* const uploader = peers.find(check->uploader);
        account.add(uploader ? Party(*uploader) : Party(), check->upload.size);
    }
}

}  // namespace vh::srv
