#pragma once

#include "media/video/ffmpeg.h"
#include "media/video/stream_exchange.h"

#include <optional>
#include <string>

// Where the packets of a stream go.
namespace vh::video {

struct Codecs {
    const AVCodecContext &video, &audio;
};

// A container with one track of pictures and one of sound. All failures throw an FfmpegError.
class Muxer {
  public:
    Muxer(const char* formatName, const Codecs& codecs);

    AVFormatContext& format() const { return *context; }
    void open(const char* address, Options& options);
    void writeHeader(Options&& options);
    // Takes the packet's data, which `codec` has made.
    void write(AVPacket& packet, const AVCodecContext& codec);
    // Writes the trailer and closes.
    void finish();

  private:
    struct Close {
        void operator()(AVFormatContext* opened) const;
    };
    std::unique_ptr<AVFormatContext, Close> context;
};

// Where a run sends to.
struct Destination {
    enum class Kind { Live, Recording };

    Kind kind = Kind::Live;
    Secret address;
    StreamService service;
};

// FLV to the service or into a file. Nothing that it does on a network takes longer than five seconds, or
// goes on after a stop request.
class MainOutput {
  public:
    MainOutput(const Destination& to, const Codecs& codecs, RunControl& control);
    MainOutput(const MainOutput&) = delete;
    MainOutput& operator=(const MainOutput&) = delete;
    // Closing waits for nothing: a connection that has stalled would keep the player from hearing of it.
    ~MainOutput() { deadline = {}; }

    void connect();
    void write(AVPacket& packet, const AVCodecContext& codec);
    void finish() { muxer.finish(); }

  private:
    static int interrupted(void* self);
    void setDeadline();

    const Destination& destination;
    RunControl& control;
    RunControl::Clock::time_point deadline;
    Muxer muxer;  // Last, since it still asks `interrupted` while it closes.
};

// An MP4 file of the same packets, in fragments, so that a crash costs only the last two seconds. Its
// troubles are told in the status and never end the stream.
class LocalCopy {
  public:
    LocalCopy(const std::string& folder, const Codecs& codecs, RunControl& control);
    LocalCopy(const LocalCopy&) = delete;
    LocalCopy& operator=(const LocalCopy&) = delete;
    ~LocalCopy();

    void write(const AVPacket& packet, const AVCodecContext& codec);

  private:
    void giveUp(const char* copyState);
    void report(const char* copyState);

    RunControl& control;
    std::optional<Muxer> muxer;
    Owned<AVPacket> reference;
};

}  // namespace vh::video
