#pragma once

#include "net/wire/command.h"
#include "server/limits/time.h"

#include <array>
#include <cstdint>
#include <optional>

namespace vh::srv {

// How long a game still stands still for one seat. Two things spend the seat's allowance, which is never
// refilled: a wait, while its player is silent or gone, and a hold, while its player lags too far behind.
class SeatWait {
  public:
    explicit SeatWait(Micros allowance = {}) : remaining(allowance) {}

    Micros left() const { return remaining; }

    bool isAwaited() const { return wait.has_value(); }
    Time deadline() const { return wait ? wait->deadline : never; }
    void begin(Time silentSince, Time now);
    // A wait costs every second that it has begun.
    void end(Time now);

    bool isHolding() const { return hold.has_value(); }
    // Counts the time since the last call as held, and returns the length of the hold so far.
    Micros keepHolding(Time now);
    // The time until the next keepHolding does not count: the game stands still for another reason.
    void suspendHold();
    bool holdHasSpentAll() const;
    // Ends the hold, of which nothing after `until` counts. Its first second is free. Returns its length if
    // it cost anything.
    std::optional<Micros> endHold(Time until);

    void spendAll() { *this = SeatWait(); }

  private:
    struct Wait {
        Time since, deadline;
    };
    struct Hold {
        Time since;
        Micros length{};
        std::optional<Time> lastSeen;
    };
    Micros remaining;
    std::optional<Wait> wait;
    std::optional<Hold> hold;

    void spend(Micros time);
};

// The secret with which a player takes its seat back. Every use replaces it, but the line may break again
// before the new one has arrived, so the used one stays good until the player is heard playing.
class ResumeToken {
  public:
    // `used` is the token that was presented, or 0 at the start of the game.
    void renew(std::uint64_t fresh, std::uint64_t used = 0) {
        current = fresh;
        previous = used;
    }
    void confirm() { previous = 0; }

    bool matches(std::uint64_t token) const { return token != 0 && (token == current || token == previous); }

  private:
    std::uint64_t current = 0, previous = 0;
};

class SeatWaits {
  public:
    explicit SeatWaits(Micros ofEachSeat) : whole(ofEachSeat) { seats.fill(SeatWait(whole)); }

    Micros allowance() const { return whole; }

    SeatWait& operator[](int seat) { return seats[static_cast<std::size_t>(seat)]; }
    const SeatWait& operator[](int seat) const { return seats[static_cast<std::size_t>(seat)]; }

    Time firstDeadline() const;
    bool anyAwaited() const { return firstDeadline() != never; }
    bool anyHolding() const;
    void suspendHolds();

  private:
    Micros whole;
    std::array<SeatWait, net::seatCount> seats;
};

}  // namespace vh::srv
