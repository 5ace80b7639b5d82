#include "net/session/package_exchange.h"

#include "data/archives/installation.h"
#include "net/packages/cache.h"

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
    line.send(kind.request, maps::request({receiver.id, receiver.digest, receiver.serial}));
}

void PackageExchange::onUploadRequest(ByteView payload) {
    const auto request = maps::readRequest(payload);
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
    status = kind.verified;
    didHeavyWork = true;
    try {
        const std::filesystem::path root = folders.cacheRoot();
        if (!root.empty()) kind.saveCache(root, *package, maps::defaultQuota);
    } catch (const std::exception& fault) {
        status.append("; SAVE FAILED: ").append(fault.what());
        lobby.warn(status);
    }
    Writer confirmation;
    confirmation.u32(roomId);
    confirmation.str(package->digest);
    line.send(kind.accepted, confirmation.payload);
}

void PackageExchange::reportFailure(std::uint32_t roomId) {
    Writer report;
    report.u32(roomId);
    report.str(status);
    line.send(kind.refused, report.payload);
}

void PackageExchange::stopTransfers() {
    receiver = {};
    sender = {};
    verifiedFor = 0;
}

}  // namespace vh::net
