#pragma once

#include "media/video/stream.h"
#include "ui/gfx/gpu.h"

#include <algorithm>
#include <memory>

namespace vh {

// A way to read the window's picture that only one kind of renderer has, and that is better than SDL's own:
// it shrinks the picture on the graphics card, and where it can it does not wait for the card.
class PictureReader {
  public:
    virtual ~PictureReader() = default;

    // Starts to read what has been drawn, and hands the stream the pictures that have arrived, each with the
    // pointer of its own frame. False when this picture has to be read in another way.
    virtual bool read(video::Stream& stream, PixelSize streamSize, const video::StreamCursor& cursor) = 0;
};

// Each is null unless the renderer is of its kind and has all that it takes.
std::unique_ptr<PictureReader> makeGlReader(Gpu& gpu);
std::unique_ptr<PictureReader> makeDirect3dReader(Gpu& gpu);

// The even size at which a picture just fits into the stream's, without being enlarged.
inline PixelSize shrunkToFit(PixelSize picture, PixelSize stream) {
    // In whole numbers: a product with a rounded scale can fall just short, and would lose two lines.
    PixelSize size = picture;
    if (size.w > stream.w) size = {stream.w, picture.h * stream.w / picture.w};
    if (size.h > stream.h) size = {picture.w * stream.h / picture.h, stream.h};
    return {std::max(2, size.w & ~1), std::max(2, size.h & ~1)};
}

}  // namespace vh
