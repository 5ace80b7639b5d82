#pragma once

#include "net/wire/room.h"

#include <vector>

namespace vh::net {

// The levels of the computer player in the order in which a screen steps through them.
inline constexpr std::array<AiLevel, 10> levelCycle = {AiLevel::Passive,
                                                       AiLevel::Easy,
                                                       AiLevel::Normal,
                                                       AiLevel::Hard,
                                                       AiLevel::Absurd,
                                                       AiLevel::Defensive,
                                                       AiLevel::AbsurdlyDefensive,
                                                       AiLevel::RetailEasy,
                                                       AiLevel::RetailMedium,
                                                       AiLevel::RetailHard};

struct SeatMove {
    int from = 0, to = 0;
    bool operator==(const SeatMove&) const = default;
};

// What becomes of the players of a room that gets another number of seats.
struct SeatPlan {
    bool ok = true;  // every human keeps a seat
    int humans = 0;
    std::vector<SeatMove> moves;  // of the humans whose seats go away
    std::vector<int> removals;    // seats whose computer players have to leave
};

// A human who has to move takes the lowest open seat, else the lowest closed one, else that of the last
// computer player. The plan is empty when the humans do not fit.
SeatPlan planCapacity(const std::array<SlotInfo, seatCount>& seats, int capacity);

}  // namespace vh::net
