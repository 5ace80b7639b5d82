#pragma once

#include "ui/streaming/picture_reader.h"

#include <optional>

namespace vh {

// Hands a stream what the renderer has drawn, at the stream's frame rate whatever the display's is. It holds
// memory only while a stream is active.
class FrameCapture {
  public:
    explicit FrameCapture(Gpu& target) : gpu(target) {}

    // Call it once for each frame, before presenting.
    void capture(video::Stream& stream, std::uint64_t nowMicros);
    // Gives up all that lies on the graphics card. The next picture makes it anew.
    void release();

  private:
    void read(video::Stream& stream, PixelSize streamSize);

    Gpu& gpu;
    std::optional<std::unique_ptr<PictureReader>> reader;  // It holds null for a renderer that has none.
    Bytes pixels;
    std::uint64_t nextDue = 0;
};

}  // namespace vh
