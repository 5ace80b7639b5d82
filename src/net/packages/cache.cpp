#include "net/packages/cache.h"

#include "base/files.h"
#include "data/archives/archive.h"
#include "data/archives/pack.h"
#include "net/packages/cache_folders.h"
#include "net/packages/eviction.h"
#include "net/packages/map_package.h"
#include "net/packages/mod_package.h"
#include "net/packages/storage.h"
#include "platform/large_results.h"
#include "platform/open_file.h"

#include <optional>

namespace vh::net {

namespace {

namespace fs = std::filesystem;

constexpr const char* mapOverBudget = "cached map size/budget mismatch";

struct OverBudget : std::runtime_error {
    using std::runtime_error::runtime_error;
};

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
    if (size > budget) throw OverBudget(overBudget);
    return readEntry(file, size);
}

// A bundle holds the files of a package, and the same files make the same bytes again.
std::optional<Bytes> unpackBundle(const fs::path& file, std::uint64_t budget, std::uint64_t expectedSize) {
    const hpi::Archive bundle(file);
    hpi::FileMap files;
    std::string map;
    std::uint64_t total = 0;
    for (const hpi::Entry& entry : bundle.entries) {
        if (entry.isDirectory) continue;
        total += entry.size;
        // Damage must not pass for a lack of memory, or nobody could play this map again.
        if (total > maps::maxPackageBytes) throw std::runtime_error("larger than any package");
        if (expectedSize != 0 && total > expectedSize) return std::nullopt;
        if (total > budget) throw OverBudget(mapOverBudget);
        if (entry.name.ends_with(".tnt")) map = entry.name;
        files.emplace(entry.name, bundle.read(entry));
    }
    Bytes bytes = maps::encode(map, files);
    if (expectedSize != 0 && bytes.size() != expectedSize) return std::nullopt;
    if (bytes.size() > budget) throw OverBudget(mapOverBudget);
    return bytes;
}

bool canBeRead(const fs::path& file) try {
    constexpr std::uint64_t pieceSize = 1 << 20;
    const platform::OpenFile whole(file);
    Bytes piece;
    for (std::uint64_t offset = 0; offset < whole.size(); offset += piece.size()) {
        piece.resize(std::min(pieceSize, whole.size() - offset));
        if (!whole.read(offset, piece)) return false;
    }
    return true;
} catch (const std::runtime_error&) {
    return false;
}

// A bundle that makes no sense is not the one that was saved. But it may be the only copy of its map, and a
// virus scanner or a busy disk can keep a sound one from us: it is damaged only if it can be read whole, and
// still makes no sense after that.
std::optional<Bytes> bytesFromBundle(const fs::path& file, std::uint64_t budget, std::uint64_t expectedSize) {
    if (sizeOf(file) == 0) return std::nullopt;
    for (bool isReadable = false;; isReadable = true) {
        try {
            return unpackBundle(file, budget, expectedSize);
        } catch (const OverBudget&) {
            throw;
        } catch (const std::runtime_error&) {
            if (isReadable) throw maps::ChecksumMismatch();
            if (!canBeRead(file)) return std::nullopt;
        }
    }
}

hpi::BundleFrame frameFor(const hpi::FileMap& files) {
    std::vector<hpi::PackEntry> entries;
    for (const auto& [path, content] : files) entries.push_back({path, content.size()});
    return hpi::bundleFrame(entries, 0);
}

bool holds(const Bytes& content, std::span<const ByteView> pieces) {
    ByteView rest = content;
    for (const ByteView piece : pieces) {
        if (!std::ranges::equal(rest.first(std::min(rest.size(), piece.size())), piece)) return false;
        rest = rest.subspan(piece.size());
    }
    return rest.empty();
}

// Whether the file holds these pieces, which have `size` bytes together. A damaged one only takes room from
// its successor.
bool isThere(const fs::path& file, std::span<const ByteView> pieces, std::uint64_t size) {
    const std::uint64_t present = sizeOf(file);
    if (present == 0) return false;
    const std::optional<Bytes> content = present == size ? readEntry(file, size) : Bytes();
    if (content && holds(*content, pieces)) return true;
    std::error_code ignored;
    if (content) fs::remove(file, ignored);
    return false;
}

}  // namespace

void maps::publishMapFile(const fs::path& file, std::span<const ByteView> pieces, std::uint64_t size) {
    const Written outcome = writeAtomic(file, pieces);
    if (outcome == Written::NotSaved) throw std::runtime_error("could not save map file");
    // Another program may have published the same file first, and be reading it.
    if (outcome == Written::NotPublished && sizeOf(file) != size)
        throw std::runtime_error("could not publish map file: " + utf8(file));
}

void maps::saveCache(const fs::path& root, const Package& package, const StorageLimit& limit) {
    if (!validDigest(package.digest)) throw std::runtime_error("invalid map cache key");
    const fs::path plain = root / mapFolder / (package.digest + ".vhmap"),
                   bundle = root / mapFolder / (package.digest + ".kmp");
    const auto save = [&](const fs::path& file, std::span<const ByteView> pieces, std::uint64_t size) {
        if (isThere(file, pieces, size)) return;
        makeRoom(root / mapFolder, size, limit);
        publishMapFile(file, pieces, size);
    };
    const auto savePlain = [&] { save(plain, std::array{ByteView(package.bytes)}, package.bytes.size()); };

    hpi::BundleFrame frame;
    try {
        frame = frameFor(*package.files);
    } catch (const std::runtime_error&) {
        // Not every package fits a bundle. Its replays still need it.
        savePlain();
        throw;
    }
    // Other programs may put the files in another order, which a bundle does not keep.
    if (encode(package.name, *package.files) != package.bytes) savePlain();
    std::vector<ByteView> pieces = {frame.head};
    for (const auto& [path, content] : *package.files) pieces.push_back(content);
    pieces.push_back(frame.tail);
    save(bundle, pieces, frame.size);
}

maps::PackagePtr maps::loadCache(const fs::path& root, const std::string& digest, std::uint64_t budget,
                                 std::uint64_t expectedSize, const StopToken& stop) {
    if (!validDigest(digest)) return nullptr;
    const fs::path plain = root / mapFolder / (digest + ".vhmap"),
                   bundle = root / mapFolder / (digest + ".kmp");
    for (const fs::path& file : {plain, bundle}) {
        try {
            auto bytes = file == plain ? loadEntry(file, budget, expectedSize, mapOverBudget)
                                       : bytesFromBundle(file, budget, expectedSize);
            if (bytes) return decode(std::move(*bytes), digest, stop);
        } catch (const OverBudget&) {
            throw;
        } catch (const ChecksumMismatch&) {
            // Beside a plain file the bundle may well give other bytes: see `saveCache`.
            std::error_code ignored;
            if (file == plain || sizeOf(plain) == 0) fs::remove(file, ignored);
        } catch (const std::runtime_error&) {
            // The file is what its name says, so it stays.
        }
    }
    return nullptr;
}

void maps::sweepCaches(const fs::path& root) {
    for (const std::string_view folder : {mapFolder, modFolder, userMapFolder})
        removeStaleTemporaries(root / folder);
}

void mods::saveCache(const fs::path& root, const maps::Package& package, const StorageLimit& limit) {
    if (!maps::validDigest(package.digest)) throw std::runtime_error("invalid mod cache key");
    const fs::path folder = root / modFolder, file = folder / (package.digest + ".vhmods");
    const std::array whole = {ByteView(package.bytes)};
    if (isThere(file, whole, package.bytes.size())) return;
    makeRoom(folder, package.bytes.size(), limit);
    if (writeAtomic(file, whole) != Written::Done) throw std::runtime_error("cannot save mod cache");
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
