#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <list>
#include <string>
#include <vector>

namespace vh::demo {

// Map units: x to the model's left, y up, z backwards. A model looks along -z.
struct Point {
    double x = 0, y = 0, z = 0;
};

struct Paint {
    std::string texture;     // empty: one palette colour
    std::uint8_t color = 0;  // of a face without a texture
};

struct Face {
    std::vector<std::uint16_t> corners;  // clockwise as seen from outside, the first one upper left
    Paint paint;
};

struct Piece {
    std::string name;
    Point offset;  // from the parent
    std::vector<Point> points;
    std::vector<Face> faces;
    std::int32_t selection = -1;  // the face that marks the ground under the unit; it is never drawn
    std::list<Piece> children;    // a list, because builders hold on to one child while they add the next
};

Bytes writeModel(const Piece& root);

}  // namespace vh::demo
