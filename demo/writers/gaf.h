#pragma once

#include "base/bytes.h"
#include "demo/art/canvas.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vh::demo {

enum class GafCoding : std::uint8_t { Raw = 0, Runs = 1 };

struct GafFrame {
    Canvas picture;
    int xOffset = 0;  // of the anchor point, from the left edge
    int yOffset = 0;  // and from the top
    std::uint8_t transparent = 9;
    GafCoding coding = GafCoding::Runs;
    std::uint32_t duration = 2;  // ticks
    std::vector<GafFrame> parts =
        {};  // when not empty the frame is composed of these and has no pixels itself
};

struct GafSequence {
    std::string name;
    std::vector<GafFrame> frames;
    bool repeats = true;  // starts again after the last frame
};

Bytes writeGaf(const std::vector<GafSequence>& sequences);

}  // namespace vh::demo
