#pragma once

#include "media/video/encoders.h"
#include "media/video/outputs.h"
#include "media/video/picture_fitter.h"
#include "platform/fine_timer.h"

#include <optional>

namespace vh::video {

// One connection of a stream, from the choice of its encoder to its end. It keeps a constant frame rate: the
// last picture is repeated when there is no new one, and frames for which it is too late are left out.
class StreamSession {
  public:
    // Opens the encoders.
    StreamSession(const StreamConfig& config, const Destination& to, StreamExchange& exchange);

    void connect();
    // Encodes and sends until a stop is requested.
    void run();

  private:
    using Clock = RunControl::Clock;

    const char* liveState() const;
    void encodeDueSound(std::int64_t micros);
    void encodeDuePicture(std::int64_t micros);
    void send(AVCodecContext& codec, const AVFrame* frame);
    void sleepUntil(Clock::time_point time);

    const StreamConfig& config;
    const Destination& destination;
    StreamExchange& exchange;
    RunControl& control = exchange.control;

    VideoEncoder video;
    AudioEncoder sound;
    MainOutput output;
    std::optional<LocalCopy> copy;
    Owned<AVPacket> packet{allocated(av_packet_alloc())};

    CapturedPicture captured;
    PictureFitter fitter;
    platform::FineTimer timer;
    std::int64_t nextFrame = 0, nextSample = 0;  // Both count from the start of `run`.
};

}  // namespace vh::video
