#include "server/limits/budgets.h"

#include "base/strings.h"

#include <algorithm>
#include <vector>

namespace vh::srv {

namespace {

constexpr std::size_t mostKeys = 4096;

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
    constexpr std::size_t allGroups = 8, networkGroups = 3;
    const std::string_view text = address;
    if (text.find(':') == text.npos || text.find('.') != text.npos) return address;

    const std::size_t gap = text.find("::");
    std::vector<std::string_view> groups = piecesOf(text.substr(0, gap), ':');
    if (gap != text.npos) {
        const std::vector<std::string_view> tail = piecesOf(text.substr(gap + 2), ':');
        groups.resize(allGroups - std::min(allGroups, tail.size()), "0");
        groups.insert(groups.end(), tail.begin(), tail.end());
    }
    groups.resize(networkGroups);
    std::string network;
    for (const std::string_view group : groups) network.append(group).append(":");
    return network + ":/48";
}

}  // namespace vh::srv
