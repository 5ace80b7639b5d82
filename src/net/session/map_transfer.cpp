/*
 * Gets the room's map package to its players and follows the host's requests for another map. The
 * host builds a package, offers it and uploads it when asked; a member looks for the offered one
 * locally and downloads it otherwise. step() drives everything that waits, while onFrame() and
 * onRoomState() react to the server. `verifiedFor` names the room whose map is settled,
 * `isOffered` stops an offer from being repeated in every frame, and `change.number` is 0 when no
 * change is pending. For a change of map the package is built on another thread and collected by
 * step().
 */
#include "net/session/map_transfer.h"

#include "data/archives/play_data.h"
#include "data/archives/vfs.h"
#include "data/generator/map_id.h"
#include "net/packages/cache.h"
#include "net/packages/generated_map.h"
#include "net/packages/map_building.h"
#include "net/packages/map_package.h"

#include <algorithm>
#include <utility>

namespace vh::net {

namespace {

constexpr std::uint64_t changeLimitMs = 5000;

// Whether the server would make of this request the options that the room has.
bool keepsOptions(const RoomState& room, bool scenario, std::uint8_t starts) {
    // A scenario counts only on a map that needs a package and without stress; it then forces
    // fixed starts, whatever was asked for.
    const bool playsScenario = scenario && needsMapPackage(room.map, {}) && room.options.stress == 0;
    // A start mode other than the two named here counts as random.
    std::uint8_t startMode = starts == fixedStarts || starts == startsBySeat ? starts : randomStarts;
    if (playsScenario) startMode = fixedStarts;
    return room.options.mapScenario == playsScenario && room.options.startMode == startMode;
}

}  // namespace

const PackageExchange::Kind MapTransfer::mapKind = {Msg::MapRequest,
                                                    Msg::MapChunk,
                                                    Msg::MapAccepted,
                                                    Msg::MapRefused,
                                                    "MAP VERIFIED",
                                                    "UPLOADING MAP TO SERVER",
                                                    "invalid map upload request",
                                                    maps::saveCache};

MapTransfer::MapTransfer(ServerLine& serverLine, SessionRoom& sessionRoom,
                         const SessionFolders& sessionFolders, const ModTransfer& modTransfer)
    : PackageExchange(mapKind, serverLine, sessionRoom, sessionFolders), gameMods(modTransfer) {}

bool MapTransfer::isReadyFor(const RoomState& state) const {
    // The map's name is compared too, because a room keeps its id when its map changes.
    return !needsMapPackage(state.map, state.mission) ||
           (verifiedFor == state.gameId && packageMap == state.map);
}

// The function's own try block covers the whole body, so a failure ends as a status and a warning
// and does not reach the caller.
void MapTransfer::saveGeneratedMap() try {
    const RoomView& room = lobby.room;
    if (!room.mission.empty() || !mapgen::isGeneratedMapId(room.map)) return;
    if (const std::filesystem::path root = folders.cacheRoot(); !root.empty())
        maps::saveGenerated(root, gameMods.roomDataVfs(), room.map, maps::defaultQuota);
} catch (const std::exception& fault) {
    status = std::string("MAP SAVE FAILED: ") + fault.what();
    lobby.warn(status);
}

void MapTransfer::forgetPackage() {
    // Without this check, a second call in a row would overwrite `former` with nothing.
    if (package) {
        former = std::move(package);
        formerMap = packageMap;
    }
    package.reset();
    packageMap.clear();
    offerAgain();
}

void MapTransfer::offerAgain() {
    // step() offers only when both are cleared, so clearing just one would not bring a new offer.
    verifiedFor = 0;
    isOffered = false;
}

void MapTransfer::waitForSecondThoughts() {
    constexpr std::uint64_t delayMs = 500;
    // Each call moves the time on: switches at 1000 and 1300 lead to one offer, at 1800. Until
    // then step() holds back.
    retryAtMs = line.now + delayMs;
}

// Forgets all that was done for the room's map, but not the package.
void MapTransfer::restart() {
    stopTransfers();
    status.clear();
    mapError = isOffered = false;
    retryAtMs.reset();
    retries = 0;
    lobby.forgetStart();
}

void MapTransfer::reset() {
    restart();
    // This moves the package into `former`, so `former` has to be cleared after it.
    forgetPackage();
    former.reset();
    dropChange();
}

// Runs before the room exists. offer() later finds the package under the same map name and need
// not build it again. When the build fails, an earlier package stays in place.
bool MapTransfer::prepare(const NewRoom& wanted) {
    status = "CHECKING MAP";
    if (!needsMapPackage(wanted.map, wanted.mission)) return true;
    try {
        package = maps::build(gameMods.hostData(wanted.options)(), wanted.map);
        packageMap = wanted.map;
        return true;
    } catch (const std::exception& fault) {
        status = fault.what();
        return false;
    }
}

// There are three outcomes: a refusal, a request that the room already meets and that makes no
// change, or a new numbered change, sent now or once its package is built.
bool MapTransfer::setRoomMap(const std::string& map, std::uint8_t seats, bool scenario, std::uint8_t starts) {
    const auto refuse = [this](std::string reason) {
        lobby.refusalText = std::move(reason);
        return false;
    };
    if (!lobby.roomEditable()) return refuse("only the host can change the map, before the game starts");
    if (change.number != 0) return refuse("the last map change is still waiting for the server");
    if (map.empty()) return refuse("no map was given");
    lobby.refusalText.clear();

    const RoomView& room = lobby.room;
    if (map == room.map && keepsOptions(room, scenario, starts)) {
        // A settled map or a running upload needs nothing. Otherwise the cleared flag and wait let
        // step() offer once more, for instance after the retries have run out.
        if (verifiedFor == room.gameId || isUploading()) return true;
        isOffered = false;
        retryAtMs.reset();
        line.error.clear();
        return true;
    }
    // The number must exceed both our last one and the room's, since onRoomState() takes an equal
    // number as the answer. With 3 here and 7 in the room, the next is 8.
    lastChange = std::max(lastChange, room.mapRequest) + 1;
    change = {lastChange, {}, map, nullptr, written(MapChoice{lastChange, map, seats, scenario, starts})};
    // A change of options alone keeps the package, so there is nothing to build first.
    if (map == room.map || !needsMapPackage(map, {})) {
        sendChange();
    } else {
        // A large map takes half a second, in which the room must not stand still.
        packing = std::async(std::launch::async, [map, mount = gameMods.hostData(room.options)] {
            return maps::build(mount(), map);
        });
        // The change may be dropped during the build. This number lets takePacked() tell whether
        // the result is still wanted.
        packingFor = change.number;
    }
    return true;
}

void MapTransfer::sendChange() {
    line.send(Msg::SetRoomMap, change.request);
    // The time limit starts here, so the time spent on building does not count against it.
    change.sentMs = line.now;
}

void MapTransfer::takePacked() {
    // Waiting for zero seconds only asks whether the build is done, so a frame is not held up.
    if (!packing.valid() || packing.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
    try {
        // get() rethrows what the build threw, and it leaves the future invalid, which ends
        // isPacking().
        maps::PackagePtr packed = packing.get();
        if (change.number != packingFor) return;
        change.package = std::move(packed);
        sendChange();
    } catch (const std::exception& fault) {
        if (change.number == packingFor) endChange(MapChangeResult::Refused, fault.what());
    }
}

void MapTransfer::endChange(MapChangeResult::Status outcome, std::string reason) {
    // The number is copied before dropChange() sets it back to 0.
    mapChangeResult = {change.number, outcome, std::move(reason)};
    dropChange();
}

void MapTransfer::onChangeRefused(std::uint32_t number, const std::string& reason) {
    // Without the first test, a refusal numbered 0 would match the idle state.
    if (change.number != 0 && change.number == number) endChange(MapChangeResult::Refused, reason);
}

void MapTransfer::onRoomState(const RoomState& state) {
    if (change.number != 0 && change.number == state.mapRequest) {
        // The new package is put in place before the map comparison below. When the room moves
        // from A to B, `packageMap` is then already B, so the package survives and step() can
        // offer it without a build.
        if (change.package && change.map == state.map) {
            package = change.package;
            packageMap = change.map;
        }
        endChange(MapChangeResult::Accepted);
    }
    // `lobby.room` still holds the previous state here, which is what makes the change visible. A
    // different room id is not treated as a change of map.
    if (state.gameId == lobby.room.gameId && state.map != lobby.room.map) {
        restart();
        if (packageMap != state.map) forgetPackage();
    }
    if (needsMapPackage(state.map, state.mission)) return;
    // A map that needs no package is settled at once, without an offer.
    verifiedFor = state.gameId;
    status = "MAP READY";
}

void MapTransfer::step() {
    takePacked();
    // A change whose package is still being built has no `sentMs` and cannot time out.
    if (change.sentMs && line.now - *change.sentMs >= changeLimitMs) endChange(MapChangeResult::TimedOut);
    if (retryAtMs && line.now >= *retryAtMs) {
        retryAtMs.reset();
        isOffered = false;
    }
    const RoomView& room = lobby.room;
    // Who becomes the host has the room's map already, or is about to. He can make it only with the room's
    // mods.
    const bool isMissing =
        !isOffered && !isDownloading() && !gameMods.isDownloading() && verifiedFor != room.gameId;
    // While a change is pending, the old map is not offered, as it may be replaced at any moment.
    if (lobby.hostsOpenRoom() && !room.map.empty() && needsMapPackage(room.map, room.mission) && isMissing &&
        change.number == 0 && !retryAtMs)
        offer();
}

maps::PackagePtr MapTransfer::buildAnew() {
    const hpi::Vfs data = gameMods.roomDataVfs();
    const std::string& map = lobby.room.map;
    // The kept package is given up whether it is used or not, so it serves for one attempt only.
    maps::PackagePtr known = std::exchange(former, nullptr);
    // It is used only if the room's data has no such map. Otherwise the map is built from that
    // data, which follows the room's current mods.
    const bool isOnlyHere = known && formerMap == map && hpi::findMap(data, map).empty();
    return isOnlyHere ? known : maps::buildForRoom(data, map);
}

// A map that cannot be built counts as offered, or it would be tried in every frame.
void MapTransfer::offer() {
    const RoomView& room = lobby.room;
    isOffered = true;
    mapError = false;
    try {
        // A package left by prepare(), an accepted change or a download is used again if it
        // belongs to this map.
        if (!package || packageMap != room.map) {
            didHeavyWork = true;
            package = buildAnew();
            packageMap = room.map;
        }
        line.send(Msg::MapOffer, maps::offer(room.gameId, room.map, *package));
        status = "CHECKING MAP WITH SERVER";
    } catch (const std::exception& fault) {
        package.reset();
        mapError = true;
        status = fault.what();
        reportFailure(room.gameId);
    }
}

void MapTransfer::onFrame(const Frame& frame) {
    Reader reader(frame.payload);
    try {
        // The handlers may throw; the catch below turns that into an error text, a report and the
        // end of the transfers. Types other than the first three are read as refusals.
        if (frame.type == Msg::MapOffer) onOffer(frame.payload);
        else if (frame.type == Msg::MapRequest) onRequest(frame.payload);
        else if (frame.type == Msg::MapChunk) onChunk(reader);
        else onRefusal(reader);
    } catch (const std::exception& fault) {
        line.error = status = std::string("MAP ERROR: ") + fault.what();
        // The failure is reported for the room of the download if there is one, which may not be
        // the room we know yet.
        reportFailure(receiver.id != 0 ? receiver.id : lobby.room.gameId);
        stopTransfers();
    }
}

// An offer may come before the first state of its room.
bool MapTransfer::concernsUs(const maps::Offer& offered) const {
    const RoomView& room = lobby.room;
    // In our own room the map must match too, so an offer of a map that has since been replaced is
    // ignored.
    if (offered.id == room.gameId) return offered.name == room.map;
    return room.gameId == 0 || lobby.watchPending;
}

maps::PackagePtr MapTransfer::findLocally(const maps::Offer& offered) const {
    // Digests decide, not names: a map of the same name with other contents does not count as
    // found.
    if (package && package->digest == offered.digest) return package;
    const std::filesystem::path root = folders.cacheRoot();
    if (auto cached = root.empty() ? nullptr : maps::loadCache(root, offered.digest)) return cached;
    try {
        auto built = maps::build(gameMods.roomDataVfs(), offered.name);
        return built->digest == offered.digest ? built : nullptr;
    } catch (const std::exception&) {
        // A map that cannot be built here is simply not found, and the caller downloads it.
        return nullptr;
    }
}

void MapTransfer::onOffer(ByteView payload) {
    const auto offered = readWhole<maps::Offer>(payload);
    if (!offered) throw std::runtime_error("invalid map offer");
    const bool isUnderWay =
        isDownloading() && receiver.id == offered->id && receiver.digest == offered->digest;
    // A repeated offer of the package that is already arriving must not start the download over.
    if (!concernsUs(*offered) || isUnderWay) return;
    expect(*offered);
    // take() copies this name to `packageMap`, so it is set before either way of getting the
    // package.
    incomingMap = offered->name;
    if (auto known = findLocally(*offered)) return take(std::move(known), offered->id);
    requestDownload();
    status = "DOWNLOADING MAP 0%";
}

// The package may have been made anew since it was offered. The server must hear of that, or it waits for the
// old one in vain and drops us.
void MapTransfer::onRequest(ByteView payload) {
    onUploadRequest(payload);
    if (isUploading()) return;
    // No upload began, so the request did not fit our package. With both cleared, step() offers
    // the current one.
    isOffered = false;
    verifiedFor = 0;
}

void MapTransfer::onChunk(Reader& reader) {
    const maps::Receiver::Progress progress = receiver.append(reader);
    // The percentage is rounded down: 3 of 8 parts show as 37%.
    if (progress == maps::Receiver::More)
        status = "DOWNLOADING MAP " + std::to_string(receiver.data.size() * 100 / receiver.size) + "%";
    if (progress != maps::Receiver::Complete) return;
    didHeavyWork = true;
    take(maps::decode(std::move(receiver.data), receiver.digest), receiver.id);
}

void MapTransfer::take(maps::PackagePtr verified, std::uint32_t roomId) {
    packageMap = incomingMap;
    // A package is here, so a wait for another try has no purpose any more.
    retryAtMs.reset();
    accept(std::move(verified), roomId);
}

void MapTransfer::onRefusal(Reader& reader) {
    const auto [roomId, reason] = read<maps::Refusal>(reader);
    if (!reader.ok || roomId != lobby.room.gameId) return;
    // While a start request is out, a refusal is taken as the answer to it, and the map's own
    // state stays as it is. The exchange makes this hold for one refusal only.
    if (std::exchange(lobby.startSent, false)) {
        lobby.startRefusal = reason;
        return;
    }
    sender = {};
    status = "MAP ERROR: " + reason;
    constexpr unsigned mostRetries = 3;  // Then the host is told, who may choose another map.
    if (const auto again = retries < mostRetries ? retryAfter(reason) : std::nullopt) {
        // step() offers again at this time. Without one, `isOffered` stays set and the error
        // remains until something else calls for a new offer.
        retryAtMs = again;
        status += " (TRYING AGAIN)";
    } else {
        line.error = status;
    }
}

}  // namespace vh::net
