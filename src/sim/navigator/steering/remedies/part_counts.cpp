/*
 * Reads and opens the record of how often a unit has made way, kept by unit id in the steering
 * state. A record counts only under the order key it was written with.
 */
#include "sim/navigator/steering/remedies/part_counts.h"

namespace vh::sim::nav {
namespace {

const Part* currentPart(const Navigator& nav, const Member& member) {
    const auto found = nav.steering.parts.find(member.unit);
    // A record left from an earlier order stays in the map but reads as none, so the getters
    // return zero.
    return found != nav.steering.parts.end() && found->second.orderKey == member.orderKey ? &found->second
                                                                                          : nullptr;
}

}  // namespace

std::uint8_t partingsOf(const Navigator& nav, const Member& member) {
    const Part* const record = currentPart(nav, member);
    return record ? record->count : std::uint8_t{0};
}

std::uint8_t shovesOf(const Navigator& nav, const Member& member) {
    const Part* const record = currentPart(nav, member);
    return record ? record->shoves : std::uint8_t{0};
}

Cell lastParting(const Navigator& nav, const Member& member) {
    const Part* const record = currentPart(nav, member);
    return record ? Cell{record->dirX, record->dirZ} : Cell{};
}

Part& partUnder(Navigator& nav, std::int32_t id, std::uint64_t orderKey) {
    Part& record = nav.steering.parts[id];
    // Replacing the whole record clears count, shoves and direction together. Pass the unit's
    // present key, as another would wipe its history.
    if (record.orderKey != orderKey) record = {.orderKey = orderKey};
    return record;
}

}  // namespace vh::sim::nav
