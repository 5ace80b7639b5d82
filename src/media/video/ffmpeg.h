#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/imgutils.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include <initializer_list>
#include <memory>
#include <utility>

// FFmpeg's objects with owners, and its results as exceptions. No header that leaves this folder includes it.
namespace vh::video {

struct FreeFfmpeg {
    void operator()(AVCodecContext* codec) const { avcodec_free_context(&codec); }
    void operator()(AVFrame* frame) const { av_frame_free(&frame); }
    void operator()(AVPacket* packet) const { av_packet_free(&packet); }
    void operator()(AVBufferRef* buffer) const { av_buffer_unref(&buffer); }
    void operator()(SwsContext* converter) const { sws_freeContext(converter); }
    void operator()(SwrContext* converter) const { swr_free(&converter); }
};

template <class T>
using Owned = std::unique_ptr<T, FreeFfmpeg>;

// A negative result of FFmpeg. It carries no text, since FFmpeg's texts may quote an address with its key.
struct FfmpegError {
    int code;
};

inline int check(int result) {
    if (result < 0) throw FfmpegError{result};
    return result;
}

template <class T>
T* allocated(T* object) {
    if (!object) throw FfmpegError{AVERROR(ENOMEM)};
    return object;
}

// Named options for one call. FFmpeg removes those that it has used and ignores the others.
class Options {
  public:
    Options(std::initializer_list<std::pair<const char*, const char*>> pairs = {}) {
        for (const auto& [name, value] : pairs) av_dict_set(&entries, name, value, 0);
    }
    Options(const Options&) = delete;
    Options& operator=(const Options&) = delete;
    ~Options() { av_dict_free(&entries); }

    void set(const char* name, const char* value) { check(av_dict_set(&entries, name, value, 0)); }
    AVDictionary** get() { return &entries; }

  private:
    AVDictionary* entries = nullptr;
};

// Makes `converter` one from a pixel format to another at the same size, unless it is that already. False
// when FFmpeg has no such conversion.
inline bool fitConverter(Owned<SwsContext>& converter, int width, int height, int from, int to) {
    converter.reset(sws_getCachedContext(converter.release(), width, height, AVPixelFormat(from), width,
                                         height, AVPixelFormat(to), SWS_BILINEAR, nullptr, nullptr, nullptr));
    return converter != nullptr;
}

// Leaves brightness, contrast and saturation alone.
inline void setColours(SwsContext* converter, const int* weights, AVColorRange from, AVColorRange to) {
    constexpr int one = 1 << 16;
    sws_setColorspaceDetails(converter, weights, from == AVCOL_RANGE_JPEG, weights, to == AVCOL_RANGE_JPEG, 0,
                             one, one);
}

}  // namespace vh::video
