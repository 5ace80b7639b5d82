#include "client/work/retained.h"

#include <utility>

namespace vh::render {
namespace {

constexpr std::uint64_t kWindowFrames = 60, kWindowMs = 2500, kLargestScale = 8;
constexpr std::uint64_t kWindowsToJudge = 8;
constexpr std::size_t kFloorBytes = 65536;

}  // namespace

std::size_t TrimTracker::observe(std::size_t used, std::size_t capacity, std::uint64_t frame,
                                 std::uint64_t nowMs) {
    if (!std::exchange(started, true)) {
        windowFrame = frame;
        windowMs = nowMs;
    }
    if (trimmedTo != 0) judgeLastTrim(capacity, nowMs);
    peak = std::max(peak, used);
    if (frame - windowFrame < kWindowFrames * scale || nowMs - windowMs < kWindowMs * scale) return 0;

    const std::size_t need = std::max(lastPeak, peak);
    lastPeak = std::exchange(peak, 0);
    windowFrame = frame;
    windowMs = nowMs;
    if (!std::exchange(primed, true) || 2 * std::max(need, kFloorBytes) >= capacity) return 0;
    trimmedAtMs = nowMs;
    return trimmedTo = std::max(need + need / 16, kFloorBytes);
}

void TrimTracker::judgeLastTrim(std::size_t capacity, std::uint64_t nowMs) {
    const bool grewAgain = capacity > trimmedTo,
               longAgo = nowMs - trimmedAtMs >= kWindowsToJudge * kWindowMs * scale;
    if (grewAgain && !longAgo) scale = std::min(2 * scale, kLargestScale);
    if (!grewAgain && longAgo) scale = std::max<std::uint64_t>(scale / 2, 1);
    if (grewAgain || longAgo) trimmedTo = 0;
}

}  // namespace vh::render
