#pragma once

#include "media/audio/pcm.h"
#include "media/audio/speakers.h"
#include "media/video/stream_records.h"

#include <array>
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <span>

// All that the worker of a stream shares with the game. The game's threads only ever try the locks of
// pictures and sound, so that nothing the worker does can hold them up.
namespace vh::video {

struct CapturedPicture {
    Bytes rgba;
    int width = 0, height = 0;
    StreamCursor cursor;
};

// Holds the newest picture. Buffers are exchanged and never copied: three of them go round.
class FrameSlot {
  public:
    enum class Offered { Taken, TakenForAnOlder, Refused };

    // Unless it is refused, `rgba` comes back as a spare buffer.
    Offered offer(Bytes& rgba, int width, int height, const StreamCursor& cursor);
    // False when there has been no picture since the last call.
    bool take(CapturedPicture& into);
    void clear();

  private:
    std::mutex mutex;
    CapturedPicture picture;
    bool pending = false;
};

struct StereoFrame {
    std::int16_t left = 0, right = 0;
};

// The last two seconds of sound that the worker has not taken yet.
class AudioRing {
  public:
    static constexpr std::size_t ringFrames = 2 * audio::outputRate;

    // Mixes the block down to stereo. It is lost if the worker is just taking.
    void offer(std::span<const std::int16_t> samples, int channels) noexcept;
    // Fills `out` with the oldest frames, and with silence where there are none.
    void take(std::span<StereoFrame> out);
    void clear();

  private:
    std::mutex mutex;
    std::array<StereoFrame, ringFrames> frames;
    std::size_t start = 0, count = 0;
    audio::Matrix downmix{};
    int downmixChannels = 0;
};

// The status of a run and the request to end it.
class RunControl {
  public:
    using Clock = std::chrono::steady_clock;

    std::atomic<std::int64_t> dropped = 0;

    bool running() const { return isRunning; }
    bool stopRequested() const { return stopAsked; }
    StreamStatus status() const;

    void begin(const StreamConfig& config);
    void requestStop();
    // After a stop request the state becomes "OFF". Otherwise it becomes `failure`.
    void end(std::string_view failure);

    // A run that has been asked to stop keeps saying so.
    void report(std::string_view state);
    void change(const auto& edit) {
        const std::scoped_lock lock(mutex);
        edit(shown);
    }
    // Returns early when a stop is requested.
    void sleepUntil(Clock::time_point time);

  private:
    mutable std::mutex mutex;
    std::condition_variable stopSignal;
    StreamStatus shown;
    std::atomic<bool> isRunning = false, stopAsked = false;  // They change only under the mutex.
};

struct StreamExchange {
    FrameSlot pictures;
    AudioRing sound;
    RunControl control;
};

}  // namespace vh::video
