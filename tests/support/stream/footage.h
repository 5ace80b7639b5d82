#pragma once

#include "base/bytes.h"

#include <array>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

namespace vh::test {

// Runs a program to its end and returns its output. Throws when it fails.
std::string outputOf(const std::string& program, const std::vector<std::string>& arguments);

// Asks again and again until the answer is true; false after a minute.
bool eventually(const std::function<bool()>& holds);

bool fileHolds(const std::filesystem::path& file, std::string_view text);

using Rgb = std::array<int, 3>;
constexpr Rgb redTone{255, 0, 0}, blue{0, 0, 255}, dark{0, 0, 0}, bright{255, 255, 255};

// Whether an encoder may have made the one out of the other.
bool looksLike(Rgb seen, Rgb meant);

// Red, green, blue, alpha bytes of one colour.
Bytes plainPicture(int width, int height, Rgb colour);

// A video file as FFmpeg's own programs see it. They throw for one that they cannot read.
struct Footage {
    std::filesystem::path file;

    // The values that ffprobe shows for `entries` of the track "v" or "a": commas between them, a line for
    // each stream or packet.
    std::string probe(const std::string& track, const std::string& entries) const;
    int frameCount() const;
    // The pixel of the last picture.
    Rgb pixel(int x, int y) const;
    // The pitch in hertz of the loud parts of the sound; 0 for silence.
    double pitch() const;

    mutable std::string lastPicture = {};
    mutable int width = 0;
};

}  // namespace vh::test
