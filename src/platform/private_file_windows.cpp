#include "base/files.h"
#include "platform/private_file.h"

#define WIN32_LEAN_AND_MEAN
#include <system_error>
#include <windows.h>
// This one needs the types of the header above.
#include <sddl.h>

namespace vh::platform {

namespace {

HANDLE createForOwnerOnly(const std::filesystem::path& file) {
    // Nothing is inherited from the folder, and the owner may do everything.
    constexpr const wchar_t* rights = L"D:P(A;;FA;;;OW)";
    SECURITY_ATTRIBUTES security{sizeof security, nullptr, FALSE};
    if (!ConvertStringSecurityDescriptorToSecurityDescriptorW(rights, SDDL_REVISION_1,
                                                              &security.lpSecurityDescriptor, nullptr))
        return INVALID_HANDLE_VALUE;
    const HANDLE created = CreateFileW(file.c_str(), GENERIC_WRITE, 0, &security, CREATE_NEW,
                                       FILE_ATTRIBUTE_NORMAL | FILE_FLAG_OPEN_REPARSE_POINT, nullptr);
    const DWORD error = GetLastError();
    LocalFree(security.lpSecurityDescriptor);
    SetLastError(error);
    return created;
}

// Returns 0 or the number of the error.
DWORD writeAndClose(HANDLE file, ByteView content) {
    DWORD written = 0;
    const bool whole =
        WriteFile(file, content.data(), static_cast<DWORD>(content.size()), &written, nullptr) &&
        written == content.size() && FlushFileBuffers(file);
    const DWORD error = GetLastError();
    CloseHandle(file);
    return whole ? 0 : error != 0 ? error : ERROR_WRITE_FAULT;
}

}  // namespace

void replacePrivateFile(const std::filesystem::path& file, ByteView content) {
    const std::filesystem::path temporary = std::filesystem::path(file) += ".tmp";
    const auto fail = [&](const std::string& step, const std::filesystem::path& path, DWORD error) {
        DeleteFileW(temporary.c_str());
        throw std::runtime_error(step + " '" + utf8(path) +
                                 "': " + std::system_category().message(static_cast<int>(error)));
    };
    DeleteFileW(temporary.c_str());
    const HANDLE opened = createForOwnerOnly(temporary);
    if (opened == INVALID_HANDLE_VALUE) fail("cannot write", temporary, GetLastError());
    if (const DWORD error = writeAndClose(opened, content)) fail("error writing", temporary, error);
    if (!MoveFileExW(temporary.c_str(), file.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH))
        fail("cannot replace", file, GetLastError());
}

}  // namespace vh::platform
