#pragma once

#include "data/archives/vfs.h"

#include <string_view>

namespace vh::bench {

constexpr std::string_view marchMap = "maps/march.tnt";
constexpr int marchCells = 1024;  // on each side

// One kind of tank, which also leads its side, and rolling land with ponds and single trees for ten players.
hpi::Vfs marchData();

}  // namespace vh::bench
