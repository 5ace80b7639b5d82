#pragma once

#include "net/wire/sign_in_messages.h"
#include "server/accounts/accounts_file.h"
#include "server/limits/time.h"

#include <optional>
#include <vector>

namespace vh::srv {

// Lets a player sign in again without the password. A token is spent by its use and replaced by the next of
// its chain. A spent one that turns up later was probably stolen, and ends the whole chain. Only keyed hashes
// are kept, and only in memory.
class SessionTokens {
  public:
    static constexpr std::size_t tokenSize = net::loginBlock;

    struct Chain {
        std::uint64_t id = 0;
        Time expires;
    };

    // Returns the next token of the chain, or the first of a new one. Throws when the system has no
    // randomness.
    Bytes issue(const Account& account, Time now, std::optional<Chain> chain = {});

    // Returns the token's chain if the token signs the account in.
    std::optional<Chain> spend(const Account& account, ByteView token, Time now);

    // Ends the token's chain. False when the token is not known.
    bool revoke(const Account& account, ByteView token);

    // Forgets expired chains. It looks once a minute, however often it is called.
    void expire(Time now);
    std::size_t size() const;

  private:
    struct Entry {
        crypto::Hash hash;
        Chain chain;
        bool spent = false;
        // Set by a regular spend. Until then the token still works, for a client that lost the answer.
        std::optional<Time> graceUntil;
    };
    using Entries = std::vector<Entry>;  // oldest first

    std::map<std::string, Entries> byAccount;
    std::uint64_t lastChain = 0;
    Time nextSweep = Time::min();

    Entries& entriesOf(const Account& account) { return byAccount[auth::foldUsername(account.name)]; }
    static Entries::iterator find(Entries& entries, const Account& account, ByteView token);
    static void drop(Entries& entries, std::uint64_t chain);
    static bool mayRepeat(const Entry& entry, std::span<const Entry> later, Time now);
};

}  // namespace vh::srv
