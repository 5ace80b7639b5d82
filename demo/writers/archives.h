#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <span>
#include <string>

namespace vh::demo {

enum class Method : std::uint8_t { Stored, Lz77, Zlib };

// How one file lies in its archive.
struct Packing {
    bool chunked = true;  // in slices of 64 KiB; else as it is
    Method method = Method::Zlib;
    bool scrambled = false;  // every slice once more on its own
};

struct ArchiveFile {
    std::string path;  // slashes part folders; a backslash is a letter like any other
    ByteView bytes;
    Packing packing;
};

// An archive of the classic form. It is scrambled when the low byte of the key is not 0.
Bytes packArchive(std::span<const ArchiveFile> files, std::uint32_t key);

// The newer form, in which maps and mods travel.
Bytes packBundle(std::span<const ArchiveFile> files);

}  // namespace vh::demo
