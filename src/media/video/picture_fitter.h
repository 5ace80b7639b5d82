#pragma once

#include "media/video/cursor_stamper.h"
#include "media/video/ffmpeg.h"
#include "media/video/stream_exchange.h"

namespace vh::video {

// Turns captured pictures into an encoder's: as large as fits between black bars, with the pointer, in the
// encoder's pixel format.
class PictureFitter {
  public:
    // The pointer may be drawn into `captured` on the way.
    void fit(CapturedPicture& captured, AVFrame& into);

  private:
    void compose(const CapturedPicture& captured, const RgbaTarget& whole);
    void convert(Bytes& rgba, AVFrame& into);

    RgbaScaler scaler;
    CursorStamper stamper;
    Bytes composed;
    Owned<SwsContext> converter;
};

}  // namespace vh::video
