#pragma once

#include "demo/writers/model.h"

#include <string_view>
#include <vector>

// Models are put together from convex solids. A solid is an outline drawn along a line, and pulled in by the
// same distance on all sides at every section. So all its faces are flat, and cut edges cost one number.
namespace vh::demo {

struct Corner {
    double u, v;
};
using Outline = std::vector<Corner>;

Outline box(double width, double depth);
// The four corners cut off at 45 degrees.
Outline cutBox(double width, double depth, double cut);
// A boat from above: widest amidships, narrowing over the last `bow` and `tail` units to its two ends.
Outline punt(double width, double depth, double nose, double stern, double bow, double tail);
Outline ring(int sides, double radius);
Outline shifted(Outline outline, double u, double v);

enum class Along {
    Up,     // outline in (x, z)
    Ahead,  // outline in (x, y), drawn towards the front: `at` counts along -z
    Side,   // outline in (z, y), drawn from right to left
};

// Paints by where a face looks. Units in the field are drawn without light, so their paint has to bring it:
// bright above, darker on the sides. Buildings are lit and take nearly one paint all round. Where there is no
// paint there is no face: nobody sees undersides.
struct Skin {
    Paint top, slope, side;
    Paint under;
};

struct Section {
    double at;
    double inset = 0;
    const Skin* skin = nullptr;  // from here to the next section, instead of the solid's own
};

void addSolid(Piece& piece, Along along, const Outline& outline, const std::vector<Section>& sections,
              const Skin& skin, Point origin = {});

// A solid that leans: turned about its own origin and then put into place.
struct Lean {
    double x = 0, y = 0, z = 0;  // degrees about each axis
};
void addLeaning(Piece& piece, Lean lean, Along along, const Outline& outline,
                const std::vector<Section>& sections, const Skin& skin, Point origin = {});

// The root of a unit. It holds the plate by which the unit stands on the ground and is picked.
Piece makeBase(int footX, int footZ);
Piece& addPiece(Piece& parent, std::string_view name, Point offset);

// Puts a shape that was built apart, to be turned first, into a piece.
void addShape(Piece& onto, const Piece& shape, Point at);

// Turns a piece's own shape about its origin; its children stay where they are.
void turnShape(Piece& piece, double aboutX, double aboutY, double aboutZ);

}  // namespace vh::demo
