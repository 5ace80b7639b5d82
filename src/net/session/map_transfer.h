#pragma once

#include "net/session/mod_transfer.h"

#include <future>

namespace vh::net {

// How the host's last request for another map ended.
struct MapChangeResult {
    enum Status : std::uint8_t { None, Accepted, Refused, TimedOut };

    std::uint32_t number = 0;
    Status status = None;
    std::string text;  // the server's reason for a refusal
};

// The map of the room. The host offers its package and may ask for another map. A member looks for an offered
// package in memory, in the cache and in its installation, in that order, and only then downloads it.
class MapTransfer : public PackageExchange {
  public:
    bool mapError = false;  // The host could not build the package.
    MapChangeResult mapChangeResult;

    MapTransfer(ServerLine& serverLine, SessionRoom& sessionRoom, const SessionFolders& sessionFolders,
                const ModTransfer& modTransfer);

    // False, with the reason in the room's `refusalText`, when the change cannot be asked for. A map that
    // cannot be played becomes known later, as a refusal. Asking for what the room has already only makes the
    // host offer a map again that has failed.
    bool setRoomMap(const std::string& map, std::uint8_t seats, bool scenario, std::uint8_t starts);
    // The number of the change that the server has not answered yet, or 0.
    std::uint32_t mapChangePending() const { return change.number; }
    // True while its package is made, which takes real time.
    bool isPacking() const { return packing.valid(); }

    // The rest is for MpClient.
    bool isReadyFor(const RoomState& state) const;
    // Builds the package for a room that is about to be asked for. False leaves the reason in `status`.
    bool prepare(const NewRoom& wanted);
    // Comes before the room view takes the state.
    void onRoomState(const RoomState& state);
    void onChangeRefused(std::uint32_t number, const std::string& reason);
    void onFrame(const Frame& frame);
    // Lets waits run out, and has the host offer a map that it has not offered yet.
    void step();
    // The package depends on the game mods, so it is built and offered anew when they change.
    void forgetPackage();
    void offerAgain();
    // For a host who switches the mods on and off: each offer is dear, and the server drops who asks for too
    // much.
    void waitForSecondThoughts();
    // Keeps the room's map among the player's own, if it is a generated one. A failure only shows in the
    // chat.
    void saveGeneratedMap();
    void dropChange() { change = {}; }
    void reset();

  private:
    struct Change {
        std::uint32_t number = 0;
        std::optional<std::uint64_t> sentMs;  // none while the package is being made
        std::string map;
        maps::PackagePtr package;  // none when the map needs no new one
        Bytes request;
    };

    static const Kind mapKind;

    const ModTransfer& gameMods;
    std::string packageMap;   // the map that `package` belongs to, as the room calls it
    std::string incomingMap;  // the same for the package being downloaded
    // The last package that was forgotten. Who has taken over a room may have its map in no other form.
    maps::PackagePtr former;
    std::string formerMap;
    bool isOffered = false;
    std::optional<std::uint64_t> retryAtMs;
    Change change;
    std::uint32_t lastChange = 0;
    // Left to end by itself when its change is dropped.
    std::future<maps::PackagePtr> packing;
    std::uint32_t packingFor = 0;  // the number of that change

    void sendChange();
    void takePacked();
    void offer();
    maps::PackagePtr buildAnew();
    bool concernsUs(const maps::Offer& offered) const;
    maps::PackagePtr findLocally(const maps::Offer& offered) const;
    void onOffer(ByteView payload);
    void onRequest(ByteView payload);
    void onChunk(Reader& reader);
    void onRefusal(Reader& reader);
    void take(maps::PackagePtr verified, std::uint32_t roomId);
    void endChange(MapChangeResult::Status outcome, std::string reason = {});
    void restart();
};

}  // namespace vh::net
