#include "server/limits/throttle.h"

#include <algorithm>

namespace vh::srv {

Micros Throttle::lockedFor(const std::string& key, Time now) const {
    const auto entry = entries.find(key);
    return entry == entries.end() ? Micros() : std::max(Micros(), entry->second.lockedUntil - now);
}

void Throttle::count(const std::string& key, Time now, const Policy& policy) {
    Entry& entry = entries[key];
    entry.times = now - entry.latest > memory ? 1 : entry.times + 1;
    entry.latest = now;
    if (entry.times <= policy.free) return;
    const int doublings = std::min(entry.times - policy.free - 1, 16);
    entry.lockedUntil = now + std::min(policy.firstLock * (1 << doublings), policy.longestLock);
}

void Throttle::expire(Time now) {
    if (now < nextSweep) return;
    nextSweep = now + 1min;
    std::erase_if(entries, [&](const auto& entry) { return now - entry.second.latest > memory; });
}

}  // namespace vh::srv
