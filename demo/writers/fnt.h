#pragma once

#include "base/bytes.h"
#include "demo/art/canvas.h"

#include <span>

namespace vh::demo {

// `letters` by character code, all of one height; one without width has no picture. The format has room for
// 255.
Bytes writeFnt(std::span<const Canvas> letters, int height);

}  // namespace vh::demo
