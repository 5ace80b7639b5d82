#pragma once

#include "demo/screens/painting.h"

// The one view that all screens share: a low sun between mountains, a lake, and two shores for two armies.
namespace vh::demo {

constexpr int screenWidth = 640, screenHeight = 480;

// The light of a world.
struct Mood {
    std::array<Tint, 5> sky;  // from overhead to the horizon
    Tint sun, rock, ground;
    Tint lake;
    double mirror;  // how much of the sky the lake gives back; lava gives little and glows by itself
    bool wooded;
    std::uint32_t seed;
};
extern const Mood greenDusk, greenNight, redNoon, lavaNight;

Painting paintVista(const Mood& mood);

// A unit, such as "tarcmd", that stands on this point and is so many pixels tall.
struct Figure {
    std::string_view unit;
    int x, y;
    double height;
    double heading;   // 0 looks out of the picture, 90 to the right
    double haze = 0;  // 0 near, 1 lost in the distance
};
void paintFigure(Painting& painting, const Mood& mood, const Figure& figure);

// The army of TARN on the left shore, or that of SCREE on the right.
void paintArmy(Painting& painting, const Mood& mood, std::size_t side);

// Darkens the corners, which draws the eye inwards.
void paintVignette(Painting& painting);

}  // namespace vh::demo
