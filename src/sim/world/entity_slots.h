#pragma once

#include "sim/world/unit.h"

#include <array>
#include <cstdint>
#include <vector>

namespace vh::sim {

// The seats in which each player's units wait for their turn at the path search. The search serves players
// and their slots round robin, so a unit needs a slot of its own, and a list has the length that players are
// judged by, not that of the units they happen to own.
class EntitySlotTable {
  public:
    static constexpr std::int32_t free = -1;

    // Length of a list when it is first used. Units beyond it append slots.
    static std::int32_t poolSize(std::int32_t unitLimit);

    const std::vector<std::int32_t>& slots(int player) const {
        return lists[static_cast<std::size_t>(player)];
    }
    // Returns -1 for a unit that has no slot.
    std::int32_t slotOf(std::int32_t unitId) const;

    // Takes the first slot that is free or whose holder `isGone`; returns that holder, 0 for none.
    template <class IsGone>
    std::int32_t allocate(std::int32_t unitId, int player, std::int32_t unitLimit, IsGone isGone) {
        std::vector<std::int32_t>& list = lists[static_cast<std::size_t>(player)];
        if (list.empty()) list.assign(static_cast<std::size_t>(poolSize(unitLimit)), free);
        std::size_t slot = 0;
        while (slot < list.size() && list[slot] != free && !isGone(list[slot])) ++slot;
        if (slot == list.size()) list.push_back(free);
        const std::int32_t displaced = list[slot] == free ? 0 : list[slot];
        if (displaced != 0) slotById[static_cast<std::size_t>(displaced)] = free;
        hold(unitId, list, slot);
        return displaced;
    }
    void release(std::int32_t unitId, int player);

  private:
    void hold(std::int32_t unitId, std::vector<std::int32_t>& list, std::size_t slot);

    std::array<std::vector<std::int32_t>, playerSlots> lists;
    std::vector<std::int32_t> slotById;
};

}  // namespace vh::sim
