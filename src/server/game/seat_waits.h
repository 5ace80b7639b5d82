#pragma once

#include "net/wire/command.h"
#include "server/limits/time.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cstdint>
#include <optional>

namespace vh::srv {

// How long a game still stands still for one seat. Two things spend the seat's allowance, which is never
// refilled: a wait, while its player is silent or gone, and a hold, while its player lags too far behind.
//
// A second of holding is free, and comes back with the ticks that the game plays. So a slow computer costs
// its player nothing, and nobody can hold the game at every tick for ever.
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
    // Ends the hold, of which nothing after `until` counts. Returns the length of one that was longer than a
    // second and has cost something.
    std::optional<Micros> endHold(Time until);
    // The game has played a tick.
    void regain(Micros freeTime);
    // True from the moment at which a hold costs something until all of the free second is back.
    bool isSlow() const { return slow; }
    // What is left if the hold under way ends now.
    Micros leftOfHold() const;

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
    Micros remaining, free = 1s;
    std::optional<Wait> wait;
    std::optional<Hold> hold;
    bool slow = false;

    void spend(Micros time);
    Micros costOfHold(Micros length) const { return length - std::min(length, free); }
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
    // At normal speed a player for whom the game still plays seven ticks a second holds it for free.
    static constexpr Micros usualPatience = 100ms;
    // Friends wait for a computer however slow it is.
    static constexpr Micros patienceOfFriends = 1s;

    // `patience` is the free time that each tick gives back to every seat.
    SeatWaits(Micros ofEachSeat, Micros patience) : whole(ofEachSeat), freePerTick(patience) {
        seats.fill(SeatWait(whole));
    }

    Micros allowance() const { return whole; }
    Micros patience() const { return freePerTick; }
    void noteTick() {
        for (SeatWait& seat : seats) seat.regain(freePerTick);
    }

    SeatWait& operator[](int seat) { return seats[static_cast<std::size_t>(seat)]; }
    const SeatWait& operator[](int seat) const { return seats[static_cast<std::size_t>(seat)]; }

    Time firstDeadline() const;
    bool anyAwaited() const { return firstDeadline() != never; }
    bool anyHolding() const;
    void suspendHolds();
    // Whether the players have to hear anew for whom the game is slow: as soon as that changes, and once a
    // second while somebody's time runs down.
    bool takeSlowNews(Time now);

  private:
    Micros whole, freePerTick;
    std::bitset<net::seatCount> slowInNews;
    Time newsAt;
    std::array<SeatWait, net::seatCount> seats;
};

}  // namespace vh::srv
