#include "tests/support/stream/footage.h"

#include "base/files.h"
#include "platform/process.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>
#include <thread>
#include <utility>
#include <vector>

namespace vh::test {

using namespace std::chrono_literals;

std::string outputOf(const std::string& program, const std::vector<std::string>& arguments) {
    platform::Process process(program, arguments, {.capture = platform::Capture::Output});
    std::string output;
    while (!process.wait(1ms)) output += process.readOutput();
    if (process.exitCode() != 0) throw std::runtime_error(program + " has failed");
    return output + process.readOutput();
}

bool eventually(const std::function<bool()>& holds) {
    const auto deadline = std::chrono::steady_clock::now() + 1min;
    while (!holds()) {
        if (std::chrono::steady_clock::now() > deadline) return false;
        std::this_thread::sleep_for(2ms);
    }
    return true;
}

bool fileHolds(const std::filesystem::path& file, std::string_view text) {
    const Bytes content = readFile(file);
    return !std::ranges::search(content, viewOf(text)).empty();
}

bool looksLike(Rgb seen, Rgb meant) {
    return std::ranges::equal(seen, meant, [](int a, int b) { return std::abs(a - b) <= 12; });
}

Bytes plainPicture(int width, int height, Rgb colour) {
    Bytes rgba(std::size_t{4} * width * height);
    for (std::size_t i = 0; i < rgba.size(); ++i)
        rgba[i] = static_cast<std::uint8_t>(i % 4 < 3 ? colour[i % 4] : 255);
    return rgba;
}

std::string Footage::probe(const std::string& track, const std::string& entries) const {
    return outputOf("ffprobe", {"-v", "error", "-select_streams", track, "-show_entries", entries, "-of",
                                "csv=p=0", utf8(file)});
}

int Footage::frameCount() const {
    return static_cast<int>(std::ranges::count(probe("v", "packet=pts"), '\n'));
}

Rgb Footage::pixel(int x, int y) const {
    if (lastPicture.empty()) {
        width = std::stoi(probe("v", "stream=width"));
        lastPicture = outputOf("ffmpeg", {"-v", "error", "-nostdin", "-i", utf8(file), "-vf", "reverse",
                                          "-frames:v", "1", "-pix_fmt", "rgb24", "-f", "rawvideo", "-"});
    }
    const auto part = [&](int i) {
        return static_cast<unsigned char>(lastPicture.at(3 * (y * width + x) + i));
    };
    return {part(0), part(1), part(2)};
}

double Footage::pitch() const {
    const std::string raw =
        outputOf("ffmpeg", {"-v", "error", "-nostdin", "-i", utf8(file), "-ac", "1", "-f", "s16le", "-"});
    // The middle one of all periods, so that gaps in the sound do not count.
    std::vector<std::size_t> periods;
    bool low = false;
    for (std::size_t i = 0, rose = 0; 2 * i + 1 < raw.size(); ++i) {
        const int sample = i16At(viewOf(raw), 2 * i);
        if (low && sample > 1000) periods.push_back(i - std::exchange(rose, i));
        if (std::abs(sample) > 1000) low = sample < 0;
    }
    std::ranges::sort(periods);
    return periods.empty() ? 0 : 44100.0 / static_cast<double>(periods[periods.size() / 2]);
}

}  // namespace vh::test
