#include "server/limits/budgets.h"

#include "base/strings.h"

#include <algorithm>
#include <span>
#include <vector>

namespace vh::srv {

namespace {

constexpr std::size_t mostKeys = 4096;

// The eight groups of an IPv6 address, which are written without leading zeros. None where each address
// stands for itself: with IPv4, and for the machines on our own cable.
std::vector<std::string_view> groupsOf(std::string_view address) {
    constexpr std::size_t allGroups = 8;
    if (address.find(':') == address.npos || address.find('.') != address.npos ||
        address.starts_with("fe80:"))
        return {};
    const std::size_t gap = address.find("::");
    std::vector<std::string_view> groups = piecesOf(address.substr(0, gap), ':'), tail;
    if (gap != address.npos) tail = piecesOf(address.substr(gap + 2), ':');
    groups.resize(allGroups - std::min(allGroups, tail.size()), "0");
    groups.insert(groups.end(), tail.begin(), tail.end());
    return groups;
}

}  // namespace

void RateWindow::charge(Time now, std::uint64_t cost) {
    if (now >= end) {
        end = now + 1s;
        count = 0;
    }
    count += cost;
}

bool RateWindow::take(Time now, std::uint64_t limit, std::uint64_t cost) {
    if (!hasRoom(now, limit, cost)) return false;
    charge(now, cost);
    return true;
}

bool KeyedBudget::hasRoom(const std::string& key, Time now, std::uint64_t limit, std::uint64_t cost) {
    if (const auto known = windows.find(key); known != windows.end())
        return known->second.hasRoom(now, limit, cost);
    if (now >= nextSweep || windows.size() >= mostKeys) {
        std::erase_if(windows, [&](const auto& entry) { return entry.second.used(now) == 0; });
        nextSweep = now + 1s;
    }
    return windows.size() < mostKeys && cost <= limit;
}

bool KeyedBudget::take(const std::string& key, Time now, std::uint64_t limit, std::uint64_t cost) {
    return hasRoom(key, now, limit, cost) && windows[key].take(now, limit, cost);
}

bool LogLimiter::allows(Time now) {
    constexpr Millis perLine = 250ms;
    constexpr int savedUp = 200;
    latest = std::max(latest, now);
    const Time begin = std::max(latest, spentUntil);
    if (begin - latest > savedUp * perLine) {
        ++leftOut;
        return false;
    }
    spentUntil = begin + perLine;
    return true;
}

bool LogLimiter::allows(Time now, Damper& own) {
    if (!own.isOpen(now) || !allows(now)) return false;
    own.close(now);
    return true;
}

bool isLoopback(std::string_view address) { return address == "::1" || address.starts_with("127."); }

std::string networkOf(const std::string& address) {
    const std::vector<std::string_view> groups = groupsOf(address);
    if (groups.empty()) return address;
    std::string network;
    for (const std::string_view group : std::span(groups).first(3)) network.append(group).append(":");
    return network;
}

std::string householdOf(const std::string& address) {
    const std::vector<std::string_view> groups = groupsOf(address);
    if (groups.empty()) return address;
    std::string_view fourth = groups[3];
    fourth.remove_suffix(std::min<std::size_t>(fourth.size(), 2));
    return networkOf(address).append(fourth).append("/56");
}

bool hasRoomAt(KeyedBudget& budget, const std::string& address, Time now, std::uint64_t limit,
               std::uint64_t cost) {
    const std::string household = householdOf(address), network = networkOf(address);
    return budget.hasRoom(household, now, limit, cost) &&
           (network == household || budget.hasRoom(network, now, 2 * limit, cost));
}

bool takeAt(KeyedBudget& budget, const std::string& address, Time now, std::uint64_t limit,
            std::uint64_t cost) {
    if (!hasRoomAt(budget, address, now, limit, cost)) return false;
    const std::string household = householdOf(address), network = networkOf(address);
    return budget.take(household, now, limit, cost) &&
           (network == household || budget.take(network, now, 2 * limit, cost));
}

}  // namespace vh::srv
