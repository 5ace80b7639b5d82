#pragma once

#include "media/video/stream_records.h"

#include <bitset>
#include <string>
#include <string_view>

namespace vh {

constexpr std::string_view slowUploadWarning = "UPLOAD CAN'T KEEP UP - LOWER THE BITRATE";

// Measures a stream's upload once a second and judges whether the connection keeps up. The warning needs
// three slow seconds among five, and ends only after five good ones, so that it does not flicker.
class UploadMonitor {
  public:
    void observe(const video::StreamStatus& status, std::uint64_t nowMs);

    std::int64_t uploadKbps() const { return kbps; }
    bool uploadSlow() const { return verdict.slow; }

  private:
    struct Sample {
        std::uint64_t atMs = 0;
        std::int64_t bytes = 0, sendMicros = 0, late = 0;
    };
    struct Verdict {
        int warmup = 3;  // The seconds after going live that are not judged.
        std::bitset<5> slowSeconds;
        bool slow = false;
    };

    void judge(const Sample& now);

    Sample last;
    Verdict verdict;
    std::int64_t kbps = 0;
};

// The one line that tells of a stream while the panel is closed, or nothing when there is nothing to tell.
// `keyName` names the key that opens the panel.
std::string bannerText(const video::StreamStatus& status, bool uploadSlow, std::string_view keyName);

}  // namespace vh
