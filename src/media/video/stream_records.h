#pragma once

#include "base/cursor_image.h"
#include "base/secret.h"

#include <chrono>
#include <cstdint>
#include <memory>
#include <string>

namespace vh::video {

constexpr int largestStreamSide = 8192;
constexpr int largestCpuSide = 4096;  // Only the encoders of graphics cards take larger pictures.
constexpr std::size_t longestStreamKey = 256;
constexpr const char* softwareEncoder = "libx264";

// Where live streams go.
struct StreamService {
    std::string address;           // All that stands before the key.
    std::string domain;            // A host in this domain gets no more than the recommended bitrate.
    std::string authorities = {};  // A file of trusted certificates; empty for those of the system.
    std::chrono::milliseconds retryUnit{1000};  // The three retries wait two, four and eight of these.

    // The service that this program was built for.
    static StreamService builtIn();
    // Whether the host of `address` lies in `domain`.
    bool limitsBitrate() const;
};

struct StreamConfig {
    int width = 1280, height = 720;  // Even, from 2 to 8192.
    int fps = 60;                    // 30 or 60.
    int kbps = 6000;                 // Of the pictures, from 1000 to 80000.
    std::string encoder = {};        // FFmpeg's name of one, or empty for the best that opens.
    Secret key = {};
    std::string copyDir = {};  // The folder for a local MP4 copy, or empty for none.
};

// The texts are upper case, for the player, and never hold the key. All stay until the next start.
struct StreamStatus {
    bool active = false;
    std::string state = "OFF";
    std::string detail = {};      // The name of the video encoder.
    std::int64_t frames = 0;      // Encoded.
    std::int64_t late = 0;        // Left out because the worker was behind its clock.
    std::int64_t dropped = 0;     // Handed over, but replaced or refused before they were encoded.
    std::int64_t bytes = 0;       // Of the packets that were sent.
    std::int64_t sendMicros = 0;  // Spent in sending them.
    int width = 0, height = 0, fps = 30;
    std::string copyState = {};
    std::string copyDetail = {};  // The path of the local copy.
};

// The pointer that belongs into a picture.
struct StreamCursor {
    std::shared_ptr<const CursorImage> image = {};  // Null draws none.
    float x = 0, y = 0;                             // Of the hot spot, in pixels of the space.
    float scale = 1;                                // Pixels of the space for each of the image.
    int spaceWidth = 0, spaceHeight = 0;            // The space is stretched over the whole picture.
};

enum class StreamCodec : std::uint8_t { H264, Hevc };

// The most that the service wants for such pictures, in kbit/s.
int youtubeRecommendedKbps(int width, int height, int fps, StreamCodec codec);

}  // namespace vh::video
