#include "client/scene/line_shots.h"

#include "client/scene/sprites.h"
#include "client/view/camera.h"

#include <cmath>

namespace vh::client {
namespace {

VhShotLine reversed(const VhShotLine& line) { return {line.x1, line.y1, line.x0, line.y0, line.colour}; }

}  // namespace

VhShotLine shotLine(const sim::Point3& from, const sim::Point3& to, std::uint8_t colour) {
    const WorldPoint start = pictureOf(from), end = pictureOf(to);
    return {int(start.x), int(start.z), int(end.x), int(end.z), colour};
}

VhShotLine laserEdge(VhShotLine laser, std::uint8_t colour) {
    if (std::abs(laser.x1 - laser.x0) > std::abs(laser.y1 - laser.y0))
        return {laser.x0, laser.y0 - 1, laser.x1, laser.y1 - 1, colour};
    if (laser.y0 > laser.y1) laser = reversed(laser);
    return {laser.x0 - 1, laser.y0, laser.x1 + 1, laser.y1, colour};
}

void vhLightningLines(const sim::Point3& from, const sim::Point3& to, std::uint8_t colour, FxRandom& random,
                      std::vector<VhShotLine>& lines) {
    constexpr int kinkEvery = 5, widestKink = 5, bolts = 2;
    constexpr int drawsForAUnit = FxRandom::range / (2 * widestKink + 1) + 1;
    std::array<double, 3> way{};
    for (std::size_t axis = 0; axis < 3; ++axis) way[axis] = to[axis].toDouble() - from[axis].toDouble();
    const double length = std::hypot(way[0], way[1], way[2]);
    if (length >= 32768) return;

    for (int bolt = 0; bolt < bolts; ++bolt) {
        sim::Point3 last = from;
        for (int kink = 1; kink <= int(length / kinkEvery); ++kink) {
            sim::Point3 next;
            for (std::size_t axis = 0; axis < 3; ++axis) {
                const double straight = from[axis].toDouble() + way[axis] * kink * kinkEvery / length;
                next[axis] = sim::Fixed::fromInt(int(std::floor(straight)) + random.next() / drawsForAUnit -
                                                 widestKink);
            }
            lines.push_back(shotLine(std::exchange(last, next), next, colour));
        }
    }
}

void pushShotLine(Vertices& list, const Camera& camera, VhShotLine line, SDL_Color colour) {
    const bool flat = std::abs(line.x1 - line.x0) >= std::abs(line.y1 - line.y0);
    if (flat ? line.x0 > line.x1 : line.y0 > line.y1) line = reversed(line);
    const auto corner = [&](int x, int y) {
        const ViewPoint at = camera.project({float(x), float(y)});
        return SDL_FPoint{at.x, at.y};
    };
    const int alongX = flat ? 1 : 0, alongY = 1 - alongX;
    pushCorners(list, corner(line.x0, line.y0), corner(line.x1 + alongX, line.y1 + alongY),
                corner(line.x1 + 1, line.y1 + 1), corner(line.x0 + alongY, line.y0 + alongX), colour);
}

}  // namespace vh::client
