/*
 * Keeps a file to one holder with an exclusive flock that lasts as long as the open descriptor.
 * Both create and open hand their descriptor to lock, which owns it from then on and confirms that
 * the name still leads to the same file. Reads and writes carry their own offset, so threads share
 * no file position. Renaming and removing go by the stored name, which therefore has to follow
 * each successful rename.
 */
#include "platform/locked_file.h"
#include "platform/sync_folder_linux.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace vh::platform {

namespace {

// Not blocking: a pipe under the name of one of our files must not keep us waiting.
constexpr int everyFile = O_RDWR | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK;

// Repeats a positioned read or write until all of `bytes` is through.
template <class Span, class Call>
bool moveAll(std::uint64_t offset, Span bytes, Call call) {
    // The system may move less than asked, so the loop goes on behind the part that is done. Empty
    // input succeeds at once.
    while (!bytes.empty()) {
        const ssize_t moved = call(bytes, static_cast<off_t>(offset));
        // A signal came before anything was moved; the same call is simply repeated.
        if (moved < 0 && errno == EINTR) continue;
        // Zero bytes from a read mean the end of the file: a range that reaches past it is a
        // failure, not a short result.
        if (moved <= 0) return false;
        offset += static_cast<std::uint64_t>(moved);
        bytes = bytes.subspan(static_cast<std::size_t>(moved));
    }
    return true;
}

// With the link, the file has both names until the unlink. If either way finds the name taken,
// errno is left at EEXIST for rename() to read.
bool renameToFreeName(const char* from, const char* to) {
    if (::renameat2(AT_FDCWD, from, AT_FDCWD, to, RENAME_NOREPLACE) == 0) return true;
    // Some file systems do not know the flag. A link never replaces either.
    if ((errno != EINVAL && errno != ENOSYS) || ::link(from, to) != 0) return false;
    ::unlink(from);
    return true;
}

}  // namespace

// Between opening and locking, another holder may have removed or renamed the file.
std::optional<LockedFile> LockedFile::lock(std::intptr_t opened, const std::filesystem::path& file) {
    if (opened == closed) return std::nullopt;
    // Takes the descriptor before any check, so that each early return below closes it and with it
    // drops the lock.
    LockedFile locked(opened, file);
    const int descriptor = static_cast<int>(opened);
    struct stat held {};
    struct stat named {};
    // LOCK_NB makes a file held elsewhere fail at once instead of waiting. lstat does not follow a
    // symbolic link put under the name.
    if (::flock(descriptor, LOCK_EX | LOCK_NB) != 0 || ::fstat(descriptor, &held) != 0 ||
        ::lstat(file.c_str(), &named) != 0)
        return std::nullopt;
    // Device and inode together identify a file. If they differ, the lock is on a file that no
    // longer bears this name, and another holder could lock the one that does.
    if (!S_ISREG(held.st_mode) || held.st_dev != named.st_dev || held.st_ino != named.st_ino)
        return std::nullopt;
    return locked;
}

// O_EXCL makes an existing name fail, so no file of somebody else's is opened as a new one.
std::optional<LockedFile> LockedFile::create(const std::filesystem::path& file) {
    return lock(::open(file.c_str(), everyFile | O_CREAT | O_EXCL, 0666), file);
}

std::optional<LockedFile> LockedFile::open(const std::filesystem::path& file) {
    return lock(::open(file.c_str(), everyFile), file);
}

LockedFile::~LockedFile() {
    if (handle != closed) ::close(static_cast<int>(handle));
}

std::optional<std::uint64_t> LockedFile::size() const {
    struct stat status {};
    if (::fstat(static_cast<int>(handle), &status) != 0) return std::nullopt;
    return static_cast<std::uint64_t>(status.st_size);
}

bool LockedFile::read(std::uint64_t offset, std::span<std::uint8_t> into) const {
    return moveAll(offset, into, [this](std::span<std::uint8_t> rest, off_t at) {
        return ::pread(static_cast<int>(handle), rest.data(), rest.size(), at);
    });
}

bool LockedFile::write(std::uint64_t offset, ByteView bytes) const {
    return moveAll(offset, bytes, [this](ByteView rest, off_t at) {
        return ::pwrite(static_cast<int>(handle), rest.data(), rest.size(), at);
    });
}

bool LockedFile::truncate(std::uint64_t size) const {
    return ::ftruncate(static_cast<int>(handle), static_cast<off_t>(size)) == 0;
}

// fdatasync also writes the metadata needed to read the data back, such as a new size, but leaves
// out the time stamps.
bool LockedFile::sync() const { return ::fdatasync(static_cast<int>(handle)) == 0; }

Renamed LockedFile::rename(const std::filesystem::path& to, IfTaken ifTaken) {
    const bool done = ifTaken == IfTaken::Replace ? std::rename(name.c_str(), to.c_str()) == 0
                                                  : renameToFreeName(name.c_str(), to.c_str());
    // errno is still that of the failed rename here; another system call in between could change
    // it.
    if (!done) return errno == EEXIST ? Renamed::NameTaken : Renamed::Failed;
    name = to;
    // The new name is an entry in the folder, not part of the file, so syncing the file alone
    // would not keep it.
    syncFolderOf(to);
    return Renamed::Done;
}

bool LockedFile::remove() { return ::unlink(name.c_str()) == 0; }

}  // namespace vh::platform
