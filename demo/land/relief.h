#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace vh::demo {

// A place on a map, in cells.
struct Spot {
    double x = 0, z = 0;
};

// From a place to the nearest point of a line through all of the course.
double distanceTo(std::span<const Spot> course, Spot spot);

// The shape of a map: a height for each cell corner, made by a few broad gestures. Every gesture is repeated
// for each seat by turning it about the middle of the map, so that no seat has better ground.
class Relief {
  public:
    Relief(int width, int height, int turns, double level);

    // Gives every corner a new height for its old one. The caller sees to it that all seats get the same.
    void change(const std::function<double(Spot, double height)>& heightAt);
    void roll(double rise, double wavelength, std::uint32_t seed);  // gentle hills everywhere
    // High ground with a flat top along the given places. `slope` is the width of its flank: narrow ones are
    // cliffs.
    void ridge(const std::vector<Spot>& course, double radius, double slope, double rise);
    // High ground that falls off steeply to the right of the course, and to its left so gently that anybody
    // can drive up.
    void scarp(const std::vector<Spot>& course, double radius, double rise);
    // Lifts whatever is lower up to `level`: islands, causeways.
    void raise(const std::vector<Spot>& course, double radius, double slope, double level);
    // A bed through the given places. Its flanks cut into whatever stands there.
    void channel(const std::vector<Spot>& course, double radius, double slope, double floor);
    // A bar from one bank to the other that lies no lower than `floor`, gentle enough for wheels.
    void ford(Spot from, Spot to, double radius, double floor);
    // An even way between the heights that two places have now.
    void ramp(Spot from, Spot to, double radius);
    // Wears down whatever rises by more than `step` from one cell to the next.
    void crumble(double step);
    // Makes room: the ground within `radius` becomes level, and meets the old one after `slope` more cells.
    void plateau(Spot middle, double radius, double slope, double level);

    std::vector<Spot> around(Spot spot) const;                            // the same place for every seat
    double distanceTo(const std::vector<Spot>& course, Spot spot) const;  // the nearest of all seats' courses
    Spot bent(Spot spot) const;  // what a ruler would take for straight is not
    double at(Spot spot) const;
    std::vector<std::uint8_t> heights() const;
    int width() const { return wide; }
    int height() const { return high; }
    int turns() const { return seats; }

  private:
    Spot turned(Spot spot, int quarter) const;

    int wide, high, seats;
    std::vector<double> corners;
};

}  // namespace vh::demo
