#pragma once

#include <cstdint>

namespace vh::client {

// A moment, or a length of time, both in drawn frames and on the clock. Caches wait for both: at a low frame
// rate seconds alone would empty them between two frames, and at a high one frames alone would.
struct FrameTime {
    std::uint64_t frames = 0, ms = 0;

    bool isAtLeast(FrameTime length, FrameTime after) const {
        return frames >= after.frames + length.frames && ms >= after.ms + length.ms;
    }
};

}  // namespace vh::client
