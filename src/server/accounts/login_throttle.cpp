/*
 * Counts failures for each key and derives a lock from the count: fail sets it, lockedFor reads
 * what remains, and expire drops old keys.
 */
#include "server/accounts/login_throttle.h"

#include <algorithm>

namespace vh::srv {

namespace {

constexpr Millis memory = 1h;  // Longer than any lock.

}  // namespace

Micros LoginThrottle::lockedFor(const std::string& key, Time now) const {
    const auto entry = entries.find(key);
    return entry == entries.end() ? Micros() : std::max(Micros(), entry->second.lockedUntil - now);
}

void LoginThrottle::fail(const std::string& key, Time now, const Policy& policy) {
    Entry& entry = entries[key];
    // After more than an hour without a failure the count starts again at 1.
    entry.failures = now - entry.lastFailure > memory ? 1 : entry.failures + 1;
    entry.lastFailure = now;
    if (entry.failures <= policy.freeFailures) return;
    // With perAddress the 6th failure locks for 30 s, the 7th for 60 s, and the 11th would give
    // 960 s but is cut to 15 minutes. The limit of 16 keeps the shift within an int.
    const int doublings = std::min(entry.failures - policy.freeFailures - 1, 16);
    entry.lockedUntil = now + std::min(policy.baseDelay * (1 << doublings), policy.maxDelay);
}

void LoginThrottle::expire(Time now) {
    if (now < nextSweep) return;
    nextSweep = now + 1min;
    std::erase_if(entries, [&](const auto& entry) { return now - entry.second.lastFailure > memory; });
}

}  // namespace vh::srv
