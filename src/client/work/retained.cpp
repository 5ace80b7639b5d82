#include "client/work/retained.h"

#include <utility>

namespace vh::render {
namespace {

constexpr std::uint64_t windowFrames = 60, watchedMs = 2500, largestScale = 8;
constexpr std::uint64_t windowsToJudge = 8;
constexpr std::size_t floorBytes = 65536;

}  // namespace

std::size_t TrimTracker::observe(std::size_t used, std::size_t capacity, std::uint64_t frame,
                                 std::uint64_t nowMs) {
    if (!std::exchange(started, true)) {
        windowFrame = frame;
        windowMs = nowMs;
    }
    if (trimmedTo != 0) judgeLastTrim(capacity, nowMs);
    peak = std::max(peak, used);
    if (frame - windowFrame < windowFrames * scale || nowMs - windowMs < watchedMs * scale) return 0;

    const std::size_t need = std::max(lastPeak, peak);
    lastPeak = std::exchange(peak, 0);
    windowFrame = frame;
    windowMs = nowMs;
    if (!std::exchange(primed, true) || 2 * std::max(need, floorBytes) >= capacity) return 0;
    trimmedAtMs = nowMs;
    return trimmedTo = std::max(need + need / 16, floorBytes);
}

void TrimTracker::judgeLastTrim(std::size_t capacity, std::uint64_t nowMs) {
    const bool grewAgain = capacity > trimmedTo,
               longAgo = nowMs - trimmedAtMs >= windowsToJudge * watchedMs * scale;
    if (grewAgain && !longAgo) scale = std::min(2 * scale, largestScale);
    if (!grewAgain && longAgo) scale = std::max<std::uint64_t>(scale / 2, 1);
    if (grewAgain || longAgo) trimmedTo = 0;
}

}  // namespace vh::render
