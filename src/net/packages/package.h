#pragma once

#include "base/bytes.h"
#include "sim/setup/scenario_info.h"

#include <map>
#include <memory>

namespace vh::hpi {
using FileMap = std::map<std::string, Bytes>;
}

namespace vh::net::maps {

constexpr std::uint64_t maxPackageBytes = 256 << 20;
constexpr std::uint64_t maxAiProfileBytes = 256 << 10;

// Memory that the pictures of a package may take beyond what honest ones do, which grow with their files. If
// a map or a mod of yours is refused for its pictures, raise this.
constexpr std::uint64_t freePictureBytes = 256 << 20;

// A map with all that it needs, or the files of a room's game mods, as one string of bytes that is known by
// its digest. Only the decoders hand one out, so it has passed every check. It never changes and may be
// shared by threads. No path inside it ever becomes a path on a disk.
struct Package {
    std::string name;    // the path of the map, or the names of the mod packs
    std::string digest;  // SHA-256 of `bytes` in lower-case hexadecimal
    std::shared_ptr<const hpi::FileMap> files;
    Bytes bytes;
    // Of a map, judged without unit types. It is read with the rest, so that no network thread has to.
    sim::ScenarioInfo scenario;
};
using PackagePtr = std::shared_ptr<const Package>;

std::string digestOf(ByteView bytes);
bool validDigest(std::string_view text);

// True for a relative path of at most 512 bytes that is its own name key and leads nowhere but down.
bool isPackagePath(std::string_view path);
// True for a package path without control characters, as those of maps must be.
bool safePath(std::string_view path);
bool aiProfilePath(std::string_view path);

// Appends the file table that both kinds of package end with. `kind` is "map" or "mod", and begins the text
// that is thrown for an AI profile that is too large.
Bytes withFileTable(ByteView head, const hpi::FileMap& files, std::string_view kind, const char* tooLarge);

// Frames may share their data, so that some kilobytes can ask everybody who plays for gigabytes. Throws for
// such pictures.
void requireModestPictures(const hpi::FileMap& files);

// A copy in memory that is cheap to touch for the first time.
Bytes largeCopy(ByteView bytes);

}  // namespace vh::net::maps
