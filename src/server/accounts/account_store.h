#pragma once

#include "platform/locked_file.h"
#include "server/accounts/accounts_file.h"
#include "server/limits/runner.h"

#include <optional>
#include <vector>

namespace vh::srv {

// The accounts of a server, and their file. A worker rewrites the file from a copy of its own, so a change
// costs the network thread one account and not all of them. Changes that arrive during a write share the
// next.
class AccountStore {
  public:
    // How the write of a new account ended. After a failure the account is gone again.
    struct Registration {
        std::string name;
        std::string error;
    };

    // Reads the file and keeps other servers off it. Only a file that does not exist counts as empty; every
    // other fault throws, since the first write would replace what could not be read.
    AccountStore(const std::filesystem::path& file, Runner& runner);

    std::size_t size() const { return accounts.size(); }
    const Account* find(std::string_view name) const;

    // The name must be valid and free. It is taken at once, but the account is not safe before `finishWrites`
    // has returned it.
    void create(const std::string& name, auth::Credential credential, std::int64_t wallSeconds);
    void noteLogin(std::string_view name, std::int64_t wallSeconds);

    // Collects the write that has ended, and starts the next if anything has changed.
    std::vector<Registration> finishWrites();
    bool isWriting() const { return write || !waiting.empty(); }

  private:
    struct Change {
        Account account;
        bool isNew = false;
    };
    struct Disk;

    std::optional<platform::LockedFile> lease;
    AccountMap accounts;
    std::shared_ptr<Disk> disk;  // Only the worker touches it.
    std::unique_ptr<Worker> worker;
    std::vector<Change> waiting, writing;
    std::optional<Task<std::string>> write;  // Its result is the error, if there was one.

    std::vector<Registration> settle(const std::string& error);
};

}  // namespace vh::srv
