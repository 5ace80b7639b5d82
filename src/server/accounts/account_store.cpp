/*
 * Keeps the accounts in two maps: the store's own answers lookups, and the one in Disk belongs to
 * the worker and is what gets written. create and noteLogin change the first at once and queue a
 * copy of the account. finishWrites has to be called repeatedly: it collects a finished write,
 * then hands the queue to the worker, so at most one write runs at a time. A failed write takes
 * its new accounts out of both maps.
 */
#include "server/accounts/account_store.h"

#include "base/files.h"
#include "base/report.h"
#include "platform/private_file.h"

#include <utility>

namespace vh::srv {

namespace {

namespace fs = std::filesystem;

// The accounts file itself is replaced by every write, so the lock lies on a file beside it.
platform::LockedFile leaseFor(const fs::path& file) {
    const fs::path lock = fs::path(file) += ".lock";
    std::optional<platform::LockedFile> lease = platform::LockedFile::create(lock);
    if (!lease) lease = platform::LockedFile::open(lock);
    if (lease) return std::move(*lease);
    std::error_code unknown;
    throw std::runtime_error(fs::exists(lock, unknown)
                                 ? "accounts file '" + utf8(file) + "' is in use by another server"
                                 : "cannot write '" + utf8(lock) + "'");
}

Bytes readIfPresent(const fs::path& file) try {
    const fs::file_status status = fs::status(file);
    // A missing file comes back as a status, while a failed query throws, so a path that cannot be
    // examined is not taken for a first start.
    if (status.type() == fs::file_type::not_found) return {};
    if (!fs::is_regular_file(status)) throw std::runtime_error("it is not a file");
    return readFile(file);
} catch (const std::exception& fault) {
    throw std::runtime_error("error reading accounts file '" + utf8(file) + "': " + fault.what());
}

}  // namespace

struct AccountStore::Disk {
    fs::path file;
    AccountMap accounts;

    std::string store(const std::vector<Change>& changes) try {
        for (const Change& change : changes)
            accounts[auth::foldUsername(change.account.name)] = change.account;
        platform::replacePrivateFile(file, viewOf(accountsText(accounts)));
        return {};
    } catch (const std::exception& fault) {
        // Only new accounts leave the copy again. A changed login stays in it and reaches the file
        // with the next write that succeeds.
        for (const Change& change : changes)
            if (change.isNew) accounts.erase(auth::foldUsername(change.account.name));
        return fault.what();
    }
};

// The lock is taken before the file is read, so no other server can rewrite it between this read
// and the first write.
AccountStore::AccountStore(const fs::path& file, Runner& runner) : lease(leaseFor(file)) {
    const Bytes text = readIfPresent(file);
    accounts = parseAccounts({reinterpret_cast<const char*>(text.data()), text.size()}, utf8(file));
    disk = std::make_shared<Disk>(Disk{file, accounts});
    worker = runner.hire();
}

const Account* AccountStore::find(std::string_view name) const {
    const auto found = accounts.find(auth::foldUsername(name));
    return found == accounts.end() ? nullptr : &found->second;
}

void AccountStore::create(const std::string& name, auth::Credential credential, std::int64_t wallSeconds) {
    const Account account{name, std::move(credential), wallSeconds, wallSeconds, 1};
    accounts.emplace(auth::foldUsername(name), account);
    waiting.push_back({account, true});
}

void AccountStore::noteLogin(std::string_view name, std::int64_t wallSeconds) {
    // This throws for an unknown name, so the caller must have found the account first.
    Account& account = accounts.at(auth::foldUsername(name));
    account.lastLogin = wallSeconds;
    ++account.logins;
    waiting.push_back({account, false});
}

std::vector<AccountStore::Registration> AccountStore::finishWrites() {
    std::vector<Registration> ended;
    if (write && write->ready()) ended = settle(std::exchange(write, std::nullopt)->take());
    if (!write && !waiting.empty()) {
        // settle needs the same changes later to match them with the result. The task holds its
        // own copy and a share of Disk.
        writing = std::exchange(waiting, {});
        write.emplace(*worker, [copy = disk, changes = writing] { return copy->store(changes); });
    }
    return ended;
}

// If a write with a new account A and a login of B fails, A is erased and returned with the error,
// while B keeps its new count and only a log line is written. With an empty error, A is returned
// as registered.
std::vector<AccountStore::Registration> AccountStore::settle(const std::string& error) {
    std::vector<Registration> ended;
    for (const Change& change : writing) {
        if (change.isNew) ended.push_back({change.account.name, error});
        if (error.empty()) continue;
        if (change.isNew) accounts.erase(auth::foldUsername(change.account.name));
        else logLine("vhserver: could not record login: %s", error.c_str());
    }
    // Somebody may have signed in to an account that is now gone. That must not bring it back.
    std::erase_if(waiting, [&](const Change& change) { return !find(change.account.name); });
    return ended;
}

}  // namespace vh::srv
