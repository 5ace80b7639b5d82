/*
 * Shapes the ground as a grid of fractional heights. The shaping methods work on what earlier
 * calls left, so their order changes the land. Most hand a formula to change, which runs it over
 * all corners, and they take in the turned places of each seat to keep the land alike for all.
 * Rounding to bytes comes only when the heights are asked for, so small changes are not lost
 * between steps.
 */
#include "demo/land/relief.h"

#include "demo/art/noise.h"

#include <algorithm>

namespace vh::demo {

namespace {

double distance(Spot a, Spot b) { return std::sqrt((a.x - b.x) * (a.x - b.x) + (a.z - b.z) * (a.z - b.z)); }

// How much of the way lies behind whoever is nearest to the place, from 0 to 1.
double along(Spot p, Spot from, Spot to) {
    // The two ends must differ, or this divides by zero. From (0, 0) to (10, 0), the place (3, 4)
    // gives 30 / 100 = 0.3.
    const double dx = to.x - from.x, dz = to.z - from.z;
    return clamped(((p.x - from.x) * dx + (p.z - from.z) * dz) / (dx * dx + dz * dz), 0, 1);
}

double distance(Spot p, Spot from, Spot to) {
    const double part = along(p, from, to);
    return distance(p, {mixed(from.x, to.x, part), mixed(from.z, to.z, part)});
}

}  // namespace

double distanceTo(std::span<const Spot> course, Spot spot) {
    // Stays this large for a course of fewer than two places, which then counts as far from
    // everywhere.
    double nearest = 1e9;
    for (std::size_t i = 1; i < course.size(); ++i)
        nearest = std::min(nearest, distance(spot, course[i - 1], course[i]));
    return nearest;
}

Relief::Relief(int width, int height, int turns, double level)
    : wide(width), high(height), seats(turns), corners(static_cast<std::size_t>(width) * height, level) {}

Spot Relief::turned(Spot spot, int quarter) const {
    // The middle lies between the outermost corners: 31.5 for a width of 64, so a turn takes (0,
    // 0) to (63, 0). Quarter turns stay on the map only if it is square; half turns fit other
    // shapes too.
    const double midX = (wide - 1) / 2.0, midZ = (high - 1) / 2.0;
    for (; quarter > 0; --quarter) spot = {midX - (spot.z - midZ), midZ + (spot.x - midX)};
    return spot;
}

std::vector<Spot> Relief::around(Spot spot) const {
    std::vector<Spot> spots;
    // Two seats use quarters 0 and 2, four use 0 to 3. The place itself comes first.
    for (int seat = 0; seat < seats; ++seat) spots.push_back(turned(spot, seat * 4 / seats));
    return spots;
}

// Nothing in nature is round. The bend is the same for all seats, turned with them.
Spot Relief::bent(Spot spot) const {
    Spot sum;
    for (int seat = 0; seat < seats; ++seat) {
        const int quarter = seat * 4 / seats;
        const Spot p = turned(spot, quarter);
        Spot push;
        for (double size : {11.0, 5.0}) {
            push.x += noise(p.x / size, p.z / size, 71) * size * 0.34;
            push.z += noise(p.x / size, p.z / size, 72) * size * 0.34;
        }
        // Turns the push on until four quarters are full, which brings it back to the side of the
        // place asked for. Quarter 1 needs three more turns, quarter 0 none.
        for (int back = quarter; back > 0 && back < 4; ++back) push = {-push.z, push.x};
        sum.x += push.x, sum.z += push.z;
    }
    const double scale = 1 / std::sqrt(seats);
    return {spot.x + sum.x * scale, spot.z + sum.z * scale};
}

// Writes in place, so the formula gets the old height of its own corner, but others may be new
// already. Heights needed from elsewhere must be read before the call, as ford and ramp do.
void Relief::change(const std::function<double(Spot, double)>& heightAt) {
    for (int z = 0; z < high; ++z)
        for (int x = 0; x < wide; ++x) {
            double& corner = corners[static_cast<std::size_t>(z) * wide + x];
            corner = heightAt(Spot{static_cast<double>(x), static_cast<double>(z)}, corner);
        }
}

void Relief::roll(double rise, double wavelength, std::uint32_t seed) {
    change([&](Spot p, double corner) {
        double sum = 0;
        for (const Spot& q : around(p))
            sum += noise(q.x / wavelength, q.z / wavelength, seed) +
                   0.35 * noise(2.3 * q.x / wavelength, 2.3 * q.z / wavelength, seed + 1);
        return corner + rise * sum / std::sqrt(seats);
    });
}

double Relief::distanceTo(const std::vector<Spot>& course, Spot spot) const {
    double nearest = 1e9;
    // Turning the place instead of the course gives the same distance and leaves the course as it
    // is.
    for (const Spot& place : around(spot)) nearest = std::min(nearest, demo::distanceTo(course, place));
    return nearest;
}

void Relief::ridge(const std::vector<Spot>& course, double radius, double slope, double rise) {
    change([&](Spot p, double corner) {
        // Adds to the ground, so ridges from separate calls pile up where they cross, while the
        // seats of one call do not.
        return corner + rise * (1 - eased(distanceTo(course, bent(p)), radius, radius + slope));
    });
}

// A ridge with a steep side and a gentler one, told apart by the direction of the course. With a
// rise of 60 the gentle side runs out 10 cells past the radius, the wall after 5.
void Relief::scarp(const std::vector<Spot>& course, double radius, double rise) {
    constexpr double wall = 12, climb = 6;  // up for each cell
    const auto slopeAt = [&](Spot p) {
        double nearest = 1e9, across = 0;
        for (std::size_t i = 1; i < course.size(); ++i) {
            const Spot from = course[i - 1], to = course[i];
            const double away = distance(p, from, to);
            // Distance from the endless line through this part, with a sign for the side. On a
            // course towards greater x, it is positive where z is smaller.
            const double left =
                ((to.z - from.z) * (p.x - from.x) - (to.x - from.x) * (p.z - from.z)) / distance(from, to);
            // Round a bend both parts are as near. The one that sees the place more from the side is right.
            if (away > nearest + 1e-6 || (away > nearest - 1e-6 && std::abs(left) < std::abs(across)))
                continue;
            nearest = away, across = left;
        }
        return std::max(nearest - radius, 0.0) * (across > 0 ? climb : wall);
    };
    change([&](Spot p, double corner) {
        // Starting from the full rise means that the ground is never lowered. The least drop among
        // the seats counts, so their scarps merge instead of adding up.
        double lowest = rise;
        for (const Spot& place : around(bent(p))) lowest = std::min(lowest, slopeAt(place));
        return corner + rise - lowest;
    });
}

void Relief::raise(const std::vector<Spot>& course, double radius, double slope, double level) {
    change([&](Spot p, double corner) {
        const double away = eased(distanceTo(course, bent(p)), radius, radius + slope);
        // Ground already above the level stays, unlike with plateau, which also cuts down.
        return std::max(corner, mixed(level, corner, away));
    });
}

void Relief::channel(const std::vector<Spot>& course, double radius, double slope, double floor) {
    change([&](Spot p, double corner) {
        const double away = eased(distanceTo(course, bent(p)), radius, radius + slope);
        // The mirror of raise: ground already below the floor is not filled.
        return std::min(corner, mixed(floor, corner, away));
    });
}

void Relief::ford(Spot from, Spot to, double radius, double floor) {
    const std::vector<Spot> starts = around(from), ends = around(to);
    // Both banks get the mean of the two end heights, read before the ground changes.
    const double bank = (at(from) + at(to)) / 2, half = distance(from, to) / 2;
    change([&](Spot p, double corner) {
        const Spot q = bent(p);
        for (std::size_t i = 0; i < starts.size(); ++i) {
            const double fromMiddle = std::abs(along(q, starts[i], ends[i]) - 0.5) * 2 * half;
            // For a ford 60 long, half is 30: the bed is flat up to 16 from the middle and reaches
            // the bank at 28.
            const double way = mixed(floor, bank, eased(fromMiddle, half - 14, half - 2));
            corner = std::max(corner,
                              mixed(way, corner, eased(distance(q, starts[i], ends[i]), radius, radius + 6)));
        }
        return corner;
    });
}

void Relief::ramp(Spot from, Spot to, double radius) {
    const std::vector<Spot> feet = around(from), tops = around(to);
    const double foot = at(from), top = at(to);
    change([&](Spot p, double corner) {
        for (std::size_t i = 0; i < feet.size(); ++i) {
            // Uses the place unbent, so the way up stays straight. It cuts into high ground as
            // well as filling low ground.
            const double way = mixed(foot, top, along(p, feet[i], tops[i]));
            corner = mixed(way, corner, eased(distance(p, feet[i], tops[i]), radius, radius + 2));
        }
        return corner;
    });
}

void Relief::crumble(double step) {
    const auto settle = [&](int x, int z, int dx, int dz, double allowed) {
        if (x + dx < 0 || x + dx >= wide || z + dz < 0 || z + dz >= high) return;
        const std::size_t here = static_cast<std::size_t>(z) * wide + x,
                          there = static_cast<std::size_t>(z + dz) * wide + (x + dx);
        // Only ever lowers. With a step of 10, a corner at 50 beside one at 20 comes down to 30,
        // or to 34 if they touch diagonally, where the way is longer.
        corners[here] = std::min(corners[here], corners[there] + allowed);
    };
    // Down and right, then up and left: each pass carries on what it has worn down.
    for (const int way : {-1, 1})
        for (int i = 0; i < wide * high; ++i) {
            // The second pass runs backwards, so in both passes the four neighbours looked at have
            // had their turn.
            const int cell = way < 0 ? i : wide * high - 1 - i;
            const int x = cell % wide, z = cell / wide;
            settle(x, z, way, 0, step), settle(x, z, 0, way, step);
            settle(x, z, way, way, 1.4 * step), settle(x, z, -way, way, 1.4 * step);
        }
}

void Relief::plateau(Spot middle, double radius, double slope, double level) {
    const std::vector<Spot> middles = around(middle);
    change([&](Spot p, double corner) {
        // Where the plateaus of two seats overlap, the later one has the last word.
        for (const Spot& m : middles)
            corner = mixed(level, corner, eased(distance(p, m), radius, radius + slope));
        return corner;
    });
}

double Relief::at(Spot spot) const {
    // Cuts off fractions, so 10.9 reads corner 10; places off the map read its edge.
    const int x = static_cast<int>(clamped(spot.x, 0, wide - 1));
    const int z = static_cast<int>(clamped(spot.z, 0, high - 1));
    return corners[static_cast<std::size_t>(z) * wide + x];
}

std::vector<std::uint8_t> Relief::heights() const {
    std::vector<std::uint8_t> bytes;
    // Rounds to the nearest, 99.6 to 100, and holds the ends: without the limits 260 would not fit
    // a byte.
    for (double corner : corners) bytes.push_back(static_cast<std::uint8_t>(clamped(corner + 0.5, 0, 255)));
    return bytes;
}

}  // namespace vh::demo
