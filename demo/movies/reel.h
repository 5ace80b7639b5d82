#pragma once

#include "demo/screens/painting.h"
#include "demo/writers/avi.h"
#include "demo/writers/wav.h"

#include <functional>
#include <vector>

namespace vh::demo {

constexpr int movieWidth = 480, movieHeight = 270, movieFps = 15;

// One take of the camera. It fades in and out, and has a palette of its own.
struct Shot {
    double seconds;
    Painting set;  // what stands still; it may be larger than the picture
    // Paints what moves at that second on a copy of the part of the set that is in the picture.
    std::function<void(Painting& picture, Box view, double time)> act;
    // The corner of the set that is at the top left of the picture, first and last.
    int fromX = 0, fromY = 0, toX = fromX, toY = fromY;
};

// A movie in the making.
class Reel {
  public:
    void film(const Shot& shot);

    // These times count from the start of the shot that is filmed next.
    void sound(Tone tone);
    // Low voices that come and go. The notes are in hertz.
    void chord(double start, double length, std::initializer_list<double> notes);
    void bell(double start, double hertz);
    void drum(double start);

    Bytes finish() const;

  private:
    AviWriter avi{movieWidth, movieHeight, movieFps};
    std::vector<Tone> tones;
};

// Lets `paint` work on the painting, but keeps only that share of what it does.
void paintFaintly(Painting& painting, double share, const std::function<void(Painting&)>& paint);
void paintCentredCaption(Painting& painting, std::string_view text, int x, int top);

}  // namespace vh::demo
