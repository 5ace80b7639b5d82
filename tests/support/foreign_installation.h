#pragma once

#include "tests/support/temp_folder.h"

namespace vh::test {

// Writes an installation such as a player may own: the demo's game with other names for its sides, units and
// maps, every path in capitals, and none of the optional files. Alder Brook is called "ottermoors" there.
void writeForeignInstallation(const TempFolder& folder);

}  // namespace vh::test
