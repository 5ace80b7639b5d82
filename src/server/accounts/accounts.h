#pragma once

#include "server/accounts/account_store.h"
#include "server/accounts/login_throttle.h"
#include "server/accounts/session_tokens.h"
#include "server/limits/budgets.h"

namespace vh::srv {

// All that a server needs which asks its players to sign in.
struct Accounts {
    Accounts(const std::filesystem::path& file, Runner& runner) : store(file, runner) {}

    AccountStore store;
    SessionTokens tokens;
    LoginThrottle throttle;
    KeyedBudget messagesByAddress;
    RateWindow messages, writes;
};

inline void expire(Accounts& accounts, Time now) {
    accounts.throttle.expire(now);
    accounts.tokens.expire(now);
}

}  // namespace vh::srv
