#include "sim/world/entity_slots.h"

#include "sim/core/require.h"

#include <algorithm>

namespace vh::sim {

std::int32_t EntitySlotTable::poolSize(std::int32_t unitLimit) {
    return unitLimit <= 0 ? 250 : std::clamp(unitLimit, 20, 500);
}

std::int32_t EntitySlotTable::slotOf(std::int32_t unitId) const {
    const auto id = static_cast<std::size_t>(unitId);
    return unitId > 0 && id < slotById.size() ? slotById[id] : free;
}

void EntitySlotTable::release(std::int32_t unitId, int player) {
    const std::int32_t slot = slotOf(unitId);
    if (slot == free) return;
    require(lists[static_cast<std::size_t>(player)].at(static_cast<std::size_t>(slot)) == unitId,
            "a unit gives up the turn of another at the search for routes");
    lists[static_cast<std::size_t>(player)][static_cast<std::size_t>(slot)] = free;
    slotById[static_cast<std::size_t>(unitId)] = free;
}

void EntitySlotTable::hold(std::int32_t unitId, std::vector<std::int32_t>& list, std::size_t slot) {
    const auto id = static_cast<std::size_t>(unitId);
    if (id >= slotById.size()) slotById.resize(id + id / 2 + 64, free);
    slotById[id] = static_cast<std::int32_t>(slot);
    list[slot] = unitId;
}

}  // namespace vh::sim
