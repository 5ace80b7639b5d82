#pragma once

#include "demo/models/templates.h"

namespace vh::demo {

// Burnt out, with the upper part knocked askew and two pieces gone.
Piece makeWreck(const Machine& unit);

// Rubble over a footprint.
Piece makeHeap(int footX, int footZ);

// Shots that are models of their own: lance, eelshot, egg, cinder.
Piece makeShot(std::string_view name);
inline constexpr std::string_view shotNames[] = {"lance", "eelshot", "egg", "cinder"};

}  // namespace vh::demo
