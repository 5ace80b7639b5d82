#include "client/frame/frame.h"

#include <algorithm>

namespace vh::client {

std::int32_t scoreFor(std::uint32_t tick, std::int32_t kills, float timeMultiplier, float killMultiplier) {
    const std::int64_t forTime = toInt32(tick / 60 * double{timeMultiplier});
    const std::int64_t forKills = toInt32(static_cast<std::int16_t>(kills) * double{killMultiplier});
    return std::max(sim::saturate32(forTime + forKills), 0);
}

const FramePlayer& Frame::player(int number) const {
    static const FramePlayer nobody;
    return isSeat(number) ? players[static_cast<std::size_t>(number)] : nobody;
}

bool Frame::allied(int a, int b) const {
    return isSeat(a) && isSeat(b) && a < playerCount && b < playerCount && player(a).team == player(b).team;
}

int Frame::queuedCount(std::int32_t id, const sim::UnitType* type) const {
    const UnitR* const factory = unit(id);
    return factory ? static_cast<int>(std::ranges::count(factory->buildQueue, type)) : 0;
}

std::uint8_t Frame::projectedFogCell(WorldPoint drawnAt) const {
    if (fog.empty()) return fog_cell::inSight;
    const bool inside = drawnAt.x >= 0 && drawnAt.z >= 0 && drawnAt.x < static_cast<float>(fogWidth * 32) &&
                        drawnAt.z < static_cast<float>(fogHeight * 32);
    if (!inside) return fog_cell::unseen;
    return fog[static_cast<std::size_t>((static_cast<int>(drawnAt.z) >> 5) * fogWidth +
                                        (static_cast<int>(drawnAt.x) >> 5))];
}

}  // namespace vh::client
