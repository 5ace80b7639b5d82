#pragma once

#include "base/stop_token.h"
#include "net/packages/package.h"

// A map package holds one map and nothing but what that map refers to: its companion files, the definitions
// and art of its features, and its AI profiles. The same files give the same bytes on every machine.
// Everything here throws a text for the player, and may run on any thread.
namespace vh::net::maps {

// The one fault which says that the bytes are not the package that was meant.
struct ChecksumMismatch : std::runtime_error {
    ChecksumMismatch() : std::runtime_error("map checksum mismatch") {}
};

// The bytes alone: nothing is checked but the sizes.
Bytes encode(const std::string& mapPath, const hpi::FileMap& files);

// Checks bytes from a stranger. With an empty `expectedDigest` any digest will do.
PackagePtr decode(Bytes bytes, std::string_view expectedDigest, const StopToken& stop = {});

}  // namespace vh::net::maps
