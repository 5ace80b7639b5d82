#pragma once

#include "client/frame/tick_events.h"
#include "client/visuals/effects.h"

#include <span>

namespace vh::sim {
class TypeRegistry;
}

namespace vh::client {

// Loads what shots, hits and debris show, so that no frame of a battle stops for the first of a kind. Of a
// data set with very many animations, the last come on their first use.
void loadEffects(GameArt& art, const sim::TypeRegistry& types, bool lavaWorld);

// Shows what weapons have hit: beams, explosions and splashes, a shake of the screen, and marks on the radar.
// Hits out of sight show too, under the fog.
void showHits(const FxContext& fx, std::span<const QueuedHit> hits);

}  // namespace vh::client
