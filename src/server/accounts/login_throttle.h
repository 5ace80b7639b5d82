#pragma once

#include "server/limits/time.h"

#include <map>
#include <string>

namespace vh::srv {

// Makes guessing passwords slow: past a few free failures, each further one locks its key for twice as long.
// A key stands for an address or an account.
class LoginThrottle {
  public:
    struct Policy {
        int freeFailures;
        Millis baseDelay, maxDelay;
    };
    // An account has many free failures, since anybody can cause them to lock its owner out.
    static constexpr Policy perAccount = {50, 1min, 5min};
    static constexpr Policy perAddress = {5, 30s, 15min};

    Micros lockedFor(const std::string& key, Time now) const;
    void fail(const std::string& key, Time now, const Policy& policy);
    void succeed(const std::string& key) { entries.erase(key); }

    // Forgets the keys that have not failed for an hour. It looks once a minute, however often it is called.
    void expire(Time now);
    std::size_t size() const { return entries.size(); }

  private:
    struct Entry {
        int failures = 0;
        Time lastFailure, lockedUntil;
    };
    std::map<std::string, Entry> entries;
    Time nextSweep = Time::min();
};

}  // namespace vh::srv
