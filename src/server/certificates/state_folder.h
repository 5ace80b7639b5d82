#pragma once

#include "base/secret.h"
#include "platform/locked_file.h"
#include "server/certificates/dates.h"
#include "server/limits/options.h"

namespace vh::srv::acme {

namespace state_file {
constexpr const char* identity =
    "identity.json";  // It names the host and the authority that the folder serves.
constexpr const char* accountKey = "account.pem";
constexpr const char* bundle = "current.pem";
constexpr const char* retry = "retry.json";
constexpr const char* lease = "acme.service-lock";
}  // namespace state_file

// It is stored, so that a server that is restarted in a loop does not run into the authority's rate limits.
struct Retry {
    unsigned failures = 0;  // These are the attempts that have failed in a row.
    UnixTime next = 0;      // No attempt starts before this.
};

// All that must survive a restart. Only the server's user can read it, and only one server has it at a time.
class StateFolder {
  public:
    // Makes the folder if need be. Throws when it belongs to another user, server, host name or authority.
    explicit StateFolder(const AcmeOptions& options);

    // Returns an empty text for a file that does not exist, and throws for one that cannot be read.
    Secret read(const char* name) const;
    // Whenever the machine stops, the file is the whole old one or the whole new one.
    void save(const char* name, std::string_view text) const;

    Retry readRetry() const;
    void saveRetry(const Retry& retry) const;

    // Returns the file's path, for messages.
    std::string nameOf(const char* name) const;

  private:
    const std::filesystem::path folder;
    const platform::LockedFile lease;

    void closeFilesToOthers() const;
    void claimFor(const AcmeOptions& options) const;
};

}  // namespace vh::srv::acme
