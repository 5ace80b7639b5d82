#include "server/rooms/transfers.h"

#include "base/report.h"
#include "data/generator/map_id.h"
#include "server/rooms/publish.h"

#include <utility>

namespace vh::srv {

namespace {

using net::Msg;
using net::maps::Offer;

std::uint64_t sizeOf(const PackagePtr& package) { return package ? package->bytes.size() : 0; }

std::string digestsInUse(const Rooms& rooms) {
    std::string digests;
    for (const auto& [id, room] : rooms.all)
        for (const PackageKind kind : packageKinds)
            if (room.packages[kind]) digests += room.packages[kind]->digest + ' ';
    return digests;
}

// One member's dealings with one of the room's packages.
struct Dealing {
    const Request& request;
    PackageKind kind;
    Room& room = request.room;
    Peer& peer = request.from.peer;
    Transfer& transfer = request.from.transfers[kind];
    const PackageTerms& terms = packageTerms[kind];

    void handle();
    void takeMapOffer();
    void takeModOffer();
    void takeChunk();
    void takeResult();
    void startDownload();
    void noteVerified();
    void noteRefused();

    bool isMap() const { return kind == PackageKind::Map; }
    bool mayBring() const { return room.isHost(request.from) && !room.hasStarted(); }
    bool roomHas(const std::string& digest) const {
        return room.packages[kind] && room.packages[kind]->digest == digest;
    }
    bool mayBringMods();
    Offer readOffer() const;
    MemoryAccount memory() const { return packageMemory(request.rooms, request.uploads, request.peers); }
    void admit(std::uint64_t size, std::uint64_t replacing = 0) const;
    void lookUp(const Offer& offer);
    void askForUpload(const Upload& upload);

    // Runs one step. What it throws goes to the peer.
    void attempt(void (Dealing::*step)()) try { (this->*step)(); } catch (const std::exception& fault) {
        transfer.abandon();
        peer.send(terms.refused, net::written(net::maps::Refusal{room.id, fault.what()}));
    }
};

Offer Dealing::readOffer() const {
    const Offer offer = net::readWhole<Offer>(request.payload).value_or(Offer());
    const bool nameFits = isMap() ? !mapgen::isGeneratedMapId(offer.name) : offer.name == net::maps::modsName;
    if (offer.id != room.id || !nameFits || !room.mission.empty() || offer.size == 0 ||
        !net::maps::validDigest(offer.digest))
        throw std::runtime_error(formatted("invalid %s offer", terms.noun));
    return offer;
}

void Dealing::admit(std::uint64_t size, std::uint64_t replacing) const {
    memory().admit(peer, kind, size, replacing, request.rooms.options);
}

void Dealing::lookUp(const Offer& offer) {
    transfer.validation = request.uploads.validate(request.peers, peer, {kind, offer.digest, offer.size, {}});
}

void Dealing::takeMapOffer() {
    constexpr std::size_t longestDeferred = 2048;
    if (!mayBring()) return;
    const Offer offer = readOffer();
    if (offer.name != room.map) return;
    if (roomHas(offer.digest)) return offerPackage(room, request.from, kind);
    if (room.packages.map || transfer.validation) return;
    transfer.upload = {};  // Who offers anew has made it anew, and no longer has what he was asked for.
    if (request.from.transfers.mods.isBringing()) {
        if (request.payload.size() > longestDeferred) throw std::runtime_error("map offer too large");
        request.from.deferredMapOffer.emplace(request.payload.begin(), request.payload.end());
        return;
    }
    admit(offer.size);
    lookUp(offer);
}

bool Dealing::mayBringMods() {
    const char* const text = !room.mission.empty()        ? "game mods are not allowed in campaigns"
                             : !room.isHost(request.from) ? "only the host selects game mods"
                             : request.type == Msg::ModOffer && !room.options.gameMods
                                 ? "game mods are off in this game"
                                 : nullptr;
    // Every chunk of a refused upload comes here, and one answer is enough.
    if (text && peer.usage.modRefusal.isOpen(request.now)) {
        peer.usage.modRefusal.close(request.now);
        peer.send(terms.refused, net::written(net::maps::Refusal{room.id, text}));
        if (request.peers.logLimiter.allows(request.now))
            logLine("game %u: refused game-mod upload from client %u: %s", room.id, peer.id, text);
    }
    return !text && !room.hasStarted();
}

void Dealing::takeModOffer() {
    if (!mayBringMods() || transfer.isBringing()) return;
    const Offer offer = readOffer();
    if (roomHas(offer.digest)) return offerPackage(room, request.from, kind);
    admit(offer.size, sizeOf(room.packages.mods) + sizeOf(room.packages.map));
    request.uploads.requireCapacity(request.peers, peer);  // A busy server leaves the room what it has.
    // The members have to hear what is let go of: one of them may have to bring it when this host leaves.
    if (room.packages.mods || room.packages.map) {
        const int unreadied = revise(room, net::modsChanged);
        logBy(peer, formatted("game %u: host changed the game mods (rev %u, %d unreadied)", room.id,
                              room.revision, unreadied));
    }
    forgetMods(room);
    publish(room);
    lookUp(offer);
}

void Dealing::askForUpload(const Upload& upload) {
    admit(upload.size);
    transfer.upload.begin(room.id, ++peer.lastTransfer, upload.size, upload.digest);
    transfer.uploadBegan = transfer.lastChunk = request.now;
    peer.send(terms.request, net::written(net::maps::Request{room.id, upload.digest, peer.lastTransfer}));
}

void Dealing::takeChunk() {
    if (isMap() ? !mayBring() || room.packages.map : !mayBringMods() || !room.options.gameMods) return;
    net::Reader reader(request.payload);
    const auto progress = transfer.upload.append(reader);
    if (progress == net::maps::Receiver::Ignored) return;
    transfer.lastChunk = request.now;
    if (progress != net::maps::Receiver::Complete) return;
    net::maps::Receiver whole = std::exchange(transfer.upload, {});
    transfer.validation = request.uploads.validate(
        request.peers, peer,
        {kind, whole.digest, whole.size, std::move(whole.data), digestsInUse(request.rooms)});
}

void Dealing::takeResult() {
    Validation validation = *std::exchange(transfer.validation, std::nullopt);
    const Upload& upload = validation.upload();
    const auto [package, unsaved] = validation.take();
    if (!unsaved.empty())
        logBy(peer, formatted("%s package %s verified but not cached: %s", terms.adjective,
                              upload.digest.c_str(), unsaved.c_str()));
    if (!package) return askForUpload(upload);
    if (sizeOf(package) != upload.size ||
        memory().used() + packageWeight(upload.size) > request.rooms.options.limits.mapMemory)
        throw std::runtime_error("package size/budget mismatch");
    admit(upload.size);
    room.packages[kind] = package;
    if (isMap())
        logBy(peer,
              formatted("game %u: map verified %s (%u bytes)", room.id, upload.digest.c_str(), upload.size));
    publish(room);
}

void Dealing::startDownload() {
    const auto wanted = net::readWhole<net::maps::Request>(request.payload);
    if (wanted && wanted->id == room.id && roomHas(wanted->digest))
        transfer.download = {room.id, wanted->serial, 0, room.packages[kind]};
}

void Dealing::noteVerified() {
    net::Reader reader(request.payload);
    const auto [id, digest] = net::read<net::maps::Confirmation>(reader);
    if (!(isMap() ? reader.ok : isReadWhole(reader)) || id != room.id)
        throw std::runtime_error(formatted("%s verification failed", terms.noun));
    if (!roomHas(digest)) return;
    transfer.verified = true;
    if (!room.hasStarted()) publish(room);
}

void Dealing::noteRefused() {
    constexpr std::size_t longestReason = 512;
    const auto refusal = net::readWhole<net::maps::Refusal>(request.payload);
    if (!refusal || refusal->id != room.id || refusal->reason.size() > longestReason) return;
    // The check of game mods goes on, as it does not depend on what their sender can play.
    std::optional<Validation> kept =
        isMap() ? std::nullopt : std::exchange(transfer.validation, std::nullopt);
    transfer.abandon();
    transfer.validation = std::move(kept);
    // A watcher must not get a word to the players this way either.
    if (isMap() && !(room.game && request.from.isWatcher()))
        broadcast(room, Msg::Chat, written(net::ChatMessage{"SERVER", peer.name + ": " + refusal->reason}));
}

void Dealing::handle() {
    if (request.type == terms.offer) return isMap() ? takeMapOffer() : takeModOffer();
    if (request.type == terms.chunk) return takeChunk();
    if (!isMap() && !room.mission.empty()) return;
    if (request.type == terms.request) return startDownload();
    if (request.type == terms.refused) return noteRefused();
    noteVerified();
}

void forget(Room& room, PackageKind kind) {
    room.packages[kind] = nullptr;
    for (Member& member : room.members) member.transfers[kind] = {};
}

}  // namespace

void packageMessage(const Request& request) {
    Dealing{request, request.type < Msg::ModOffer ? PackageKind::Map : PackageKind::Mods}.attempt(
        &Dealing::handle);
}

// Only a host brings packages, and it stops being the host of a room that has not started only by leaving.
void finishValidations(Uploads& uploads, Rooms& rooms, Peers& peers, Time now) {
    uploads.collect();
    for (auto& [id, room] : rooms.all) {
        if (room.hasStarted()) continue;
        Member& host = *room.member(room.host);
        Request request{rooms, peers, uploads, room, host, Msg::MapOffer, {}, now};
        for (const PackageKind kind : packageKinds) {
            const std::optional<Validation>& validation = host.transfers[kind].validation;
            if (validation && validation->hasEnded()) Dealing{request, kind}.attempt(&Dealing::takeResult);
        }
        if (!host.deferredMapOffer || host.transfers.mods.isBringing()) continue;
        const Bytes offer = *std::exchange(host.deferredMapOffer, std::nullopt);
        request.payload = offer;
        packageMessage(request);
    }
}

void forgetMap(Room& room) {
    forget(room, PackageKind::Map);
    for (Member& member : room.members) member.deferredMapOffer.reset();
}

void forgetMods(Room& room) {
    forget(room, PackageKind::Mods);
    forgetMap(room);
}

MemoryAccount packageMemory(const Rooms& rooms, const Uploads& uploads, const Peers& peers) {
    MemoryAccount account;
    uploads.countInto(account, peers);
    for (const auto& [id, room] : rooms.all) {
        for (const PackageKind kind : packageKinds) {
            account.add(room.party, sizeOf(room.packages[kind]));
            for (const Member& member : room.members)
                account.add(member.peer, member.transfers[kind].upload.size);
        }
    }
    return account;
}

}  // namespace vh::srv
