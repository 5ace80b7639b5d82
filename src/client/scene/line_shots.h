#pragma once

#include "client/visuals/fx_random.h"
#include "sim/world/tick_output.h"
#include "ui/gfx/shapes.h"

#include <vector>

// Lasers and lightning are lines of whole world units on the map's picture.
namespace vh::client {

struct Camera;

struct VhShotLine {
    std::int32_t x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    std::uint8_t colour = 0;  // of the palette

    bool operator==(const VhShotLine&) const = default;
};

VhShotLine shotLine(const sim::Point3& from, const sim::Point3& to, std::uint8_t colour);
// The line that gives a laser of two colours its edge.
VhShotLine laserEdge(VhShotLine laser, std::uint8_t colour);
// Appends two bolts, each with a kink every five world units.
void vhLightningLines(const sim::Point3& from, const sim::Point3& to, std::uint8_t colour, FxRandom& random,
                      std::vector<VhShotLine>& lines);

// Appends the line as a band that is one world unit thick.
void pushShotLine(Vertices& list, const Camera& camera, VhShotLine line, SDL_Color colour);

}  // namespace vh::client
