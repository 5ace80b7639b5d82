#pragma once

#include "demo/art/canvas.h"

#include <string_view>
#include <vector>

// Line drawings on a small grid. The large letters are such drawings, so that one alphabet serves both as a
// font of single pixels and for headings of any size.
namespace vh::demo {

struct Stroke {
    double x0, y0, x1, y1;
};
using Strokes = std::vector<Stroke>;

// Blanks part the lines. A line is its points, each an x and a y digit; "a" is 10, "b" is 11, and so on.
Strokes strokesOf(std::string_view drawing);

struct Offset {
    double x, y;
    double length;  // measured so that a thick line gets the cut corners of a machined part
};
// From the nearest point of the drawing to this one.
Offset offsetFrom(const Strokes& strokes, double x, double y);

// Capitals stand on row 8 and begin on row 0; descenders reach row 10.
constexpr int baseRow = 8, letterRows = 11;

// Empty for the space and for what the alphabet lacks.
Strokes strokeLetter(unsigned char code);
// The last column of the letter.
int lastColumn(const Strokes& letter);
// 1 = ink. The space has a width and no ink; other missing letters have neither.
Canvas largeLetter(unsigned char code);

}  // namespace vh::demo
