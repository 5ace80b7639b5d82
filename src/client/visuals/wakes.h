#pragma once

#include "client/visuals/effects.h"

// The foam behind ships and hovercraft.
namespace vh::client {

class Ground;

// Whether a script's emission of this type is a speck of a wake.
constexpr bool isWake(std::int32_t type) { return type >= 2 && type <= 5; }

// Starts a speck at one of the emission's two points, on its way to the other. A unit has at most 100.
void emitPoint(Effects& effects, const sim::ScriptEmission& emission);
// Moves all specks by one tick. They end with their last stage or at the shore.
void stepWakes(Effects& effects, const Ground& ground);

}  // namespace vh::client
