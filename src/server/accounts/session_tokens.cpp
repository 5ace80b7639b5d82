/*
 * Keeps a list of hashed tokens for each account, oldest first. A sign-in calls spend, which marks
 * the token as used and returns its chain, and then issue with that chain for the successor. Spent
 * entries stay in the list so that a second use can be recognised. That order of the list matters:
 * the limits remove from the front, and whatever stands behind an entry was issued after it.
 */
#include "server/accounts/session_tokens.h"

#include <algorithm>

namespace vh::srv {

namespace {

constexpr Millis chainLife = 12h, grace = 30s;
constexpr std::ptrdiff_t mostUnspent = 8, mostSpent = 32;

}  // namespace

// Every entry is compared, so that the time it takes tells nothing.
SessionTokens::Entries::iterator SessionTokens::find(Entries& entries, const Account& account,
                                                     ByteView token) {
    auto found = entries.end();
    if (token.size() != tokenSize) return found;
    const crypto::Hash hash = auth::tokenHash(account.credential, account.name, token);
    for (auto entry = entries.begin(); entry != entries.end(); ++entry)
        if (crypto::equalCT(entry->hash, hash)) found = entry;
    return found;
}

void SessionTokens::drop(Entries& entries, std::uint64_t chain) {
    std::erase_if(entries, [&](const Entry& entry) { return entry.chain.id == chain; });
}

// A repeat is allowed only while the client cannot have received the answer: once a later token of
// the chain has been regularly spent, the client evidently had it.
bool SessionTokens::mayRepeat(const Entry& entry, std::span<const Entry> later, Time now) {
    const auto isUsedSuccessor = [&](const Entry& other) {
        return other.chain.id == entry.chain.id && other.graceUntil;
    };
    return entry.graceUntil && now < *entry.graceUntil && std::ranges::none_of(later, isUsedSuccessor);
}

Bytes SessionTokens::issue(const Account& account, Time now, std::optional<Chain> chain) {
    Bytes token = crypto::randomVec(tokenSize);
    Entries& entries = entriesOf(account);
    // Room is made before the new entry is added. Too many unspent tokens cost the oldest one its
    // whole chain, while too many spent ones cost only the oldest entry.
    if (std::ranges::count(entries, false, &Entry::spent) >= mostUnspent)
        drop(entries, std::ranges::find(entries, false, &Entry::spent)->chain.id);
    if (std::ranges::count(entries, true, &Entry::spent) >= mostSpent)
        entries.erase(std::ranges::find(entries, true, &Entry::spent));
    // A continued chain keeps its expiry, so renewing tokens never stretches a sign-in beyond 12
    // hours.
    if (!chain) chain = Chain{++lastChain, now + chainLife};
    entries.push_back({auth::tokenHash(account.credential, account.name, token), *chain, false, {}});
    return token;
}

std::optional<SessionTokens::Chain> SessionTokens::spend(const Account& account, ByteView token, Time now) {
    Entries& entries = entriesOf(account);
    const auto entry = find(entries, account, token);
    if (entry == entries.end()) return {};
    // This has to be a copy, because drop erases the entry it comes from.
    const Chain chain = entry->chain;
    const std::span<Entry> later(entry + 1, entries.end());
    if (now >= chain.expires || (entry->spent && !mayRepeat(*entry, later, now))) {
        drop(entries, chain.id);
        return {};
    }
    // Only the first use sets the grace period. If A is spent at 0 s and B is issued, A still
    // works at 10 s, but B is then marked spent without grace, so using B later ends the chain.
    // Repeating A does not extend its 30 s.
    if (!entry->spent) entry->graceUntil = now + grace;
    entry->spent = true;
    // After a repeat these are the successors that the client never received.
    for (Entry& other : later) other.spent |= other.chain.id == chain.id;
    return chain;
}

bool SessionTokens::revoke(const Account& account, ByteView token) {
    Entries& entries = entriesOf(account);
    const auto entry = find(entries, account, token);
    if (entry == entries.end()) return false;
    // A spent token is found as well, so it can still end its chain.
    drop(entries, entry->chain.id);
    return true;
}

void SessionTokens::expire(Time now) {
    if (now < nextSweep) return;
    nextSweep = now + 1min;
    for (auto& [name, entries] : byAccount)
        std::erase_if(entries, [&](const Entry& entry) { return entry.chain.expires <= now; });
    // Lookups through entriesOf create an empty list for an account without tokens, and this
    // removes those too.
    std::erase_if(byAccount, [](const auto& account) { return account.second.empty(); });
}

// Spent tokens that are still remembered count as well.
std::size_t SessionTokens::size() const {
    std::size_t count = 0;
    for (const auto& [name, entries] : byAccount) count += entries.size();
    return count;
}

}  // namespace vh::srv
