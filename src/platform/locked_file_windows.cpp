#include "platform/locked_file.h"

#ifndef NOMINMAX
#define NOMINMAX
#endif
#define WIN32_LEAN_AND_MEAN
#include <algorithm>
#include <cstring>
#include <windows.h>

namespace vh::platform {

namespace {

HANDLE native(std::intptr_t handle) { return reinterpret_cast<HANDLE>(handle); }

// Sharing nothing but reading is the lock.
std::intptr_t openAlone(const std::filesystem::path& file, DWORD disposition) {
    return reinterpret_cast<std::intptr_t>(CreateFileW(file.c_str(), GENERIC_READ | GENERIC_WRITE | DELETE,
                                                       FILE_SHARE_READ, nullptr, disposition,
                                                       FILE_ATTRIBUTE_NORMAL, nullptr));
}

// Repeats ReadFile or WriteFile until all of `bytes` is through.
template <class Span, class Call>
bool moveAll(HANDLE file, std::uint64_t offset, Span bytes, Call call) {
    while (!bytes.empty()) {
        OVERLAPPED place{};
        place.Offset = static_cast<DWORD>(offset);
        place.OffsetHigh = static_cast<DWORD>(offset >> 32);
        const DWORD part = static_cast<DWORD>(std::min<std::size_t>(bytes.size(), 1u << 30));
        DWORD moved = 0;
        if (!call(file, bytes.data(), part, &moved, &place) || moved == 0) return false;
        offset += moved;
        bytes = bytes.subspan(moved);
    }
    return true;
}

}  // namespace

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

bool LockedFile::truncate(std::uint64_t size) const {
    FILE_END_OF_FILE_INFO end{};
    end.EndOfFile.QuadPart = static_cast<LONGLONG>(size);
    return SetFileInformationByHandle(native(handle), FileEndOfFileInfo, &end, sizeof end);
}

bool LockedFile::sync() const { return FlushFileBuffers(native(handle)); }

Renamed LockedFile::rename(const std::filesystem::path& to, IfTaken ifTaken) {
    std::error_code fault;
    const std::wstring target = std::filesystem::absolute(to, fault).make_preferred().native();
    if (fault) return Renamed::Failed;
    const std::size_t nameBytes = target.size() * sizeof(wchar_t);
    Bytes block(sizeof(FILE_RENAME_INFO) + nameBytes);
    auto* const request = reinterpret_cast<FILE_RENAME_INFO*>(block.data());
    request->ReplaceIfExists = ifTaken == IfTaken::Replace;
    request->FileNameLength = static_cast<DWORD>(nameBytes);
    std::memcpy(block.data() + offsetof(FILE_RENAME_INFO, FileName), target.data(), nameBytes);
    if (!SetFileInformationByHandle(native(handle), FileRenameInfo, request,
                                    static_cast<DWORD>(block.size()))) {
        const DWORD reason = GetLastError();
        return reason == ERROR_ALREADY_EXISTS || reason == ERROR_FILE_EXISTS ? Renamed::NameTaken
                                                                             : Renamed::Failed;
    }
    name = to;
    FlushFileBuffers(native(handle));
    return Renamed::Done;
}

bool LockedFile::remove() {
    FILE_DISPOSITION_INFO doomed{TRUE};
    return SetFileInformationByHandle(native(handle), FileDispositionInfo, &doomed, sizeof doomed);
}

}  // namespace vh::platform
