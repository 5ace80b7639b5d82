#pragma once

#include "media/video/ffmpeg.h"
#include "media/video/stream_exchange.h"

#include <string>
#include <vector>

// The encoders of one session of a stream, set for a short delay at a constant bitrate.
namespace vh::video {

// An open encoder has refused a frame or failed over it.
struct EncodeFailure {};
// The pictures are too large for the processor's encoder, and no graphics card takes them.
struct HardwareUnavailable {};

// Gives the encoder a frame, or null for the end, and hands each packet that is ready to `write`.
void encode(AVCodecContext& codec, const AVFrame* frame, AVPacket& packet, const auto& write) {
    if (avcodec_send_frame(&codec, frame) < 0) throw EncodeFailure{};
    for (;;) {
        const int result = avcodec_receive_packet(&codec, &packet);
        if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) return;
        if (result < 0) throw EncodeFailure{};
        write(packet);
    }
}

bool isKnownEncoder(std::string_view name);
// The encoders to try for a configuration, best first.
std::vector<std::string> encoderCandidates(const StreamConfig& config);

enum class Bitrate { AsConfigured, AtMostRecommended };

class VideoEncoder {
  public:
    // Opens the first candidate that works. The picture starts black.
    VideoEncoder(const StreamConfig& config, Bitrate bitrate, const RunControl& control);

    AVCodecContext& codec() const { return *context; }
    std::string_view name() const { return context->codec->name; }
    // The picture that the next frames show. It is for writing until `frame` is called.
    AVFrame& picture();
    // Returns the picture as the frame of that number, ready to be encoded.
    const AVFrame* frame(std::int64_t number);

  private:
    bool open(const StreamConfig& config, Bitrate bitrate, const std::string& name, const char* device);

    Owned<AVCodecContext> context;
    Owned<AVFrame> inMemory{allocated(av_frame_alloc())}, onCard{allocated(av_frame_alloc())};
    std::int64_t nextKeyFrame = 0;
};

class AudioEncoder {
  public:
    AudioEncoder();

    AVCodecContext& codec() const { return *context; }
    // The samples of each channel in one frame.
    int frameSize() const { return context->frame_size; }
    // Returns the next sound of the ring as the frame that begins at that sample, ready to be encoded.
    const AVFrame* frame(AudioRing& ring, std::int64_t position);

  private:
    Owned<AVCodecContext> context;
    Owned<AVFrame> planar{allocated(av_frame_alloc())};
    std::vector<StereoFrame> taken;
};

// Paints a whole frame in memory black.
void paintBlack(AVFrame& frame);

}  // namespace vh::video
