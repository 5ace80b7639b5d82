#include "net/session/mod_transfer.h"

#include "base/strings.h"
#include "data/archives/installation.h"
#include "data/archives/mods.h"
#include "data/archives/play_data.h"
#include "net/packages/cache.h"
#include "net/packages/mod_doubts.h"
#include "net/packages/mod_package.h"

#include <algorithm>

namespace vh::net {

namespace {

using Names = std::vector<std::string>;

// A host who ticks several packs in a row sends one package.
constexpr std::uint64_t choiceDelayMs = 500;

Names tidied(Names names, std::size_t most) {
    std::ranges::sort(names);
    names.erase(std::unique(names.begin(), names.end()), names.end());
    names.resize(std::min(names.size(), most));
    return names;
}

// A folder that cannot be listed holds no packs.
Names packsIn(const std::filesystem::path& dataFolder,
              Names (*list)(const std::filesystem::path&, hpi::ModKind)) {
    try {
        return dataFolder.empty() ? Names() : list(dataFolder, hpi::ModKind::Game);
    } catch (const std::runtime_error&) {
        return {};
    }
}

hpi::Vfs dataWith(const std::filesystem::path& dataFolder, const maps::PackagePtr& mods) {
    hpi::Vfs data = hpi::mountRetailRoot(dataFolder, {}, {});
    if (mods) data.modOverlay = mods->files;
    return data;
}

}  // namespace

const PackageExchange::Kind ModTransfer::modKind = {Msg::ModRequest,
                                                    Msg::ModChunk,
                                                    Msg::ModsAccepted,
                                                    Msg::ModRefused,
                                                    "GAME MODS VERIFIED",
                                                    "UPLOADING GAME MODS",
                                                    "invalid game mod upload request",
                                                    mods::saveCache};

ModTransfer::ModTransfer(ServerLine& serverLine, SessionRoom& sessionRoom,
                         const SessionFolders& sessionFolders)
    : PackageExchange(modKind, serverLine, sessionRoom, sessionFolders) {}

Names ModTransfer::hostGameModPacks() const {
    if (!allowed) return {};
    Names packs = always;
    packs.insert(packs.end(), selected.begin(), selected.end());
    return tidied(std::move(packs), SIZE_MAX);
}

void ModTransfer::rescanAlwaysGameMods() {
    always =
        allowed ? tidied(packsIn(folders.dataFolder, hpi::alwaysEnabledPacks), hpi::mostModPacks) : Names();
}

void ModTransfer::setGameModsAllowed(bool allow) {
    allowed = allow;
    if (!allowed) setGameModPacks({});
    rescanAlwaysGameMods();
}

void ModTransfer::setGameModPacks(Names packs) {
    if (isUploading() || isDownloading()) return;
    const Names alwaysBefore = always;
    rescanAlwaysGameMods();
    const Names installed = allowed ? packsIn(folders.dataFolder, hpi::modPacks) : Names();
    std::erase_if(packs, [&](const std::string& name) { return std::ranges::count(installed, name) == 0; });
    packs = tidied(std::move(packs), hpi::mostModPacks - always.size());
    if (packs == selected && always == alwaysBefore) return;

    selected = std::move(packs);
    isInherited = false;
    offeredFor = 0;
    retries = 0;
    if (line.state != SessionState::InRoom || !lobby.isHost() || !lobby.room.options.gameMods) return;
    lobby.room.mapReady = false;
    offerAtMs = line.now + choiceDelayMs;
    offeredFor = lobby.room.gameId;
    status = "APPLYING PACK SELECTION";
}

std::function<hpi::Vfs()> ModTransfer::hostData(const GameOptions& options) const {
    if (options.gameMods && isInherited)
        return [folder = folders.dataFolder, mods = package] { return dataWith(folder, mods); };
    return [folder = folders.dataFolder, packs = options.gameMods ? hostGameModPacks() : Names()] {
        return hpi::mountRetailRoot(folder, packs, {});
    };
}

hpi::Vfs ModTransfer::roomDataVfs() const {
    const GameOptions& options = lobby.room.options;
    if (lobby.isHost()) return hostData(options)();
    return dataWith(folders.dataFolder, options.gameMods ? package : nullptr);
}

hpi::Vfs ModTransfer::modVfs(Names cosmeticPacks, bool cosmeticInUse, Names& leftOut) const {
    const bool usesMods = lobby.room.options.gameMods;
    if (usesMods && !package) throw std::runtime_error("game mods not verified");
    if (!lobby.room.mission.empty()) cosmeticPacks.clear();
    return hpi::mountPlayVfs(folders.dataFolder, usesMods ? *package->files : hpi::FileMap(),
                             std::move(cosmeticPacks), cosmeticInUse, &leftOut);
}

bool ModTransfer::isReadyFor(const RoomState& state) const {
    return !state.options.gameMods || (package && verifiedFor == state.gameId);
}

void ModTransfer::inherit() {
    const RoomView& room = lobby.room;
    if (!lobby.hostsOpenRoom() || !room.options.gameMods || offeredFor == room.gameId || !isReadyFor(room))
        return;
    offeredFor = room.gameId;
    isInherited = true;
    always.clear();
    selected.clear();
    for (const std::string_view pack : piecesOf(package->name, ','))
        selected.emplace_back(withoutBlanks(pack));
}

bool ModTransfer::isOfferDue() const {
    if (!lobby.hostsOpenRoom() || !lobby.room.options.gameMods) return false;
    if (offeredFor != lobby.room.gameId) return !isDownloading();
    return offerAtMs && line.now >= *offerAtMs && !isOfferOpen && !isUploading() && !isDownloading();
}

void ModTransfer::offer() {
    offerAtMs.reset();
    lobby.room.mapReady = false;
    offeredFor = lobby.room.gameId;
    verifiedFor = 0;
    isInherited = false;
    try {
        if (!isRetrying()) {
            didHeavyWork = true;
            package = mods::build(folders.dataFolder, hostGameModPacks());
            doubts = mods::doubtsAbout(folders.dataFolder, hostGameModPacks(), package->files);
        }
        line.send(Msg::ModOffer, maps::offer(offeredFor, maps::modsName, *package));
        isOfferOpen = true;
        status = "VERIFYING GAME MODS";
    } catch (const std::exception& fault) {
        package.reset();
        fail(fault.what());
    }
}

void ModTransfer::reset() {
    stopTransfers();
    if (std::exchange(isInherited, false)) setGameModPacks(selected);  // Not all may be installed here.
    isOfferOpen = false;
    package.reset();
    doubts.clear();
    offeredFor = 0;
    retries = 0;
    offerAtMs.reset();
    status.clear();
}

void ModTransfer::fail(std::string_view reason) {
    status = "GAME MODS: " + std::string(reason);
    stopTransfers();
    isOfferOpen = false;
}

void ModTransfer::onFrame(const Frame& frame) {
    Reader reader(frame.payload);
    try {
        if (frame.type == Msg::ModOffer) return onOffer(frame.payload);
        if (frame.type == Msg::ModRequest) return onUploadRequest(frame.payload);
        if (frame.type == Msg::ModChunk) return onChunk(reader);
        const auto [roomId, reason] = read<maps::Refusal>(reader);
        if (!reader.ok || roomId != lobby.room.gameId) return;
        fail(reason);
        if (offerAtMs) return;  // A new choice goes out anyway.
        offerAtMs = retryAfter(reason);
        if (offerAtMs) status += " (TRYING AGAIN)";
    } catch (const std::exception& fault) {
        fail(fault.what());
        reportFailure(lobby.room.gameId);
    }
}

void ModTransfer::onOffer(ByteView payload) {
    const auto offered = readWhole<maps::Offer>(payload);
    const std::uint32_t roomId = lobby.room.gameId;
    if (!offered || offered->id == 0 || offered->name != maps::modsName ||
        (roomId != 0 && roomId != offered->id))
        throw std::runtime_error("invalid game mod offer");
    isOfferOpen = false;
    expect(*offered);

    const std::filesystem::path root = folders.cacheRoot();
    maps::PackagePtr known = package && package->digest == offered->digest ? package : nullptr;
    if (!known && !root.empty()) known = mods::loadCache(root, offered->digest);
    if (known && known->bytes.size() != offered->size) throw std::runtime_error("game mod size mismatch");
    if (known) return accept(known, offered->id);
    requestDownload();
    status = "DOWNLOADING GAME MODS";
}

void ModTransfer::onChunk(Reader& reader) {
    if (receiver.append(reader) != maps::Receiver::Complete) return;
    didHeavyWork = true;
    accept(mods::decode(std::move(receiver.data), receiver.digest), receiver.id);
}

}  // namespace vh::net
