#pragma once

#include "media/video/stream_records.h"
#include "ui/gfx/points.h"

#include <string_view>

namespace vh {
class Gpu;
class StreamKeyMemory;
class UploadMonitor;
}  // namespace vh

namespace vh::stream_panel {

// All that the panel shows. Of the key it knows only the length.
struct Content {
    const video::StreamStatus& status;
    const UploadMonitor& upload;
    const StreamKeyMemory& keyMemory;
    std::size_t keyLength;
    bool keyFocus;

    std::string_view sizePrefix;
    PixelSize size;
    int fps, kbps;
    bool limited;  // The service has a highest bitrate.
    bool atLimit;
    bool cpuEncoder, localCopy;

    std::string_view error, notice;
};

void drawPanel(Gpu& gpu, const Content& content);

constexpr float bannerEnd = 40;
// The banner stands a little way in from `corner`, and reaches `bannerEnd` below it.
void drawBanner(Gpu& gpu, std::string_view text, WindowPoint corner);

}  // namespace vh::stream_panel
