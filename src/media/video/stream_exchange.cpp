#include "media/video/stream_exchange.h"

#include <algorithm>
#include <utility>

namespace vh::video {

FrameSlot::Offered FrameSlot::offer(Bytes& rgba, int width, int height, const StreamCursor& cursor) {
    const std::unique_lock lock(mutex, std::try_to_lock);
    if (!lock) return Offered::Refused;
    picture.rgba.swap(rgba);
    picture.width = width;
    picture.height = height;
    picture.cursor = cursor;
    return std::exchange(pending, true) ? Offered::TakenForAnOlder : Offered::Taken;
}

bool FrameSlot::take(CapturedPicture& into) {
    const std::scoped_lock lock(mutex);
    if (pending) std::swap(into, picture);
    return std::exchange(pending, false);
}

void FrameSlot::clear() {
    const std::scoped_lock lock(mutex);
    picture = {};
    pending = false;
}

void AudioRing::offer(std::span<const std::int16_t> samples, int channels) noexcept {
    const std::unique_lock lock(mutex, std::try_to_lock);
    if (!lock) return;
    if (std::exchange(downmixChannels, channels) != channels) {
        downmix = audio::downmixMatrix(channels, 2);
        if (channels == 1) downmix[0][0] = downmix[1][0] = 1;
    }
    const auto toSample = [](float sum) {
        return static_cast<std::int16_t>(std::clamp(sum, -32768.0F, 32767.0F));
    };
    std::size_t end = (start + count) % ringFrames;
    for (std::size_t at = 0; at + channels <= samples.size(); at += channels) {
        float left = 0, right = 0;
        for (int channel = 0; channel < channels; ++channel) {
            left += downmix[0][channel] * samples[at + channel];
            right += downmix[1][channel] * samples[at + channel];
        }
        frames[end] = {toSample(left), toSample(right)};
        if (++end == ringFrames) end = 0;
    }
    count = std::min(ringFrames, count + samples.size() / channels);
    start = (end + ringFrames - count) % ringFrames;
}

void AudioRing::take(std::span<StereoFrame> out) {
    std::ranges::fill(out, StereoFrame{});
    const std::scoped_lock lock(mutex);
    const std::size_t taken = std::min(count, out.size()), beforeTheEnd = std::min(taken, ringFrames - start);
    std::copy_n(frames.begin(), taken - beforeTheEnd, std::copy_n(&frames[start], beforeTheEnd, out.begin()));
    start = (start + taken) % ringFrames;
    count -= taken;
}

void AudioRing::clear() {
    const std::scoped_lock lock(mutex);
    count = 0;
}

StreamStatus RunControl::status() const {
    const std::scoped_lock lock(mutex);
    StreamStatus copy = shown;
    copy.active = isRunning;
    copy.dropped = dropped;
    return copy;
}

void RunControl::begin(const StreamConfig& config) {
    const std::scoped_lock lock(mutex);
    shown = {.state = "STARTING", .width = config.width, .height = config.height, .fps = config.fps};
    dropped = 0;
    stopAsked = false;
    isRunning = true;
}

void RunControl::requestStop() {
    const std::scoped_lock lock(mutex);
    if (isRunning) shown.state = "STOPPING";
    stopAsked = true;
    stopSignal.notify_all();
}

void RunControl::end(std::string_view failure) {
    const std::scoped_lock lock(mutex);
    shown.state = stopAsked ? "OFF" : failure;
    isRunning = false;
}

void RunControl::report(std::string_view state) {
    const std::scoped_lock lock(mutex);
    if (!stopAsked) shown.state = state;
}

void RunControl::sleepUntil(Clock::time_point time) {
    std::unique_lock lock(mutex);
    stopSignal.wait_until(lock, time, [this] { return stopRequested(); });
}

}  // namespace vh::video
