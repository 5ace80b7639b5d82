#pragma once

#include "demo/writers/model.h"

namespace vh::demo {

// The game sorts triangles by their mean depth and has no depth buffer, so one end of a long face bites into
// what stands on it. This cuts such faces across, in a piece and all below it. Each part shows the whole
// texture.
void cutLongFaces(Piece& piece);

}  // namespace vh::demo
