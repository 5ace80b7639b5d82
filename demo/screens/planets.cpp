/*
 * Makes the three animations that show a planet: a turning globe, a strip of landscape and a small
 * map of its orbit. The globe is painted in true colour and brought to the palette by the shared
 * `Inks`, while the orbit map is drawn straight in palette indices. Both have one frame for each
 * step of a whole turn, and `placed` moves them to their spot on the screen.
 */
#include "demo/screens/planets.h"

#include "demo/art/angles.h"

#include <algorithm>

namespace vh::demo {
namespace {

// 36 steps make 10 degrees each. The side of 90 leaves room for 44 pixels on either side of the
// middle pixel.
constexpr int steps = 36, radius = 44, globeSide = 2 * radius + 2;

// An animation is drawn from a fixed corner of the screen, so its frames begin with the way to their place.
GafFrame placed(const Canvas& picture, int x, int y, bool round) {
    // The frame grows by the offset: a globe of 90 placed at 52, 22 makes a frame of 142 by 112.
    // Pixels that are not copied keep the key colour.
    GafFrame frame{Canvas(x + picture.width, y + picture.height, colors::spriteKey)};
    frame.duration = 4;
    for (int row = 0; row < picture.height; ++row)
        for (int column = 0; column < picture.width; ++column) {
            // The circle is measured from `radius`, so `round` only suits a picture of the globe's
            // size.
            const int dx = column - radius, dy = row - radius;
            if (!round || dx * dx + dy * dy <= radius * radius)
                frame.picture.at(x + column, y + row) = picture.at(column, row);
        }
    return frame;
}

void dot(Canvas& canvas, double x, double y, int size, std::uint8_t index) {
    for (int dy = -size; dy <= size; ++dy)
        for (int dx = -size; dx <= size; ++dx)
            if (dx * dx + dy * dy <= size * size + size / 2)
                canvas.set(floored(x) + dx, floored(y) + dy, index);
}

Canvas solarSystem(const Planet& planet, int step) {
    Canvas canvas(170, 84, colors::spriteKey);
    for (int orbit = 0; orbit < 3; ++orbit) {
        const bool ours = orbit == planet.orbit;
        // The innermost planet goes round twice and the others once. These have to stay whole
        // numbers, or the last frame would not lead back to the first.
        const double across = 30 + 24 * orbit,
                     angle = 360.0 * step / steps * (orbit == 0 ? 2 : 1) + 130 * orbit;
        for (int degree = 0; degree < 360; ++degree)
            dot(canvas, 85 + across * cosine(degree), 42 + 0.45 * across * sine(degree), 0,
                ours ? colors::brass[3] : colors::steel[2]);
        dot(canvas, 85 + across * cosine(angle), 42 + 0.45 * across * sine(angle), ours ? 3 : 2,
            ours ? colors::white : colors::steel[6]);
    }
    dot(canvas, 85, 42, 6, colors::brass[7]);
    return canvas;
}

}  // namespace

Painting paintGlobe(const Planet& planet, int step) {
    const double c = cosine(360.0 * step / steps), s = sine(360.0 * step / steps);
    Painting globe(globeSide, globeSide);
    for (int row = 0; row < globeSide; ++row)
        for (int column = 0; column < globeSide; ++column) {
            const double x = double(column - radius) / radius, y = double(row - radius) / radius;
            // Only the point where the noise is read is turned, by way of `u` and `w`; the light
            // uses `x`, `y` and `z` and stays put while the land moves. Beyond the ball the root
            // would be of a negative number, hence the bound; `placed` masks those pixels.
            const double z = std::sqrt(std::max(0.0, 1 - x * x - y * y)), u = c * x - s * z,
                         w = s * x + c * z;
            double land = 0;
            for (const double scale : {1.3, 2.9, 6.1})  // three flat noises make one that goes round the ball
                land += (noise(u * scale, y * scale, 1 + planet.orbit) + noise(w * scale, y * scale, 7) +
                         noise(u * scale, w * scale, 9)) /
                        scale;
            const Tint ground = mixed(planet.low, planet.high * (1 + 0.35 * land), eased(land, -0.04, 0.06));
            // The second term is a bluish haze on the rim. It is strongest where `z` is 0 and gone
            // at 0.5.
            globe.at(column, row) = ground * clamped(0.2 + 0.6 * x - 0.3 * y + 0.7 * z, 0.12, 1.1) +
                                    Tint{40, 50, 70} * (1 - eased(z, 0, 0.5));
        }
    return globe;
}

std::vector<GafSequence> planetAnimations(const Planet& planet, const Painting& vista, Inks& inks) {
    const std::string stem(planet.stem);
    GafSequence globe{stem + "ROTATE", {}}, system{stem + "SOLAR", {}};
    for (int step = 0; step < steps; ++step) {
        globe.frames.push_back(placed(inks.print(paintGlobe(planet, step)), 52, 22, true));
        system.frames.push_back(placed(solarSystem(planet, step), 8, 24, false));
    }
    // The strip and its mirror image join without a seam.
    const Canvas strip = inks.print(vista.cut({0, 190, screenWidth, 123}));
    Canvas mirrored = strip;
    // Reverses each row in place, which relies on the pixels of a row lying next to one another.
    for (int y = 0; y < strip.height; ++y) std::reverse(&mirrored.at(0, y), &mirrored.at(0, y) + strip.width);
    return {globe, {stem + "PAN", {{strip}, {mirrored}}}, system};
}

}  // namespace vh::demo
