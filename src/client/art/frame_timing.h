#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace vh::client {

// The frame of an animation that shows `ticks` after its start. A duration of 0 counts as 1. The result is
// empty when there are no frames or an animation that does not loop is over.
std::optional<std::size_t> retailEffectFrame(std::span<const std::uint16_t> durations, bool loop,
                                             std::uint32_t ticks);

}  // namespace vh::client
