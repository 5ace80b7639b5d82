#pragma once

#include "demo/art/palette.h"
#include "demo/writers/gaf.h"

#include <cstdint>
#include <vector>

namespace vh::demo {

struct Blob {
    double x, y, radius;  // from the foot of the plant, y downwards
};

struct Plant {
    Ramp leaves;
    double drop;              // how far the leaves hang down: 0 = round, 1 = weeping
    std::vector<Blob> crown;  // from back to front
    double trunk;             // height of the stem below the crown
};

Plant growTree(Ramp leaves, double width, double height, double drop, std::uint32_t seed);

GafFrame drawTree(const Plant& tree);
GafFrame drawTreeShadow(const Plant& tree);
std::vector<GafFrame> burnTree(const Plant& tree);  // from the first flame to a black stem

GafFrame drawReeds(Ramp stems, std::uint32_t seed);
GafFrame drawStump(bool fallen);

}  // namespace vh::demo
