#pragma once

#include "client/frame/tick_events.h"
#include "client/visuals/effects.h"

#include <span>

namespace vh::client {

// The types of a script's emissions that are not wakes or flames.
namespace emission_type {
constexpr std::int32_t whiteSmoke = 257, blackSmoke = 258;
constexpr std::int32_t firstSilent = 260, lastSilent = 262;  // They show nothing.
constexpr std::int32_t purpleDeath = 263, pillarOfLight = 264, steam = 265;
}  // namespace emission_type

// Lets the smoke of damaged units and burning features, and the wakes, live through those ticks one by one:
// it drifts with the wind of each, and each adds its puffs. A unit or a feature has at most ten.
void consumeSmokeTicks(const FxContext& fx, std::span<const SmokeTick> ticks);

}  // namespace vh::client
