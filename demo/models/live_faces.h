#pragma once

#include "demo/writers/model.h"
#include "demo/writers/script.h"

// The game animates textures only on pieces that a script has taken out of the cache, and such a piece casts
// no shadow. So lamps and fans get small pieces of their own.
namespace vh::demo {

// Moves the faces with animated textures of each piece into a new child of it. Returns the names of the
// children.
std::vector<std::string> splitOffLiveFaces(Piece& root);

// For Create: lets those pieces animate, and shine by their own light.
void keepLive(Script& script, const std::vector<std::string>& pieces);

}  // namespace vh::demo
