/*
 * Turns the text of the accounts file into a map and back. parseAccounts reads line by line and
 * collects the keys of one block in an optional account, which closeBlock checks and moves into
 * the map at the next section or at the end of the text. accountsText writes the fixed header and
 * the known fields only, so comments and unknown keys added by hand are gone after the next
 * rewrite.
 */
#include "server/accounts/accounts_file.h"

#include "base/ascii.h"
#include "base/strings.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

namespace vh::srv {

namespace {

constexpr std::string_view header = R"(# Varnholt engine -- multiplayer accounts.
#
# There are no passwords in this file and none can be recovered from it. Each
# account stores a random salt and two SHA-256 verifiers (SCRAM-SHA-256); a
# password is only ever hashed on the player's own machine. Verifying a login
# needs these values, but they cannot be used to PERFORM one.
#
# Treat the file as sensitive anyway: it is what an offline password-guessing
# attack would run against. It is written owner-read-only, and the server
# rewrites it whole whenever an account changes -- edit it only while the
# server is stopped.

version = 1
)";

// False when the value is malformed. Unknown keys are passed over.
bool readKey(Account& account, const std::string& key, const std::string& value) {
    auth::Credential& credential = account.credential;
    if (key == "name") account.name = value;
    // A number that cannot be read becomes 0 here and is not reported as malformed.
    if (key == "created") account.created = std::strtoll(value.c_str(), nullptr, 10);
    if (key == "lastlogin") account.lastLogin = std::strtoll(value.c_str(), nullptr, 10);
    if (key == "logins") account.logins = std::strtoull(value.c_str(), nullptr, 10);
    if (key == "iters") {
        const auto iterations = static_cast<std::uint32_t>(std::strtoull(value.c_str(), nullptr, 10));
        // Zero iterations would be no usable count, so 0 or plain text falls back to
        // defaultIterations.
        credential.iterations = iterations != 0 ? iterations : defaultIterations;
    }
    if (key == "storedkey") return crypto::fromHex(value, credential.storedKey);
    if (key == "serverkey") return crypto::fromHex(value, credential.serverKey);
    if (key != "salt") return true;
    // Two hex digits make one byte, so a value of 32 digits needs room for 16. The buffer must
    // have its size before fromHex fills it.
    credential.salt.resize(value.size() / 2);
    return !value.empty() && crypto::fromHex(value, credential.salt);
}

// Does nothing when no block is open, as at the first section. If two names fold to the same key,
// the later block replaces the earlier one. The exchange leaves the optional empty, so lines that
// follow belong to no account until another block opens.
void closeBlock(std::optional<Account>& block, AccountMap& accounts, const std::string& place) {
    if (!block) return;
    if (block->name.empty()) throw std::runtime_error(place + ": an [account] block has no name");
    if (block->credential.salt.empty())
        throw std::runtime_error(place + ": account '" + block->name + "' has no salt");
    const std::string key = auth::foldUsername(block->name);
    accounts[key] = *std::exchange(block, std::nullopt);
}

}  // namespace

AccountMap parseAccounts(std::string_view text, const std::string& file) {
    const std::string place = "accounts file '" + file + "'";
    AccountMap accounts;
    std::optional<Account> block;
    for (std::size_t number = 1; !text.empty(); ++number) {
        // The length includes the line break. In "ab\ncd" the first line takes 3 characters; the
        // second has no break, so find yields npos, the minimum is 1 and the length 2. The text
        // must not be empty here, or the subtraction would wrap.
        const std::size_t length = std::min(text.find('\n'), text.size() - 1) + 1;
        const std::string_view line = withoutBlanks(text.substr(0, length));
        text.remove_prefix(length);

        if (line.starts_with('[')) {
            closeBlock(block, accounts, place);
            // Any other section leaves the block closed, so its lines are skipped.
            if (line == "[account]") block.emplace();
            continue;
        }
        const std::size_t equals = line.find('=');
        // The version line of the header is passed over here too, since it stands before the first
        // block.
        if (!block || equals == line.npos || line.starts_with('#') || line.starts_with(';')) continue;
        const std::string key = lowered(withoutBlanks(line.substr(0, equals)));
        // The value begins after the first equals sign, so it may contain more of them.
        if (!readKey(*block, key, std::string(withoutBlanks(line.substr(equals + 1)))))
            throw std::runtime_error(place + " line " + std::to_string(number) + ": malformed " + key);
    }
    closeBlock(block, accounts, place);
    return accounts;
}

std::string accountsText(const AccountMap& accounts) {
    std::string text(header);
    const auto put = [&](std::string_view key, const std::string& value) {
        text.append(key).append(" = ").append(value).append("\n");
    };
    // The map is sorted by folded name, so the same accounts give the same text whatever order
    // they registered in.
    for (const auto& [key, account] : accounts) {
        text += "\n[account]\n";
        put("name", account.name);
        // Each account keeps its own count, so a new default does not invalidate the verifiers
        // already stored.
        put("iters", std::to_string(account.credential.iterations));
        put("salt", crypto::toHex(account.credential.salt));
        put("storedkey", crypto::toHex(account.credential.storedKey));
        put("serverkey", crypto::toHex(account.credential.serverKey));
        put("created", std::to_string(account.created));
        put("lastlogin", std::to_string(account.lastLogin));
        put("logins", std::to_string(account.logins));
    }
    return text;
}

}  // namespace vh::srv
