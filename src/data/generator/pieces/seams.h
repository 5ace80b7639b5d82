#pragma once

#include "data/generator/pieces/picker.h"

namespace vh::mapgen {

// Evens out the heights wherever two tiles meet that were no neighbours in a donor.
void smoothSeams(Quilt& quilt);

// Cuts all seams anew, exchanges pieces beside those that still show, and does both again a few times. The
// map ends in the state that had the fewest such seams.
void repairSeams(Quilt& quilt, Picker& picker);

}  // namespace vh::mapgen
