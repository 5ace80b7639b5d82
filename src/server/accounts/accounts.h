#pragma once

#include "server/accounts/account_store.h"
#include "server/accounts/session_tokens.h"
#include "server/limits/budgets.h"
#include "server/limits/throttle.h"

namespace vh::srv {

// Failed sign-ins count for the address and for the account. The account has many free ones, since anybody
// can cause them to lock its owner out.
constexpr Throttle::Policy failuresOfAccount = {50, 1min, 5min}, failuresOfAddress = {5, 30s, 15min};

// All that a server needs which asks its players to sign in.
struct Accounts {
    Accounts(const std::filesystem::path& file, Runner& runner) : store(file, runner) {}

    AccountStore store;
    SessionTokens tokens;
    Throttle throttle;
    KeyedBudget messagesByAddress, writesByAccount;
    RateWindow messages, writes;
};

inline void expire(Accounts& accounts, Time now) {
    accounts.throttle.expire(now);
    accounts.tokens.expire(now);
}

}  // namespace vh::srv
