#include "net/wire/seat_plan.h"

#include <algorithm>

namespace vh::net {

SeatPlan planCapacity(const std::array<SlotInfo, seatCount>& seats, int capacity) {
    const auto kindOf = [&](int seat) { return seats[static_cast<std::size_t>(seat)].kind; };
    const int kept = std::clamp<int>(capacity, 0, seatCount);
    SeatPlan plan;
    plan.humans = static_cast<int>(std::ranges::count(seats, SeatKind::Human, &SlotInfo::kind));

    std::vector<int> offered;
    for (const SeatKind free : {SeatKind::Open, SeatKind::Closed})
        for (int seat = 0; seat < kept; ++seat)
            if (kindOf(seat) == free) offered.push_back(seat);
    for (int seat = kept - 1; seat >= 0; --seat)
        if (kindOf(seat) == SeatKind::Ai) offered.push_back(seat);

    for (int seat = kept; seat < seatCount; ++seat) {
        if (kindOf(seat) != SeatKind::Human) continue;
        if (plan.moves.size() == offered.size()) return {false, plan.humans, {}, {}};
        const int to = offered[plan.moves.size()];
        if (kindOf(to) == SeatKind::Ai) plan.removals.push_back(to);
        plan.moves.push_back({seat, to});
    }
    for (int seat = kept; seat < seatCount; ++seat)
        if (kindOf(seat) == SeatKind::Ai) plan.removals.push_back(seat);
    return plan;
}

}  // namespace vh::net
