#include "server/game/seat_waits.h"

#include <algorithm>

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
    return hold->length;
}

void SeatWait::suspendHold() {
    if (hold) hold->lastSeen.reset();
}

bool SeatWait::holdHasSpentAll() const { return hold && hold->length >= remaining + freeHold; }

std::optional<Micros> SeatWait::endHold(Time until) {
    if (!hold) return {};
    const Micros length = std::min(hold->length, until - hold->since);
    hold.reset();
    if (length <= freeHold) return {};
    spend(roundedUp(length - freeHold));
    return length;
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

}  // namespace vh::srv
