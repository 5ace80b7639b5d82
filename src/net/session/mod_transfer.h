#pragma once

#include "net/session/package_exchange.h"

namespace vh::hpi {
class Vfs;
}

namespace vh::net {

// The game mods of the room: the packs that this client brings as a host, the package that all members must
// hold, and the data sets that follow from it.
class ModTransfer : public PackageExchange {
  public:
    ModTransfer(ServerLine& serverLine, SessionRoom& sessionRoom, const SessionFolders& sessionFolders);

    // Both lists are sorted, and together hold at most 64 installed packs.
    const std::vector<std::string>& selectedModPacks() const { return selected; }
    const std::vector<std::string>& alwaysModPacks() const { return always; }
    std::vector<std::string> hostGameModPacks() const;
    // What in the packs that this client has offered as a host does nothing.
    const std::vector<std::string>& doubtsAboutMods() const { return doubts; }

    void rescanAlwaysGameMods();
    void setGameModsAllowed(bool allow);
    // A host's room gets the new choice after half a second. It is not taken while a package is on its way.
    void setGameModPacks(std::vector<std::string> packs);

    // Mounts the data from which the host of a room with these rules builds its map package. It owns what it
    // needs, so it may run on any thread.
    std::function<hpi::Vfs()> hostData(const GameOptions& options) const;
    // The data from which the host of our room builds its map package, whoever that is.
    hpi::Vfs roomDataVfs() const;
    // The data that the room's game is played on. Throws "game mods not verified".
    hpi::Vfs modVfs(std::vector<std::string> cosmeticPacks, bool cosmeticInUse,
                    std::vector<std::string>& leftOut) const;

    // The rest is for MpClient.
    bool isReadyFor(const RoomState& state) const;
    // A room keeps its mods when its host leaves: the next one goes on with them, whatever he would have
    // chosen, until he chooses others.
    void inherit();
    bool isOfferScheduled() const { return offerAtMs.has_value(); }
    bool isOfferDue() const;
    // The server was busy, and the next offer is the last one again.
    bool isRetrying() const { return retries > 0 && package; }
    void offer();
    void reset();
    void onFrame(const Frame& frame);

  private:
    static const Kind modKind;

    bool allowed = true;
    std::vector<std::string> selected, always, doubts;
    std::uint32_t offeredFor = 0;
    bool isInherited = false;  // `package` is of another host, and its packs may not be installed here.
    std::optional<std::uint64_t> offerAtMs;
    // The server ignores an offer while it still looks at the one before, and would wait for ever for an
    // upload that the new choice has replaced.
    bool isOfferOpen = false;

    void onOffer(ByteView payload);
    void onChunk(Reader& reader);
    void fail(std::string_view reason);
};

}  // namespace vh::net
