#pragma once

#include "server/accounts/account_store.h"
#include "server/accounts/session_tokens.h"
#include "server/limits/budgets.h"
#include "server/limits/throttle.h"

namespace vh::srv {

// Failed sign-ins count for one account at one address, and for each of the two. Those two have many free
// ones: anybody could lock the owner out, and a whole class behind one address mistypes now and then.
constexpr Throttle::Policy guessesAtAccount = {5, 30s, 15min}, failuresOfAccount = {50, 1min, 5min},
                           failuresOfAddress = {30, 30s, 15min};
// A whole class may register behind one address, which must not fill the file for everybody.
constexpr Throttle::Policy accountsOfAddress = {32, 1min, 15min};

// All that a server needs which asks its players to sign in.
struct Accounts {
    Accounts(const std::filesystem::path& file, Runner& runner) : store(file, runner) {}

    AccountStore store;
    SessionTokens tokens;
    Throttle throttle, registrations{24h};
    KeyedBudget messagesByAddress, writesByAccount;
    RateWindow messages, writes;
};

inline void expire(Accounts& accounts, Time now) {
    accounts.throttle.expire(now);
    accounts.registrations.expire(now);
    accounts.tokens.expire(now);
}

}  // namespace vh::srv
