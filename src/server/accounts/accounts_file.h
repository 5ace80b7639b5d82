#pragma once

#include "net/link/auth.h"

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

// The text of the accounts file: one "[account]" block of "key = value" lines for each player.
namespace vh::srv {

constexpr std::uint32_t defaultIterations = 600000;

struct Account {
    std::string name;  // spelled as it was registered
    auth::Credential credential = {defaultIterations, {}, {}, {}};
    std::int64_t created = 0, lastLogin = 0;  // seconds since 1970
    std::uint64_t logins = 0;                 // The registration counts as the first.
    bool operator==(const Account&) const = default;
};

using AccountMap = std::map<std::string, Account>;  // by folded name

// Throws a text that names `file` and the fault. It never quotes a value but the account's name.
AccountMap parseAccounts(std::string_view text, const std::string& file);
std::string accountsText(const AccountMap& accounts);

}  // namespace vh::srv
