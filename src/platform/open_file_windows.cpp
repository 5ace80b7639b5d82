#include "base/files.h"
#include "platform/open_file.h"
#include "platform/windows_api.h"

#include <algorithm>
#include <stdexcept>

namespace vh::platform {

// Other programs may delete or rename the file meanwhile, but not write to it.
OpenFile::OpenFile(const std::filesystem::path& file) {
    const HANDLE opened = CreateFileW(file.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_DELETE,
                                      nullptr, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr);
    LARGE_INTEGER size{};
    if (opened == INVALID_HANDLE_VALUE || !GetFileSizeEx(opened, &size)) {
        if (opened != INVALID_HANDLE_VALUE) CloseHandle(opened);
        throw std::runtime_error("cannot open " + utf8(file));
    }
    handle = reinterpret_cast<std::intptr_t>(opened);
    bytes = static_cast<std::uint64_t>(size.QuadPart);
}

OpenFile::~OpenFile() {
    if (handle != closed) CloseHandle(reinterpret_cast<HANDLE>(handle));
}

bool OpenFile::read(std::uint64_t offset, std::span<std::uint8_t> into) const {
    while (!into.empty()) {
        // The position travels with the call, so threads do not disturb each other.
        OVERLAPPED place{};
        place.Offset = static_cast<DWORD>(offset);
        place.OffsetHigh = static_cast<DWORD>(offset >> 32);
        const DWORD part = static_cast<DWORD>(std::min<std::size_t>(into.size(), 1u << 30));
        DWORD got = 0;
        if (!ReadFile(reinterpret_cast<HANDLE>(handle), into.data(), part, &got, &place) || got == 0)
            return false;
        offset += got;
        into = into.subspan(got);
    }
    return true;
}

}  // namespace vh::platform
