#include "net/packages/cache.h"

#include "base/files.h"
#include "data/archives/pack.h"
#include "net/packages/map_package.h"
#include "net/packages/mod_package.h"
#include "net/packages/storage.h"
#include "platform/large_results.h"
#include "platform/open_file.h"

#include <optional>

namespace vh::net {

namespace {

namespace fs = std::filesystem;

constexpr std::string_view mapFolder = "MapCache", modFolder = "ModCache";

// 0 for a file that is not there.
std::uint64_t sizeOf(const fs::path& file) {
    std::error_code missing;
    const std::uint64_t size = fs::file_size(file, missing);
    return missing ? 0 : size;
}

std::optional<Bytes> readEntry(const fs::path& file, std::uint64_t size) {
    try {
        Bytes bytes;
        platform::reserveLarge(bytes, size);
        bytes.resize(size);
        if (platform::OpenFile(file).read(0, bytes)) return bytes;
    } catch (const std::runtime_error&) {
        // A file that cannot be opened is a miss like any other.
    }
    return std::nullopt;
}

// A file of another size is a damaged one, which the next save replaces.
std::optional<Bytes> loadEntry(const fs::path& file, std::uint64_t budget, std::uint64_t expectedSize,
                               const char* overBudget) {
    const std::uint64_t size = sizeOf(file);
    if (size == 0 || size > maps::maxPackageBytes || (expectedSize != 0 && size != expectedSize))
        return std::nullopt;
    if (size > budget) throw std::runtime_error(overBudget);
    return readEntry(file, size);
}

// One file of the map cache, as it should be.
struct MapFile {
    fs::path path;
    std::vector<ByteView> pieces;
    std::uint64_t size = 0;
};

void storeMapFiles(const fs::path& root, std::vector<MapFile> files, std::uint64_t quota) {
    std::erase_if(files, [](const MapFile& file) { return sizeOf(file.path) == file.size; });
    if (quota != 0 && !files.empty()) {
        std::uint64_t used = maps::cacheUsage(root);
        std::uint64_t needed = 0;
        for (const MapFile& file : files) {
            used -= std::min(used, sizeOf(file.path));
            needed += file.size;
        }
        storageRoom(used, needed, quota);
    }
    for (const MapFile& file : files) maps::publishMapFile(file.path, file.pieces, file.size);
}

hpi::BundleFrame frameFor(const hpi::FileMap& files) {
    std::vector<hpi::PackEntry> entries;
    for (const auto& [path, content] : files) entries.push_back({path, content.size()});
    return hpi::bundleFrame(entries, 0);
}

}  // namespace

std::uint64_t maps::cacheUsage(const fs::path& root) {
    return storageUsage(root / mapFolder) + storageUsage(root / userMapFolder, generatedMark);
}

void maps::publishMapFile(const fs::path& file, std::span<const ByteView> pieces, std::uint64_t size) {
    const Written outcome = writeAtomic(file, pieces);
    if (outcome == Written::NotSaved) throw std::runtime_error("could not save map file");
    // Another program may have published the same file first, and be reading it.
    if (outcome == Written::NotPublished && sizeOf(file) != size)
        throw std::runtime_error("could not publish map file: " + utf8(file));
}

void maps::saveCache(const fs::path& root, const Package& package, std::uint64_t quota) {
    if (!validDigest(package.digest)) throw std::runtime_error("invalid map cache key");
    const MapFile plain{
        root / mapFolder / (package.digest + ".vhmap"), {package.bytes}, package.bytes.size()};
    hpi::BundleFrame frame;
    try {
        frame = frameFor(*package.files);
    } catch (const std::runtime_error&) {
        // Not every package fits a bundle. Its replays still need it.
        storeMapFiles(root, {plain}, quota);
        throw;
    }
    MapFile bundle{root / mapFolder / (package.digest + ".kmp"), {frame.head}, frame.size};
    for (const auto& [path, content] : *package.files) bundle.pieces.push_back(content);
    bundle.pieces.push_back(frame.tail);
    storeMapFiles(root, {plain, bundle}, quota);
}

maps::PackagePtr maps::loadCache(const fs::path& root, const std::string& digest, std::uint64_t budget,
                                 std::uint64_t expectedSize, const StopToken& stop) {
    if (!validDigest(digest)) return nullptr;
    const fs::path file = root / mapFolder / (digest + ".vhmap");
    auto bytes = loadEntry(file, budget, expectedSize, "cached map size/budget mismatch");
    try {
        return bytes ? decode(std::move(*bytes), digest, stop) : nullptr;
    } catch (const ChecksumMismatch&) {
        std::error_code ignored;
        fs::remove(file, ignored);
    } catch (const std::runtime_error&) {
        // The file is what its name says, so it stays.
    }
    return nullptr;
}

void maps::sweepCaches(const fs::path& root) {
    for (const std::string_view folder : {mapFolder, modFolder, userMapFolder})
        removeStaleTemporaries(root / folder);
}

void mods::saveCache(const fs::path& root, const maps::Package& package, std::uint64_t quota) {
    if (!maps::validDigest(package.digest)) throw std::runtime_error("invalid mod cache key");
    const fs::path file = root / modFolder / (package.digest + ".vhmods");
    const std::uint64_t present = sizeOf(file);
    if (present == package.bytes.size() && readEntry(file, present) == package.bytes) return;
    if (quota != 0) {
        const std::uint64_t used = storageUsage(root / modFolder);
        storageRoom(used - std::min(used, present), package.bytes.size(), quota);
    }
    const ByteView whole = package.bytes;
    if (writeAtomic(file, {&whole, 1}) != Written::Done) throw std::runtime_error("cannot save mod cache");
}

maps::PackagePtr mods::loadCache(const fs::path& root, const std::string& digest, std::uint64_t budget,
                                 std::uint64_t expectedSize) {
    if (!maps::validDigest(digest)) return nullptr;
    auto bytes = loadEntry(root / modFolder / (digest + ".vhmods"), budget, expectedSize,
                           "cached mod size/budget mismatch");
    try {
        return bytes ? decode(std::move(*bytes), digest) : nullptr;
    } catch (const std::runtime_error&) {
        return nullptr;
    }
}

}  // namespace vh::net
