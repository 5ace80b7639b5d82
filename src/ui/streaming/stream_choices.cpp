/*
 * Turns the stream settings into a picture size, a bitrate cap and a `StreamConfig`, and steps
 * them from choice to choice. Every change goes straight into the caller's `Settings`, but saving
 * is left to the caller. Raising the bitrate does not look at the cap, so `capBitrate` has to
 * follow a step.
 */
#include "ui/streaming/stream_choices.h"

#include "ui/settings/settings.h"

#include <algorithm>
#include <climits>
#include <vector>

namespace vh {
namespace {

// The numbers are those of the settings file.
enum Resolution { Hd, FullHd, QuadHd, UltraHd, WholeWindow, WindowUpToUltraHd, resolutionCount };
// Indexed by the first four values of `Resolution`, so the order has to match.
constexpr PixelSize fixedSizes[] = {{1280, 720}, {1920, 1080}, {2560, 1440}, {3840, 2160}};

int evenBelow(int length) { return length & ~1; }
int areaOf(PixelSize size) { return size.w * size.h; }

}  // namespace

PixelSize StreamChoices::size() const {
    if (settings.streamResolution < WholeWindow) return fixedSizes[settings.streamResolution];
    // A window 1 pixel wide gives 0 here; `Streaming::start` turns such windows away.
    if (settings.streamResolution == WholeWindow) return {evenBelow(window.w), evenBelow(window.h)};
    const int width = std::clamp(evenBelow(window.w), 2, fixedSizes[UltraHd].w);
    // A window of 5120 x 1440 gives 3840 x 1080. The inner `max` avoids a division by zero.
    return {width, std::max(2, evenBelow(width * window.h / std::max(1, window.w)))};
}

std::string_view StreamChoices::sizePrefix() const {
    if (settings.streamResolution < WholeWindow) return "";
    return settings.streamResolution == WholeWindow ? "FULL " : "MAX 3840 / ";
}

int StreamChoices::capKbps() const {
    if (!limited()) return INT_MAX;
    const auto [width, height] = size();
    const bool hevc = !settings.streamCpuEncoder && std::max(width, height) > video::largestCpuSide;
    return video::youtubeRecommendedKbps(width, height, settings.streamFps,
                                         hevc ? video::StreamCodec::Hevc : video::StreamCodec::H264);
}

video::StreamConfig StreamChoices::config() const {
    return {.width = size().w,
            .height = size().h,
            .fps = settings.streamFps,
            .kbps = settings.streamBitrate,
            .encoder = settings.streamCpuEncoder ? video::softwareEncoder : ""};
}

void StreamChoices::stepResolution(int step) {
    // Adding the count keeps the sum from going negative: from 0, a step of -1 gives 5.
    settings.streamResolution = (settings.streamResolution + step + resolutionCount) % resolutionCount;
    raiseBitrate();
}

void StreamChoices::stepBitrate(int step) {
    const int cap = capKbps();
    std::vector<int> offered;
    for (const int kbps : Settings::streamBitrates)
        if (kbps < cap) offered.push_back(kbps);
    // The cap is a choice itself. With bitrates of, say, 6000, 9000 and 12000 and a cap of 10000,
    // the list is 6000, 9000, 10000; a step up from 10000 finds nothing higher and wraps to 6000.
    if (cap <= Settings::streamBitrates.back()) offered.push_back(cap);

    if (step < 0) std::ranges::reverse(offered);
    const auto next =
        std::ranges::find_if(offered, [&](int kbps) { return (kbps - settings.streamBitrate) * step > 0; });
    settings.streamBitrate = next == offered.end() ? offered.front() : *next;
}

void StreamChoices::toggleFrameRate() { settings.streamFps = settings.streamFps == 30 ? 60 : 30; }
void StreamChoices::toggleEncoder() { settings.streamCpuEncoder = !settings.streamCpuEncoder; }

void StreamChoices::raiseBitrateForFixedSize() {
    if (settings.streamResolution < WholeWindow) raiseBitrate();
}

void StreamChoices::raiseBitrate() {
    const int area = areaOf(size());
    // Strictly greater, so 1920 x 1080 still needs 6000, 2560 x 1440 needs 12000 and 3840 x 2160
    // needs 30000.
    const int least = area > areaOf(fixedSizes[QuadHd])   ? 30000
                      : area > areaOf(fixedSizes[FullHd]) ? 12000
                                                          : 6000;
    settings.streamBitrate = std::max(settings.streamBitrate, least);
}

bool StreamChoices::capBitrate() {
    if (settings.streamBitrate <= capKbps()) return false;
    settings.streamBitrate = capKbps();
    return true;
}

}  // namespace vh
