#pragma once

#include "base/bytes.h"
#include "demo/art/canvas.h"
#include "demo/art/palette.h"

#include <span>
#include <vector>

namespace vh::demo {

using Colors = std::array<Rgb, 256>;

// An AVI file of 8-bit run-length pictures with mono sound, which needs no encoder and is shown in its exact
// colours. A frame holds only what differs from the one before it, and a fade is only a change of palette.
class AviWriter {
  public:
    AviWriter(int frameWidth, int frameHeight, int framesPerSecond)
        : width(frameWidth), height(frameHeight), fps(framesPerSecond) {}

    void add(const Canvas& picture, const Colors& colors);
    double seconds() const { return static_cast<double>(frames.size()) / fps; }
    // The samples go from -1 to 1. Without any, the movie has no sound track.
    Bytes finish(std::span<const double> samples, int rate) const;

  private:
    Bytes header(std::size_t sampleCount, int rate) const;

    int width, height, fps;
    std::vector<Bytes> frames;  // the chunks of each
    Canvas last;
    Colors firstColors{}, lastColors{};
};

}  // namespace vh::demo
