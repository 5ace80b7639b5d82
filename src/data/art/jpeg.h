#pragma once

#include "base/bytes.h"

#include <cstdint>

namespace vh::jpeg {

struct Image {
    std::int32_t width = 0;
    std::int32_t height = 0;
    Bytes rgba;  // rows from the top without gaps; alpha is 255
};

Image load(ByteView bytes);

// `quality` from 1 to 100. Alpha is ignored.
Bytes encode(std::int32_t width, std::int32_t height, ByteView rgba, int quality);

}  // namespace vh::jpeg
