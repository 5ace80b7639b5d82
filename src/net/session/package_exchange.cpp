#include "net/session/package_exchange.h"

#include "data/archives/installation.h"

namespace vh::net {

std::filesystem::path SessionFolders::cacheRoot() const {
    return cacheFolder.empty() ? hpi::userMapRoot() : cacheFolder;
}

void PackageExchange::expect(const maps::Offer& offer) {
    verifiedFor = 0;
    didHeavyWork = true;
    receiver.begin(offer.id, ++lastSerial, offer.size, offer.digest);
}

void PackageExchange::requestDownload() {
    line.send(kind.request, written(maps::Request{receiver.id, receiver.digest, receiver.serial}));
}

void PackageExchange::onUploadRequest(ByteView payload) {
    const auto request = readWhole<maps::Request>(payload);
    if (!request) throw std::runtime_error(kind.invalidRequest);
    if (request->id != lobby.room.gameId || !lobby.isHost() || !package || package->digest != request->digest)
        return;
    sender = {request->id, request->serial, 0, package};
    status = kind.uploading;
}

void PackageExchange::accept(maps::PackagePtr verified, std::uint32_t roomId) {
    package = std::move(verified);
    verifiedFor = roomId;
    receiver = {};
    retries = 0;
    status = kind.verified;
    didHeavyWork = true;
    line.send(kind.accepted, written(maps::Confirmation{roomId, package->digest}));
}

StorageLimit PackageExchange::storageLimit() {
    // The player's replays lie beside the caches.
    return {maps::defaultQuota, folders.cacheRoot(), [this](std::uint64_t bytes) {
                constexpr std::uint64_t mib = 1 << 20;
                lobby.warn("REMOVED " + std::to_string(std::max<std::uint64_t>(bytes / mib, 1)) +
                           " MB OF OLD MAPS AND MODS THAT NO REPLAY NEEDS");
            }};
}

void PackageExchange::keepForReplay() try {
    const std::filesystem::path root = folders.cacheRoot();
    if (!package || root.empty()) return;
    kind.saveCache(root, *package, storageLimit());
} catch (const std::exception& fault) {
    status = std::string(kind.verified) + "; SAVE FAILED: " + fault.what();
    lobby.warn(status);
}

void PackageExchange::reportFailure(std::uint32_t roomId) {
    line.send(kind.refused, written(maps::Refusal{roomId, status}));
}

std::optional<std::uint64_t> PackageExchange::retryAfter(std::string_view refusal) {
    constexpr std::uint64_t firstRetryMs = 2000;
    constexpr unsigned longestPause = 3;  // 16 seconds
    const bool isBusy = refusal.find("retry later") != refusal.npos || refusal.find("budget") != refusal.npos;
    if (!isBusy || !lobby.hostsOpenRoom()) return {};
    return line.now + (firstRetryMs << std::min(retries++, longestPause));
}

void PackageExchange::stopTransfers() {
    receiver = {};
    sender = {};
    verifiedFor = 0;
}

}  // namespace vh::net
