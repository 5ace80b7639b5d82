#pragma once

#include "server/limits/time.h"

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>

// The counters that keep one client from using up what all of them share.
namespace vh::srv {

// Counts what is used in one second. The second begins with the first charge after the last one has ended.
class RateWindow {
  public:
    std::uint64_t used(Time now) const { return now < end ? count : 0; }
    bool hasRoom(Time now, std::uint64_t limit, std::uint64_t cost) const {
        return used(now) + cost <= limit;
    }
    void charge(Time now, std::uint64_t cost);

    // Charges `cost` only if it fits under `limit`, and says whether it did.
    bool take(Time now, std::uint64_t limit, std::uint64_t cost = 1);

  private:
    Time end = Time::min();
    std::uint64_t count = 0;
};

// One RateWindow for each key. A key whose second is over tells nothing and is forgotten, so only 4096 keys
// that are all busy within one second can keep a new one out.
class KeyedBudget {
  public:
    bool hasRoom(const std::string& key, Time now, std::uint64_t limit, std::uint64_t cost);
    bool take(const std::string& key, Time now, std::uint64_t limit, std::uint64_t cost = 1);

  private:
    std::map<std::string, RateWindow> windows;
    Time nextSweep = Time::min();
};

// Lets a repeated event through once in five seconds.
class Damper {
  public:
    bool isOpen(Time now) const { return now >= opensAt; }
    void close(Time now) { opensAt = now + 5s; }

  private:
    Time opensAt = Time::min();
};

// Bounds the log lines that clients can cause at will: four a second for the whole server, and two hundred
// more for the moments at which many come or go.
class LogLimiter {
  public:
    bool allows(Time now);
    // Allows a line only when both the server's limit and the line's own damper do.
    bool allows(Time now, Damper& own);

    // How many lines it has kept back since the last call.
    std::size_t takeLeftOut() { return std::exchange(leftOut, 0); }

  private:
    std::size_t leftOut = 0;
    Time latest = Time::min();      // A peer that is dropped was last heard of long ago.
    Time spentUntil = Time::min();  // Every line takes a quarter of a second of the time to come.
};

bool isLoopback(std::string_view address);

// Who is one party, as far as an address tells. With IPv6 some subscribers have 65,536 networks (a /48), and
// could pass for as many people; elsewhere 256 households share that many. So a network has one share of what
// would run out for all. But what keeps somebody out for what he has done concerns his household (a /56)
// alone.
std::string networkOf(const std::string& address);
std::string householdOf(const std::string& address);

// For a budget whose keys are addresses. All households of a network together have twice what one of them
// has: nobody gets much by having the whole network, and none of its households silences the others.
bool hasRoomAt(KeyedBudget& budget, const std::string& address, Time now, std::uint64_t limit,
               std::uint64_t cost);
bool takeAt(KeyedBudget& budget, const std::string& address, Time now, std::uint64_t limit,
            std::uint64_t cost = 1);

}  // namespace vh::srv
