#pragma once

#include "base/bytes.h"

namespace vh::video {

// The picture of a cursor. A stream needs it, because the system draws its cursor over what we can read back.
struct CursorImage {
    int width = 0, height = 0;
    int hotX = 0, hotY = 0;
    Bytes rgba;  // top row first, not multiplied by alpha
};

}  // namespace vh::video
