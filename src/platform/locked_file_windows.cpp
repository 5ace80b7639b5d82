/*
 * Keeps a file to one holder through the sharing mode it is opened with, so the lock begins with
 * the handle and ends when that is closed. Reads and writes pass their offset along with each call
 * and go through one loop. Renaming and deleting work by name while the handle stays open, and a
 * rename waits a little for other programs to let go.
 */
#include "platform/locked_file.h"
#include "platform/windows_api.h"

#include <algorithm>

namespace vh::platform {

namespace {

HANDLE native(std::intptr_t handle) { return reinterpret_cast<HANDLE>(handle); }

// Not to share writing is the lock. The right to delete is not asked for here: while anybody holds that, an
// ordinary stream cannot open the file for reading.
std::intptr_t openAlone(const std::filesystem::path& file, DWORD disposition) {
    // A second call asks for writing, which the first handle does not share, and so fails. Sharing
    // deletion is what lets rename() and remove() work on the name while this handle is open.
    return reinterpret_cast<std::intptr_t>(CreateFileW(file.c_str(), GENERIC_READ | GENERIC_WRITE,
                                                       FILE_SHARE_READ | FILE_SHARE_DELETE, nullptr,
                                                       disposition, FILE_ATTRIBUTE_NORMAL, nullptr));
}

// Repeats ReadFile or WriteFile until all of `bytes` is through.
template <class Span, class Call>
bool moveAll(HANDLE file, std::uint64_t offset, Span bytes, Call call) {
    while (!bytes.empty()) {
        // On a handle opened for synchronous use this only says where to start; the call still
        // waits until it is done. An offset of 0x100000005 is split into a high part of 1 and a
        // low part of 5.
        OVERLAPPED place{};
        place.Offset = static_cast<DWORD>(offset);
        place.OffsetHigh = static_cast<DWORD>(offset >> 32);
        // The calls count in 32 bits, so a longer span goes through in pieces of at most 1 GiB.
        const DWORD part = static_cast<DWORD>(std::min<std::size_t>(bytes.size(), 1u << 30));
        DWORD moved = 0;
        // At the end of the file nothing is moved, so a read that reaches past it fails.
        if (!call(file, bytes.data(), part, &moved, &place) || moved == 0) return false;
        offset += moved;
        bytes = bytes.subspan(moved);
    }
    return true;
}

// A virus scanner looks at a file as soon as it is complete, and nobody can rename it meanwhile.
DWORD renamePatiently(const std::filesystem::path& from, const std::filesystem::path& to, DWORD flags) {
    // Six tries with five pauses between them: a file that stays held blocks the caller for about
    // half a second.
    constexpr int attempts = 6;
    constexpr DWORD pauseMs = 100;
    for (int attempt = 1;; ++attempt) {
        if (MoveFileExW(from.c_str(), to.c_str(), flags)) return ERROR_SUCCESS;
        const DWORD reason = GetLastError();
        // A refusal for lack of rights looks the same as a file being held, so it too is reported
        // only after the last try. Other errors, a taken name among them, return at once.
        const bool isHeld = reason == ERROR_SHARING_VIOLATION || reason == ERROR_LOCK_VIOLATION ||
                            reason == ERROR_ACCESS_DENIED;
        if (!isHeld || attempt == attempts) return reason;
        Sleep(pauseMs);
    }
}

}  // namespace

// Opening has already locked the file, so this only wraps the handle. A failed CreateFileW returns
// INVALID_HANDLE_VALUE, which is -1 and so equals `closed`.
std::optional<LockedFile> LockedFile::lock(std::intptr_t opened, const std::filesystem::path& file) {
    if (opened == closed) return std::nullopt;
    return LockedFile(opened, file);
}

std::optional<LockedFile> LockedFile::create(const std::filesystem::path& file) {
    return lock(openAlone(file, CREATE_NEW), file);
}

std::optional<LockedFile> LockedFile::open(const std::filesystem::path& file) {
    return lock(openAlone(file, OPEN_EXISTING), file);
}

LockedFile::~LockedFile() {
    if (handle != closed) CloseHandle(native(handle));
}

std::optional<std::uint64_t> LockedFile::size() const {
    LARGE_INTEGER bytes{};
    if (!GetFileSizeEx(native(handle), &bytes)) return std::nullopt;
    return static_cast<std::uint64_t>(bytes.QuadPart);
}

bool LockedFile::read(std::uint64_t offset, std::span<std::uint8_t> into) const {
    return moveAll(native(handle), offset, into, ReadFile);
}

bool LockedFile::write(std::uint64_t offset, ByteView bytes) const {
    return moveAll(native(handle), offset, bytes, WriteFile);
}

// Sets the end directly, without moving the handle's file position as SetEndOfFile would require.
bool LockedFile::truncate(std::uint64_t size) const {
    FILE_END_OF_FILE_INFO end{};
    end.EndOfFile.QuadPart = static_cast<LONGLONG>(size);
    return SetFileInformationByHandle(native(handle), FileEndOfFileInfo, &end, sizeof end);
}

bool LockedFile::sync() const { return FlushFileBuffers(native(handle)); }

Renamed LockedFile::rename(const std::filesystem::path& to, IfTaken ifTaken) {
    const DWORD replacing = ifTaken == IfTaken::Replace ? MOVEFILE_REPLACE_EXISTING : 0;
    // Without the replacing flag a taken name is an error. Write-through makes the call wait until
    // the move has reached the disk.
    if (const DWORD reason = renamePatiently(name, to, replacing | MOVEFILE_WRITE_THROUGH);
        reason != ERROR_SUCCESS) {
        return reason == ERROR_ALREADY_EXISTS || reason == ERROR_FILE_EXISTS ? Renamed::NameTaken
                                                                             : Renamed::Failed;
    }
    // Only after success, since remove() and the next rename go by this name. The handle stays
    // with the file through the move.
    name = to;
    FlushFileBuffers(native(handle));
    return Renamed::Done;
}

bool LockedFile::remove() { return DeleteFileW(name.c_str()); }

}  // namespace vh::platform
