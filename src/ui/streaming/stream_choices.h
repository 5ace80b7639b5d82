#pragma once

#include "media/video/stream_records.h"
#include "ui/gfx/points.h"

#include <string_view>

namespace vh {

struct Settings;

// The player's choices for a stream, which lie in the settings, and the rules between them. It is made for
// one event or one frame, since two of the resolutions follow the window.
class StreamChoices {
  public:
    enum class Limit { None, Recommended };

    StreamChoices(Settings& edited, PixelSize windowSize, Limit bitrateLimit)
        : settings(edited), window(windowSize), limit(bitrateLimit) {}

    PixelSize size() const;
    // What stands before the size where it follows the window, such as "FULL ".
    std::string_view sizePrefix() const;
    bool limited() const { return limit == Limit::Recommended; }
    // The highest bitrate that is allowed for the other choices.
    int capKbps() const;
    // The result has no key and no folder for a copy.
    video::StreamConfig config() const;

    // These go to the next choice for a step of 1 and to the one before for -1, round and round.
    void stepResolution(int step);
    void stepBitrate(int step);
    void toggleFrameRate();
    void toggleEncoder();

    // Raises the bitrate to what a fixed resolution needs. One that follows the window is left alone.
    void raiseBitrateForFixedSize();
    // Lowers the bitrate to `capKbps`, and says whether it was higher.
    bool capBitrate();

  private:
    void raiseBitrate();

    Settings& settings;
    const PixelSize window;
    const Limit limit;
};

}  // namespace vh
