#pragma once

#include <cmath>
#include <cstdint>

// Chance and smooth noise for the art. Only additions, products and square roots, which every machine rounds
// alike: the same source draws the same picture everywhere.
namespace vh::demo {

constexpr std::uint32_t hash(std::uint32_t a, std::uint32_t b = 0, std::uint32_t c = 0) {
    std::uint32_t h = a * 0x9E3779B1u ^ (b + 0x7F4A7C15u) * 0x85EBCA77u ^ (c + 0x165667B1u) * 0xC2B2AE3Du;
    h = (h ^ h >> 15) * 0x2C1B3C6Du;
    h = (h ^ h >> 12) * 0x297A2D39u;
    return h ^ h >> 15;
}

// A stream of numbers for one picture.
struct Chance {
    std::uint32_t state;
    explicit Chance(std::uint32_t seed) : state(hash(seed)) {}
    std::uint32_t next() { return hash(++state); }
    double unit() { return next() / 4294967296.0; }
    double between(double low, double high) { return low + (high - low) * unit(); }
    int below(int count) { return static_cast<int>(next() % static_cast<std::uint32_t>(count)); }
};

constexpr double clamped(double value, double low, double high) {
    return value < low ? low : value > high ? high : value;
}
constexpr double mixed(double a, double b, double t) { return a + (b - a) * t; }
// 0 before `from`, 1 after `to`, without a corner in between.
constexpr double eased(double value, double from, double to) {
    const double t = clamped((value - from) / (to - from), 0, 1);
    return t * t * (3 - 2 * t);
}

constexpr int floored(double value) {
    const int whole = static_cast<int>(value);
    return whole - (value < whole);
}

// About -1 to 1, one hill or hollow for each unit. Repeats after `period` units; 0 = never. Slopes are drawn
// at the corners of the lattice and not heights, or everything would grow along its rows and columns.
inline double noise(double x, double y, std::uint32_t seed, int period = 0) {
    // None of them points along the lattice: borders would run straight there.
    constexpr double a = 0.92387953, b = 0.38268343;
    constexpr double slopes[8][2] = {{a, b}, {b, a}, {-b, a}, {-a, b}, {-a, -b}, {-b, -a}, {b, -a}, {a, -b}};
    const int left = floored(x), top = floored(y);
    const double u = x - left, v = y - top;
    auto at = [&](int dx, int dy) {
        int col = left + dx, row = top + dy;
        if (period > 0) col = (col % period + period) % period, row = (row % period + period) % period;
        const auto& slope =
            slopes[hash(static_cast<std::uint32_t>(col), static_cast<std::uint32_t>(row), seed) % 8];
        return slope[0] * (u - dx) + slope[1] * (v - dy);
    };
    const double across = eased(u, 0, 1);
    return 1.5 * mixed(mixed(at(0, 0), at(1, 0), across), mixed(at(0, 1), at(1, 1), across), eased(v, 0, 1));
}

}  // namespace vh::demo
