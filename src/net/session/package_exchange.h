#pragma once

#include "net/packages/cache.h"
#include "net/packages/transfer.h"
#include "net/session/session_room.h"

#include <filesystem>

namespace vh::net {

// The application sets these before it uses the session.
struct SessionFolders {
    std::filesystem::path dataFolder;   // the installation
    std::filesystem::path cacheFolder;  // empty for the user's map folder

    // Empty when there is no place for packages.
    std::filesystem::path cacheRoot() const;
};

// What the transfers of map and game mods have in common: one package of the room, on its way down or up.
class PackageExchange {
  public:
    maps::PackagePtr package;       // built by the host, or received; none before that
    std::uint32_t verifiedFor = 0;  // the room for which the server has been told that we hold it
    std::string status;             // one line for the room screen

    // Keeps the package for the replay of the match that begins: the installation may soon have another map
    // of that name, or another picture of a flame in it. A failure only shows in the chat.
    void keepForReplay();

    bool isUploading() const { return sender.package != nullptr; }
    bool isDownloading() const { return receiver.isActive(); }

    void pump() { sender.pump(line.conn, kind.chunk); }
    // What has not arrived will not come, and what has is no longer the room's.
    void stopTransfers();
    // True once after a package was built, loaded or decoded, any of which can take longer than a frame.
    bool takeHeavyWork() { return std::exchange(didHeavyWork, false); }

  protected:
    struct Kind {
        Msg request, chunk, accepted, refused;
        const char *verified, *uploading, *invalidRequest;
        void (*saveCache)(const std::filesystem::path&, const maps::Package&, const StorageLimit&);
    };

    const Kind& kind;
    ServerLine& line;
    SessionRoom& lobby;
    const SessionFolders& folders;
    maps::Receiver receiver;
    maps::Sender sender;
    bool didHeavyWork = false;
    unsigned retries = 0;

    PackageExchange(const Kind& packageKind, ServerLine& serverLine, SessionRoom& sessionRoom,
                    const SessionFolders& sessionFolders)
        : kind(packageKind), line(serverLine), lobby(sessionRoom), folders(sessionFolders) {}

    // Throws for an offer that cannot be.
    void expect(const maps::Offer& offer);
    void requestDownload();
    void onUploadRequest(ByteView payload);
    // Makes the package the room's and tells the server.
    void accept(maps::PackagePtr verified, std::uint32_t roomId);
    // Tells the server `status` as the reason.
    void reportFailure(std::uint32_t roomId);
    // When a host offers again what the server has refused, which he does until it has room. None when that
    // is no use.
    std::optional<std::uint64_t> retryAfter(std::string_view refusal);
    StorageLimit storageLimit();

  private:
    std::uint32_t lastSerial = 0;
};

}  // namespace vh::net
