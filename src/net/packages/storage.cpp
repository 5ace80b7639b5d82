/*
 * Measures folders of stored files, holds them to a quota and puts new files into them. A file is
 * written and synced under a random temporary name in its target folder and then renamed, so its
 * final name never stands for half a file. If the process dies in between, the temporary stays,
 * and removeStaleTemporaries knows it by the form of its name.
 */
#include "net/packages/storage.h"

#include "base/files.h"
#include "net/link/crypto.h"
#include "platform/locked_file.h"

namespace vh {

namespace {

namespace fs = std::filesystem;

// A temporary name is the final one with ".<16 hexadecimal digits>.tmp" behind it.
using TemporaryMark = std::array<std::uint8_t, 8>;

// For "a.b.<digits>.tmp" the stem is "a.b.<digits>" and its extension ".<digits>". The test for
// emptiness must come before substr(1), which throws on an empty string.
bool isTemporary(const fs::path& file) {
    TemporaryMark mark;
    const std::string digits = utf8(file.stem().extension());
    return file.extension() == ".tmp" && !digits.empty() && crypto::fromHex(digits.substr(1), mark);
}

bool writeAll(const platform::LockedFile& file, std::span<const ByteView> pieces) {
    std::uint64_t offset = 0;
    for (const ByteView piece : pieces) {
        if (!file.write(offset, piece)) return false;
        offset += piece.size();
    }
    return file.sync();
}

}  // namespace

std::uint64_t storageUsage(const fs::path& folder, std::string_view prefix, std::uint64_t entryLimit) {
    if (!fs::exists(folder)) return 0;
    std::uint64_t entries = 0, total = 0;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
        // Entries without the prefix count too, since the limit bounds the work of the walk.
        if (++entries > entryLimit) throw std::runtime_error("storage directory entry limit reached");
        if (!utf8(entry.path().filename()).starts_with(prefix)) continue;
        // This comes before the size is read, because file_size follows links.
        if (entry.is_symlink()) throw std::runtime_error("storage contains a symlink");
        // This fails for a folder, and for a file that another writer has renamed meanwhile.
        std::error_code noFile;
        const std::uint64_t size = entry.file_size(noFile);
        if (noFile) continue;
        if (size > UINT64_MAX - total) throw std::runtime_error("storage size overflow");
        total += size;
    }
    return total;
}

// With a quota of 100 and 90 used, 10 more fit and 11 throw. Testing used > quota first keeps the
// subtraction from wrapping.
void storageRoom(std::uint64_t used, std::uint64_t needed, std::uint64_t quota) {
    if (quota != 0 && (used > quota || needed > quota - used))
        throw std::runtime_error("storage quota reached");
}

Written writeAtomic(const fs::path& file, std::span<const ByteView> pieces) {
    // A folder that cannot be made shows itself when the temporary cannot be created.
    std::error_code ignored;
    fs::create_directories(file.parent_path(), ignored);
    const std::string mark = crypto::toHex(crypto::randomVec(sizeof(TemporaryMark)));
    auto temporary = platform::LockedFile::create(fs::path(file).concat(".").concat(mark).concat(".tmp"));
    if (!temporary) return Written::NotSaved;
    const bool isSaved = writeAll(*temporary, pieces);
    if (isSaved && temporary->rename(file, platform::IfTaken::Replace) == platform::Renamed::Done)
        return Written::Done;
    temporary->remove();
    // NotPublished means that the data reached the disk but the rename failed.
    return isSaved ? Written::NotPublished : Written::NotSaved;
}

void removeStaleTemporaries(const fs::path& folder) {
    // The hour spares temporaries that another writer may still be filling.
    const auto longAgo = fs::file_time_type::clock::now() - std::chrono::hours(1);
    std::error_code fault, ignored;
    for (fs::directory_iterator entry(folder, fault), end; !fault && entry != end; entry.increment(fault))
        if (isTemporary(entry->path()) && entry->last_write_time(ignored) < longAgo)
            fs::remove(*entry, ignored);
}

}  // namespace vh
