#include "app/app_icon.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <optional>

// The picture is a function from a point to its colour. The icon's side is 1, its middle the origin, y points
// up.
namespace vh::appicon {

namespace {

struct Colour {
    float r = 0, g = 0, b = 0;
};
struct Point {
    float x = 0, y = 0;
};

constexpr float pi = std::numbers::pi_v<float>;
constexpr Colour dark{38, 44, 52};

Colour mixed(Colour a, Colour b, float share) {
    return {std::lerp(a.r, b.r, share), std::lerp(a.g, b.g, share), std::lerp(a.b, b.b, share)};
}

// Corner 0 is right of the middle and a little up; they count counter-clockwise.
Point corner(int number, float radius) {
    const float angle = pi / 8 + pi / 4 * static_cast<float>(number);
    return {radius * std::cos(angle), radius * std::sin(angle)};
}

// Whether the point lies in the part of an octagon that has the corners from `first` to `last`.
bool inFacet(Point p, float radius, int first, int last) {
    for (int number = first; number <= last; ++number) {
        const Point from = corner(number, radius), to = corner(number == last ? first : number + 1, radius);
        if ((to.x - from.x) * (p.y - from.y) < (to.y - from.y) * (p.x - from.x)) return false;
    }
    return true;
}

std::optional<Colour> lampAt(float distance) {
    constexpr Colour socket{12, 26, 18};
    if (distance <= 0.04f) return Colour{223, 255, 232};
    if (distance <= 0.075f) return Colour{92, 240, 138};
    if (distance <= 0.1f) return mixed(socket, {47, 191, 90}, 0.55f);
    return distance <= 0.115f ? std::optional(socket) : std::nullopt;
}

std::optional<Colour> machineAt(Point p) {
    if (const auto lamp = lampAt(std::hypot(p.x, p.y))) return lamp;

    const float x = std::abs(p.x),
                y = std::abs(p.y);  // Brackets and rivets are the same in all four quarters.
    const auto onArm = [](float along, float across) {
        return along >= 0.1f && along <= 0.17f && std::abs(across - 0.17f) <= 0.013f;
    };
    if (onArm(x, y) || onArm(y, x)) return Colour{242, 162, 58};
    const float rivet = 0.29f / std::numbers::sqrt2_v<float>;
    if (std::hypot(x - rivet, y - rivet) <= 0.018f || inFacet(p, 0.255f, 0, 7)) return dark;

    if (inFacet(p, 0.33f, 2, 4)) return Colour{195, 204, 214};
    if (inFacet(p, 0.33f, 1, 5)) return Colour{140, 152, 166};
    return inFacet(p, 0.33f, 0, 7) ? std::optional(Colour{90, 101, 115}) : std::nullopt;
}

std::optional<Colour> colourAt(Point p) {
    if (const auto machine = machineAt(p)) return machine;
    const float beyond =
        std::hypot(std::max(std::abs(p.x) - 0.22f, 0.0f), std::max(std::abs(p.y) - 0.22f, 0.0f));
    if (beyond <= 0.2f) return mixed({58, 68, 80}, {21, 26, 33}, (0.44f - p.y) / 0.88f);
    return beyond <= 0.22f ? std::optional(Colour{7, 9, 12}) : std::nullopt;
}

// The mean of four by four points, which smooths the edges.
std::array<float, 4> pixelAt(int column, int row, int size) {
    constexpr int fine = 4;
    const auto along = [size](int pixel, int step) {
        return (static_cast<float>(pixel * fine + step) + 0.5f) / static_cast<float>(size * fine) - 0.5f;
    };
    Colour mean;
    float covered = 0;
    for (int step = 0; step < fine * fine; ++step)
        if (const auto colour = colourAt({along(column, step % fine), -along(row, step / fine)}))
            mean = mixed(mean, *colour, 1 / ++covered);
    return {mean.r, mean.g, mean.b, covered * 255 / (fine * fine)};
}

}  // namespace

Bytes render(int size) {
    Bytes pixels;
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column)
            for (const float channel : pixelAt(column, row, size))
                pixels.push_back(static_cast<std::uint8_t>(channel + 0.5f));
    return pixels;
}

}  // namespace vh::appicon
