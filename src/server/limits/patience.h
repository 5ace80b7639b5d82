#pragma once

#include "server/limits/time.h"

#include <algorithm>

namespace vh::srv {

// Tells a job that is slow from one that never ends. Only the time counts in which the loop turns, as it does
// every second: while a computer sleeps, or somebody has stopped the server, no job gets on either.
class Patience {
  public:
    explicit Patience(Time begun) : lastTurn(begun) {}

    // Call it in every turn.
    bool isSpent(Micros limit, Time now) {
        spent += std::min<Micros>(now - lastTurn, 2s);
        lastTurn = now;
        return spent >= limit;
    }

  private:
    Time lastTurn;
    Micros spent{};
};

}  // namespace vh::srv
