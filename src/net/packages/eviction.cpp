#include "net/packages/eviction.h"

#include "base/files.h"
#include "net/packages/package.h"
#include "net/packages/storage.h"
#include "platform/open_file.h"

#include <algorithm>

namespace vh::net {

namespace {

namespace fs = std::filesystem;

struct Package {
    fs::file_time_type written;
    fs::path file;
    std::uint64_t size = 0;
};

template <class Use>
void forEachFile(const fs::path& folder, Use use) {
    std::error_code fault, unknown;
    for (fs::directory_iterator entry(folder, fault), end; !fault && entry != end; entry.increment(fault))
        if (entry->is_regular_file(unknown)) use(entry->path());
}

// The beginnings of all replays, in which the digests of their packages stand as text: that also holds for
// replays of other versions, and for those that are being recorded.
std::string replayHeads(const fs::path& folder) {
    constexpr std::uint64_t headSize = 4096;
    std::string heads;
    forEachFile(folder, [&](const fs::path& path) {
        if (utf8(path.filename()).find(".vhrep") == std::string::npos) return;
        try {
            const platform::OpenFile file(path);
            Bytes head(std::min(file.size(), headSize));
            if (file.read(0, head)) heads.append(head.begin(), head.end());
        } catch (const std::runtime_error&) {
            // It has been renamed or removed meanwhile.
        }
    });
    return heads;
}

std::vector<Package> unneeded(const fs::path& folder, const StorageLimit& limit) {
    const std::string heads = replayHeads(limit.replays) + limit.inUse;
    std::vector<Package> packages;
    forEachFile(folder, [&](const fs::path& path) {
        const std::string digest = utf8(path.stem());
        if (!maps::validDigest(digest) || heads.find(digest) != std::string::npos) return;
        std::error_code gone;
        const Package package{fs::last_write_time(path, gone), path, fs::file_size(path, gone)};
        if (!gone) packages.push_back(package);
    });
    std::ranges::sort(packages, {}, &Package::written);
    return packages;
}

}  // namespace

void makeRoom(const fs::path& folder, std::uint64_t needed, const StorageLimit& limit) {
    if (limit.quota == 0) return;
    std::uint64_t used = storageUsage(folder);
    const auto fits = [&](std::uint64_t taken) {
        return taken <= limit.quota && needed <= limit.quota - taken;
    };
    if (fits(used)) return;

    const std::vector<Package> packages = unneeded(folder, limit);
    std::uint64_t spare = 0, removed = 0;
    for (const Package& package : packages) spare += package.size;
    if (fits(used - std::min(used, spare)))
        for (auto package = packages.begin(); package != packages.end() && !fits(used); ++package) {
            std::error_code fault;
            if (!fs::remove(package->file, fault)) continue;
            used -= std::min(used, package->size);
            removed += package->size;
        }
    if (removed != 0 && limit.onRemoved) limit.onRemoved(removed);
    storageRoom(used, needed, limit.quota);
}

}  // namespace vh::net
