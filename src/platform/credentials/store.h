#pragma once

#include "base/secret.h"

#include <memory>
#include <string>

// The system's place for a user's secrets. A folder and a library of its own, since only the client links the
// system's library for it.
namespace vh::credstore {

// Names one secret, in UTF-8.
struct Slot {
    std::string service, account;
};

// Keeps one secret. Its calls may block for as long as the user leaves a prompt open, so they belong on a
// thread of their own, one at a time. Texts are upper case, for the user.
class Store {
  public:
    enum class Loaded { Found, Nothing, Failed };

    virtual ~Store() = default;

    // Returns the name of the store. Any thread may call this, and it never blocks.
    virtual std::string name() const = 0;
    // Empty when the store can be used, else the reason why not.
    virtual std::string probe() = 0;
    // Changes `key` only when one is found.
    virtual Loaded load(Secret& key) = 0;
    // Replaces what was stored before.
    virtual bool store(const Secret& key) = 0;
    // Removes the stored secret. Returns true on success, and also when nothing was stored.
    virtual bool erase() = 0;
    // From any thread: asks the call that blocks, and all later ones, to give up.
    virtual void cancel() {}
};

constexpr const char* noStore = "NO SYSTEM PASSWORD STORE";

// The Credential Manager of Windows, or the keyring of a Linux desktop. It never falls back to a file.
std::unique_ptr<Store> system(const Slot& slot);

}  // namespace vh::credstore
