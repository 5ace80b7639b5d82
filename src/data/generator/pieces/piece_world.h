#pragma once

#include "data/generator/features/feature_lists.h"
#include "data/generator/pieces/quilt.h"

namespace vh::mapgen {

// Makes the terrain of a harvested world: one piece for every block, with the seams between them hidden.
// Throws when the donors have nothing to fill a block with.
void layPieces(Quilt& quilt, const FeatureLists& features);

}  // namespace vh::mapgen
