#pragma once

#include "net/packages/transfer.h"
#include "server/packages/uploads.h"

namespace vh::srv {

// How one member of a room stands with one of the room's packages.
struct Transfer {
    // Only the host sends a package: it is offered, looked for in the cache, uploaded if need be, and
    // checked.
    net::maps::Receiver upload;
    Time uploadBegan, lastChunk;
    std::optional<Validation> validation;

    // Every member is offered the room's package, may download it, and says when it holds it.
    net::maps::Sender download;
    bool offered = false, verified = false;

    bool isUploading() const { return upload.isActive(); }
    bool isBringing() const { return isUploading() || validation; }
    bool isDownloading() const { return download.package != nullptr; }

    // Gives up all that is under way. The package is not offered again.
    void abandon();
};

// When an upload has become too slow to be worth its memory, and in which way.
struct UploadDeadline {
    Time at = never;
    const char* reason = "";
};
UploadDeadline deadlineOf(const Transfer& transfer);

}  // namespace vh::srv
