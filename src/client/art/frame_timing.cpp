#include "client/art/frame_timing.h"

#include <algorithm>

namespace vh::client {

std::optional<std::size_t> retailEffectFrame(std::span<const std::uint16_t> durations, bool loop,
                                             std::uint32_t ticks) {
    const auto lengthOf = [](std::uint16_t duration) { return std::max<std::uint64_t>(duration, 1); };
    std::uint64_t left = ticks;
    if (loop && !durations.empty()) {
        std::uint64_t total = 0;
        for (const std::uint16_t duration : durations) total += lengthOf(duration);
        left %= total;
    }
    for (std::size_t frame = 0; frame < durations.size(); ++frame) {
        if (left < lengthOf(durations[frame])) return frame;
        left -= lengthOf(durations[frame]);
    }
    return std::nullopt;
}

}  // namespace vh::client
