#pragma once

#include "media/video/stream_records.h"

#include <memory>
#include <thread>

namespace vh::video {

struct Destination;
struct StreamExchange;

// Encodes what the game shows and plays on a thread of its own, and sends it live over RTMPS or into a file.
// No call waits for that thread, whatever the network does. All are for the main thread unless they say so.
class Stream {
  public:
    explicit Stream(StreamService service = StreamService::builtIn());
    // Stops and waits for the worker.
    ~Stream();

    const StreamService& service() const { return ingest; }

    // Both return false, and change nothing, while a run is active or for a configuration that is out of
    // range. The key of a live stream has 1 to 256 letters, digits, "-" and "_". A recording is an FLV file.
    bool start(const StreamConfig& config);
    bool startRecording(const StreamConfig& config, const std::string& path);
    // The run stays active until the worker has closed its files.
    void stop();

    // Any thread may ask these two.
    bool active() const;
    StreamStatus status() const;

    // For the audio thread: a block of interleaved samples at 44100 Hz, with 1 to 8 channels.
    void audio(const std::int16_t* samples, int frames, int channels) noexcept;
    // Sets the pointer for the pictures that are handed over from now on.
    void cursor(const StreamCursor& shown) { pointer = shown; }
    // Hands over a picture, top row first, without copying it: when it is taken, `rgba` comes back as a spare
    // buffer of any size and content.
    bool video(Bytes& rgba, int width, int height);
    // Hands over a copy of rows that lie `stride` bytes apart.
    bool video(const std::uint8_t* rgba, int width, int height, int stride);

  private:
    bool begin(StreamConfig config, Destination destination);

    const StreamService ingest;
    const std::unique_ptr<StreamExchange> exchange;
    StreamCursor pointer;
    Bytes spare;
    std::jthread worker;
};

}  // namespace vh::video
