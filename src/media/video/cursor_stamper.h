#pragma once

#include "media/video/rgba_scaler.h"
#include "media/video/stream_records.h"

namespace vh::video {

// Draws the pointer into pictures that have their final size, so that it is sharp at every size of a stream.
class CursorStamper {
  public:
    // Returns whether a pixel was drawn.
    bool stamp(const RgbaTarget& frame, const StreamCursor& cursor);

  private:
    // The last image is held, so that no other can come to lie at its address and pass for it.
    std::shared_ptr<const CursorImage> original;
    int width = 0, height = 0;
    Bytes scaled;  // Multiplied by alpha.
};

}  // namespace vh::video
