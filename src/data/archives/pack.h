#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vh::hpi {

struct PackFile {
    std::string name;  // folders parted by slashes
    Bytes bytes;
};

// A bundle of these files, stored as they are: the form in which map packages are kept. The same files in the
// same order give the same bytes. Throws when a reader would refuse the bundle.
Bytes pack(const std::vector<PackFile>& files, std::uint32_t tag);

// The same bundle for whoever writes it straight from the files: the head, each file's bytes, the tail.
struct PackEntry {
    std::string_view name;
    std::uint64_t size = 0;
};
struct BundleFrame {
    Bytes head, tail;
    std::uint64_t size = 0;  // of the whole bundle
};
BundleFrame bundleFrame(std::span<const PackEntry> files, std::uint32_t tag);

}  // namespace vh::hpi
