#pragma once

#include "data/archives/vfs.h"

#include <string_view>

namespace vh::bench {

constexpr std::string_view marchMap = "maps/march.tnt";
constexpr int marchCells = 1024;  // on each side

// One kind of tank, which also leads its side, and rolling land with ponds and single trees for ten players.
// Nobody looks at its picture, but reading a match's map takes the longer the more `tiles` that has.
hpi::Vfs marchData(int tiles = 0);

// The same land for ten armies of tanks and artillery, whose homes lie in two rows, so many cells apart.
// Engineers lead them.
hpi::Vfs battleData(int cellsApart);

}  // namespace vh::bench
