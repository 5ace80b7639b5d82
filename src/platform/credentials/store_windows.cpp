/*
 * Keeps one secret as a generic credential in the Credential Manager of Windows. The constructor
 * turns service and account into the UTF-16 target name by which each call finds the entry. probe
 * and load share read, which returns a Windows error code, and each gives that code its own
 * meaning. cancel keeps the empty body of the base class.
 */
#include "platform/credentials/store.h"

// clang-format off
#include <windows.h>
#include <wincred.h>
// clang-format on

namespace vh::credstore {
namespace {

std::wstring wide(const std::string& text) {
    const int size = static_cast<int>(text.size());
    // The first call measures and the second fills. As the length is passed, no closing zero is
    // counted; an empty text gives an empty result.
    std::wstring result(MultiByteToWideChar(CP_UTF8, 0, text.data(), size, nullptr, 0), L'\0');
    MultiByteToWideChar(CP_UTF8, 0, text.data(), size, result.data(), static_cast<int>(result.size()));
    return result;
}

class CredentialManager final : public Store {
  public:
    explicit CredentialManager(const Slot& slot)
        : target(wide(slot.service + "/" + slot.account)), user(wide(slot.account)) {}

    std::string name() const override { return "CREDENTIAL MANAGER"; }

    std::string probe() override {
        Secret unused;
        // Other errors do not rule the store out: ERROR_NOT_FOUND only means that it holds no
        // secret yet.
        return read(unused) == ERROR_NO_SUCH_LOGON_SESSION ? noStore : "";
    }

    Loaded load(Secret& key) override {
        const DWORD result = read(key);
        return result == ERROR_SUCCESS     ? Loaded::Found
               : result == ERROR_NOT_FOUND ? Loaded::Nothing
                                           : Loaded::Failed;
    }

    bool store(const Secret& key) override {
        CREDENTIALW credential{};
        credential.Type = CRED_TYPE_GENERIC;
        credential.TargetName = target.data();
        credential.UserName = user.data();
        // The field is not const, but CredWriteW only reads from it.
        credential.CredentialBlob = reinterpret_cast<BYTE*>(const_cast<char*>(key.c_str()));
        credential.CredentialBlobSize = static_cast<DWORD>(key.size());
        // The credential outlasts the logon session, but stays on this computer.
        credential.Persist = CRED_PERSIST_LOCAL_MACHINE;
        return CredWriteW(&credential, 0);
    }

    bool erase() override {
        // The error must be read directly after the deletion, before another call can replace it.
        return CredDeleteW(target.c_str(), CRED_TYPE_GENERIC, 0) || GetLastError() == ERROR_NOT_FOUND;
    }

  private:
    DWORD read(Secret& key) const {
        CREDENTIALW* found = nullptr;
        if (!CredReadW(target.c_str(), CRED_TYPE_GENERIC, 0, &found)) return GetLastError();
        // The blob has no closing zero, so its size goes along. The key is assigned only after a
        // successful read.
        key = Secret({reinterpret_cast<const char*>(found->CredentialBlob), found->CredentialBlobSize});
        // Wiped first, because CredFree gives the memory back with its content.
        wipe(found->CredentialBlob, found->CredentialBlobSize);
        CredFree(found);
        return ERROR_SUCCESS;
    }

    // Not const, since CREDENTIALW takes pointers to writable text.
    std::wstring target, user;
};

}  // namespace

std::unique_ptr<Store> system(const Slot& slot) { return std::make_unique<CredentialManager>(slot); }

}  // namespace vh::credstore
