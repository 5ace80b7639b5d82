#pragma once

#include "base/bytes.h"

// The outlines of the font that is built into the program. No other TrueType file is ever opened: the
// rasteriser trusts its input. Lengths are in capital heights.
namespace vh::true_type {

struct Bitmap {
    int width = 0, height = 0;
    int left = 0, top = 0;  // from the pen on the base line
    Bytes coverage;
};

bool usable();
float advance(char32_t character);
float descent();
float inkDescent(char32_t character);
Bitmap rasterise(char32_t character, int capitalPixels);

}  // namespace vh::true_type
