#pragma once

#include "server/limits/time.h"

#include <map>
#include <string>

namespace vh::srv {

// Slows down whoever does something too often, such as guessing a password: past a few free times, each
// further one locks its key for longer. A key stands for an address or an account.
class Throttle {
  public:
    struct Policy {
        int free;
        Millis firstLock, longestLock;  // Each lock is twice as long as the one before.
    };

    // Forgets a key that has done nothing for so long. No lock may be longer.
    explicit Throttle(Millis keyMemory = 1h) : memory(keyMemory) {}

    Micros lockedFor(const std::string& key, Time now) const;
    void count(const std::string& key, Time now, const Policy& policy);
    void forget(const std::string& key) { entries.erase(key); }

    // It looks once a minute, however often it is called.
    void expire(Time now);
    std::size_t size() const { return entries.size(); }

  private:
    struct Entry {
        int times = 0;
        Time latest, lockedUntil;
    };
    Millis memory;
    std::map<std::string, Entry> entries;
    Time nextSweep = Time::min();
};

}  // namespace vh::srv
