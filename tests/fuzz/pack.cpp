#include "data/archives/pack.h"

#include "tests/fuzz/archive_reader.h"

#include <map>

// What a pack holds can be packed again, and then reads the same.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::vector<vh::hpi::PackFile> files;
    readArchive(data, size, vh::hpi::bundleVersion, [&](const vh::hpi::Entry& entry, vh::Bytes bytes) {
        if (bytes.size() != entry.size) __builtin_trap();
        // Folders without a name vanish when they are read back.
        if (entry.name.starts_with('/') || entry.name.find("//") != std::string::npos) return;
        files.push_back({entry.name, std::move(bytes)});
    });
    vh::Bytes packed;
    try {
        packed = vh::hpi::pack(files, 0);
    } catch (const std::runtime_error&) {
        return 0;  // names of one folder deeper than bundles may have
    }
    std::multimap<std::string, vh::Bytes> expected, found;
    for (vh::hpi::PackFile& file : files) expected.emplace(file.name, std::move(file.bytes));
    readArchive(
        packed.data(), packed.size(), vh::hpi::bundleVersion,
        [&](const vh::hpi::Entry& entry, vh::Bytes bytes) { found.emplace(entry.name, std::move(bytes)); });
    if (expected != found) __builtin_trap();
    return 0;
}
