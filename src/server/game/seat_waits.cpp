#include "server/game/seat_waits.h"

namespace vh::srv {

namespace {

constexpr Micros freeHold = 1s;

Micros roundedUp(Micros time) { return std::chrono::seconds(secondsBegun(time)); }

}  // namespace

void SeatWait::spend(Micros time) { remaining -= std::min(remaining, time); }

void SeatWait::begin(Time silentSince, Time now) {
    wait = Wait{silentSince, std::max(now, silentSince + remaining)};
}

void SeatWait::end(Time now) {
    spend(roundedUp(now - wait->since));
    wait.reset();
}

Micros SeatWait::keepHolding(Time now) {
    if (!hold) hold = Hold{now, {}, {}};
    if (hold->lastSeen) hold->length += now - *hold->lastSeen;
    hold->lastSeen = now;
    slow |= hold->length > free;
    return hold->length;
}

void SeatWait::suspendHold() {
    if (hold) hold->lastSeen.reset();
}

Micros SeatWait::leftOfHold() const {
    const Micros cost = hold ? costOfHold(hold->length) : Micros();
    return remaining - std::min(remaining, cost);
}

bool SeatWait::holdHasSpentAll() const { return hold && hold->length >= remaining + free; }

std::optional<Micros> SeatWait::endHold(Time until) {
    if (!hold) return {};
    // The player may have fallen silent before the game had to wait for him.
    const Micros length = std::clamp(until - hold->since, Micros(), hold->length);
    hold.reset();
    const bool isLong = length > freeHold;
    const Micros cost = costOfHold(length);
    free -= length - cost;
    // Whole seconds of the many short holds of a slow player would add up to far more than he has cost.
    spend(isLong ? roundedUp(cost) : cost);
    return isLong ? std::optional(length) : std::nullopt;
}

void SeatWait::regain(Micros freeTime) {
    free = std::min(free + freeTime, freeHold);
    if (free == freeHold) slow = false;
}

Time SeatWaits::firstDeadline() const {
    Time first = never;
    for (const SeatWait& seat : seats) first = std::min(first, seat.deadline());
    return first;
}

bool SeatWaits::anyHolding() const {
    return std::any_of(seats.begin(), seats.end(), [](const SeatWait& seat) { return seat.isHolding(); });
}

void SeatWaits::suspendHolds() {
    for (SeatWait& seat : seats) seat.suspendHold();
}

bool SeatWaits::takeSlowNews(Time now) {
    std::bitset<net::seatCount> slow;
    for (std::size_t seat = 0; seat < seats.size(); ++seat) slow[seat] = seats[seat].isSlow();
    if (slow == slowInNews && (slow.none() || now < newsAt + 1s)) return false;
    slowInNews = slow;
    newsAt = now;
    return true;
}

}  // namespace vh::srv
