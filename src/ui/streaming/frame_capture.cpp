#include "ui/streaming/frame_capture.h"

#include "ui/gfx/events.h"
#include "ui/text/cursor_set.h"

#include <algorithm>

namespace vh {
namespace {

// The system draws its pointer over all that can be read back. One that we draw is in the picture already.
video::StreamCursor systemPointer(const Gpu& gpu, PixelSize window) {
    const ShownCursor& shown = shownHardwareCursor();
    if (!shown.cursor || SDL_ShowCursor(SDL_QUERY) != SDL_ENABLE || SDL_GetCursor() != shown.cursor ||
        SDL_GetMouseFocus() != gpu.window())
        return {};
    const WindowPoint at = readPointer(gpu);
    return {shown.image, at.x, at.y, shown.scale, window.w, window.h};
}

}  // namespace

void FrameCapture::capture(video::Stream& stream, std::uint64_t nowMicros) {
    if (!stream.active()) return release();
    if (nowMicros < nextDue) return;
    const video::StreamStatus status = stream.status();
    read(stream, {status.width, status.height});
    // After a stall the pictures go on from now, and those that were missed are not made up for.
    const std::uint64_t interval = 1'000'000 / status.fps;
    nextDue = (nowMicros >= nextDue + interval ? nowMicros : nextDue) + interval;
}

void FrameCapture::read(video::Stream& stream, PixelSize streamSize) {
    const PixelSize window = gpu.outputSize();
    if (std::min(window.w, window.h) < 2 || std::max(window.w, window.h) > video::largestStreamSide) return;
    if (!reader) {
        reader = makeGlReader(gpu);
        if (!*reader) reader = makeDirect3dReader(gpu);
    }
    const video::StreamCursor cursor = systemPointer(gpu, window);
    if (*reader && (*reader)->read(stream, streamSize, cursor)) return;

    pixels.resize(std::size_t{4} * window.w * window.h);
    if (SDL_RenderReadPixels(gpu.renderer(), nullptr, SDL_PIXELFORMAT_ABGR8888, pixels.data(),
                             4 * window.w) != 0)
        return;
    stream.cursor(cursor);
    stream.video(pixels, window.w, window.h);
}

void FrameCapture::release() {
    reader.reset();
    pixels = Bytes();
}

}  // namespace vh
