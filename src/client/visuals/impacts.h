#pragma once

#include "client/frame/tick_events.h"
#include "client/visuals/effects.h"

#include <span>

namespace vh::client {

// Shows what weapons have hit: beams, explosions and splashes, a shake of the screen, and marks on the radar.
// Hits out of sight show too, under the fog.
void showHits(const FxContext& fx, std::span<const QueuedHit> hits);

}  // namespace vh::client
