#include "platform/private_folder.h"

#define WIN32_LEAN_AND_MEAN
#include <string>
#include <vector>
#include <windows.h>
// This one needs the types of the header above.
#include <aclapi.h>

namespace vh::platform {

namespace {

// Returns a TOKEN_USER with the identifier that it points to, or nothing.
std::vector<std::uint8_t> thisUser() {
    HANDLE token = nullptr;
    if (!OpenProcessToken(GetCurrentProcess(), TOKEN_QUERY, &token)) return {};
    DWORD size = 0;
    GetTokenInformation(token, TokenUser, nullptr, 0, &size);
    std::vector<std::uint8_t> user(size);
    if (!GetTokenInformation(token, TokenUser, user.data(), size, &size)) user.clear();
    CloseHandle(token);
    return user;
}

}  // namespace

Protection protectFolder(const std::filesystem::path& folder) {
    const std::vector<std::uint8_t> user = thisUser();
    if (user.empty()) return Protection::UserUnknown;

    EXPLICIT_ACCESS_W entry{};
    entry.grfAccessPermissions = FILE_ALL_ACCESS;
    entry.grfAccessMode = SET_ACCESS;
    entry.grfInheritance = SUB_CONTAINERS_AND_OBJECTS_INHERIT;
    entry.Trustee.TrusteeForm = TRUSTEE_IS_SID;
    entry.Trustee.TrusteeType = TRUSTEE_IS_USER;
    entry.Trustee.ptstrName = static_cast<LPWSTR>(reinterpret_cast<const TOKEN_USER*>(user.data())->User.Sid);
    PACL list = nullptr;
    if (SetEntriesInAclW(1, &entry, nullptr, &list) != ERROR_SUCCESS) return Protection::Refused;

    std::wstring name = folder.native();
    const DWORD outcome = SetNamedSecurityInfoW(
        name.data(), SE_FILE_OBJECT, DACL_SECURITY_INFORMATION | PROTECTED_DACL_SECURITY_INFORMATION, nullptr,
        nullptr, list, nullptr);
    LocalFree(list);
    return outcome == ERROR_SUCCESS ? Protection::Done : Protection::Refused;
}

}  // namespace vh::platform
