/*
 * Finds a video encoder that opens on this machine and prepares pictures and sound as frames for
 * encoding. The constructor of `VideoEncoder` tries candidate names in order, and `open` gives
 * each a new context, so the one that succeeds is the one that stays. A picture is painted in
 * memory through `picture`; `frame` then numbers it, copies it to the graphics card if the encoder
 * works on surfaces, and decides on key frames. Sound goes from the ring into one reused frame of
 * planar floats.
 */
#include "media/video/encoders.h"

extern "C" {
#include <libavutil/hwcontext.h>
}

#include <algorithm>

namespace vh::video {
namespace {

constexpr int secondsBetweenKeyFrames = 2;
constexpr int firstRenderNode = 128, renderNodes = 16;

bool isHevc(std::string_view name) { return name.starts_with("hevc_"); }
bool isVaapi(std::string_view name) { return name.ends_with("_vaapi"); }
bool suitsTheCpu(const StreamConfig& config) {
    return std::max(config.width, config.height) <= largestCpuSide;
}

// Older versions of FFmpeg cannot put HEVC into FLV, and would say so only when the connection is open.
bool canSendHevc() {
    const AVOutputFormat* const flv = av_guess_format("flv", nullptr, nullptr);
    return flv && avformat_query_codec(flv, AV_CODEC_ID_HEVC, FF_COMPLIANCE_NORMAL) == 1;
}

// NVENC takes RGBA and converts it itself. VAAPI takes surfaces on the card, which
// `attachSurfaces` must supply before the encoder is opened.
AVPixelFormat pixelFormatFor(std::string_view name) {
    if (name == softwareEncoder) return AV_PIX_FMT_YUV420P;
    if (name.ends_with("_nvenc")) return AV_PIX_FMT_RGBA;
    return isVaapi(name) ? AV_PIX_FMT_VAAPI : AV_PIX_FMT_NV12;
}

Options optionsFor(std::string_view name) {
    if (name == softwareEncoder)
        return {{"preset", "veryfast"},
                {"tune", "zerolatency"},
                {"x264-params", "nal-hrd=cbr:force-cfr=1:scenecut=0"}};
    if (name.ends_with("_nvenc")) return {{"preset", "p4"}, {"tune", "ll"}, {"rc", "cbr"}};
    if (name.ends_with("_amf")) return {{"usage", "ultralowlatency"}, {"rc", "cbr"}};
    if (name.ends_with("_videotoolbox")) return {{"realtime", "1"}, {"allow_sw", "0"}};
    return {};
}

void configure(AVCodecContext& codec, const StreamConfig& config, int kbps) {
    codec.width = config.width;
    codec.height = config.height;
    codec.time_base = {1, config.fps};
    codec.framerate = {config.fps, 1};
    codec.bit_rate = codec.rc_max_rate = std::int64_t{1000} * kbps;
    // The buffer holds two seconds at the full rate: 6000 kbps gives 6,000,000 bits a second and a
    // buffer of 12,000,000 bits.
    codec.rc_buffer_size = 2000 * kbps;
    // Without B-frames no picture has to wait for a later one, and packets leave in the order of
    // their frames.
    codec.max_b_frames = 0;
    codec.thread_count = 4;
    codec.gop_size = secondsBetweenKeyFrames * config.fps;
    // The parameter sets go into the codec's extradata instead of being repeated at key frames, as
    // FLV needs them in its header.
    codec.flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    codec.color_primaries = AVCOL_PRI_BT709;
    codec.color_trc = AVCOL_TRC_BT709;
    codec.colorspace = AVCOL_SPC_BT709;
    codec.color_range = AVCOL_RANGE_MPEG;
}

// Gives the encoder a pool of surfaces on that graphics card.
bool attachSurfaces(AVCodecContext& codec, const char* renderNode) {
    AVBufferRef* opened = nullptr;
    if (av_hwdevice_ctx_create(&opened, AV_HWDEVICE_TYPE_VAAPI, renderNode, nullptr, 0) < 0) return false;
    const Owned<AVBufferRef> device(opened);
    // The pool takes its own reference to the device, so `device` may let go of its one on return.
    codec.hw_frames_ctx = av_hwframe_ctx_alloc(device.get());
    if (!codec.hw_frames_ctx) return false;
    auto& pool = *reinterpret_cast<AVHWFramesContext*>(codec.hw_frames_ctx->data);
    pool.format = AV_PIX_FMT_VAAPI;
    // Surfaces are filled from NV12 in memory, the format that the constructor gives `inMemory`.
    // All these fields must be set before `av_hwframe_ctx_init`.
    pool.sw_format = AV_PIX_FMT_NV12;
    pool.width = codec.width;
    pool.height = codec.height;
    pool.initial_pool_size = 8;
    return av_hwframe_ctx_init(codec.hw_frames_ctx) >= 0;
}

}  // namespace

bool isKnownEncoder(std::string_view name) {
    constexpr std::string_view families[] = {"nvenc", "amf", "qsv", "vaapi", "videotoolbox"};
    if (!name.starts_with("h264_") && !isHevc(name)) return name == softwareEncoder;
    // What follows the first underscore must be a whole family name: "h264_qsv" gives "qsv" and
    // passes, while "h264_" gives nothing and fails.
    return std::ranges::count(families, name.substr(name.find('_') + 1)) != 0;
}

std::vector<std::string> encoderCandidates(const StreamConfig& config) {
    std::vector<std::string> names{config.encoder};
    if (config.encoder.empty()) {
        // An FFmpeg for Windows has no VAAPI, and passes over it as over any encoder that it lacks.
        names = {"h264_nvenc", "h264_amf", "h264_qsv", "h264_vaapi"};
        if (!suitsTheCpu(config)) names.insert(names.end(), {"hevc_nvenc", "hevc_amf", "hevc_qsv"});
    }
    // A hardware encoder named in the configuration also falls back to the processor, if the
    // pictures are small enough for it.
    if (suitsTheCpu(config) && config.encoder != softwareEncoder) names.emplace_back(softwareEncoder);
    // This also removes an HEVC encoder that the configuration names, so the list may end up
    // empty. The constructor then throws as if every candidate had failed.
    if (!canSendHevc()) std::erase_if(names, isHevc);
    return names;
}

void paintBlack(AVFrame& frame) {
    // The fill function wants strides as `ptrdiff_t`, whereas a frame stores them as `int`.
    std::ptrdiff_t strides[4];
    std::copy_n(frame.linesize, 4, strides);
    check(av_image_fill_black(frame.data, strides, AVPixelFormat(frame.format), AVCOL_RANGE_MPEG, frame.width,
                              frame.height));
}

VideoEncoder::VideoEncoder(const StreamConfig& config, Bitrate bitrate, const RunControl& control) {
    const auto opens = [&](const std::string& name) {
        // A stop is noticed before each candidate, but not between the render nodes of one VAAPI
        // encoder.
        if (control.stopRequested()) throw FfmpegError{AVERROR_EXIT};
        if (!isVaapi(name)) return open(config, bitrate, name, nullptr);
        // Nodes 128 to 143 are tried in turn, and the first on which the encoder opens is kept.
        for (int node = firstRenderNode; node < firstRenderNode + renderNodes; ++node)
            if (open(config, bitrate, name, ("/dev/dri/renderD" + std::to_string(node)).c_str())) return true;
        return false;
    };
    if (std::ranges::none_of(encoderCandidates(config), opens)) {
        if (suitsTheCpu(config)) throw FfmpegError{AVERROR_ENCODER_NOT_FOUND};
        throw HardwareUnavailable{};
    }
    inMemory->width = config.width;
    inMemory->height = config.height;
    inMemory->format = context->hw_frames_ctx ? AV_PIX_FMT_NV12 : context->pix_fmt;
    check(av_frame_get_buffer(inMemory.get(), 32));
    paintBlack(*inMemory);
}

bool VideoEncoder::open(const StreamConfig& config, Bitrate bitrate, const std::string& name,
                        const char* device) {
    const AVCodec* const encoder = avcodec_find_encoder_by_name(name.c_str());
    if (!encoder) return false;
    // This frees the context of a candidate that failed before, so none of its settings carry
    // over.
    context.reset(allocated(avcodec_alloc_context3(encoder)));
    const int recommended = youtubeRecommendedKbps(config.width, config.height, config.fps,
                                                   isHevc(name) ? StreamCodec::Hevc : StreamCodec::H264);
    configure(*context, config,
              bitrate == Bitrate::AtMostRecommended ? std::min(config.kbps, recommended) : config.kbps);
    context->pix_fmt = pixelFormatFor(name);
    // The encoder looks at `hw_frames_ctx` while it opens, so the surfaces have to be there first.
    if (device && !attachSurfaces(*context, device)) return false;
    return avcodec_open2(context.get(), encoder, optionsFor(name).get()) >= 0;
}

AVFrame& VideoEncoder::picture() {
    // The encoder may still hold a reference to the last picture. In that case the pixels are
    // copied to a new buffer, so painting cannot change a frame already sent, and the old content
    // remains as the starting point.
    check(av_frame_make_writable(inMemory.get()));
    return *inMemory;
}

const AVFrame* VideoEncoder::frame(std::int64_t number) {
    AVFrame* next = inMemory.get();
    if (context->hw_frames_ctx) {
        next = onCard.get();
        // Lets go of the previous surface, which returns to the pool once the encoder has finished
        // with it too.
        av_frame_unref(next);
        check(av_hwframe_get_buffer(context->hw_frames_ctx, next, 0));
        check(av_hwframe_transfer_data(next, inMemory.get(), 0));
    }
    // The encoder counts frames and not time, so its own key frames come too seldom when frames are left out.
    const bool key = number >= nextKeyFrame;
    const int interval = secondsBetweenKeyFrames * context->framerate.num;
    // The next key frame falls on a multiple of the interval. At 30 fps that is 60 frames: if 60
    // to 62 are left out, frame 63 becomes the key frame, and the next is due at (63 / 60 + 1) *
    // 60 = 120, not 123.
    if (key) nextKeyFrame = (number / interval + 1) * interval;
    // The frame object is reused, so a key mark must be cleared again, or later pictures would be
    // key frames too.
    next->pict_type = key ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
    next->pts = number;
    return next;
}

AudioEncoder::AudioEncoder() {
    const AVCodec* const encoder = avcodec_find_encoder(AV_CODEC_ID_AAC);
    if (!encoder) throw FfmpegError{AVERROR_ENCODER_NOT_FOUND};
    context.reset(allocated(avcodec_alloc_context3(encoder)));
    context->sample_rate = planar->sample_rate = audio::outputRate;
    planar->format = context->sample_fmt = AV_SAMPLE_FMT_FLTP;
    av_channel_layout_default(&context->ch_layout, 2);
    av_channel_layout_default(&planar->ch_layout, 2);
    context->bit_rate = 128'000;
    context->time_base = {1, audio::outputRate};
    context->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    check(avcodec_open2(context.get(), encoder, nullptr));

    // The frame size is known only after the encoder has been opened, so the buffers are made
    // here.
    planar->nb_samples = frameSize();
    check(av_frame_get_buffer(planar.get(), 0));
    taken.resize(frameSize());
}

const AVFrame* AudioEncoder::frame(AudioRing& ring, std::int64_t position) {
    ring.take(taken);
    check(av_frame_make_writable(planar.get()));
    auto *left = reinterpret_cast<float*>(planar->data[0]),
         *right = reinterpret_cast<float*>(planar->data[1]);
    // Dividing by 32768 maps the 16-bit range to -1 up to just below 1: -32768 becomes -1 and
    // 16384 becomes 0.5.
    for (const StereoFrame& sample : taken) {
        *left++ = sample.left / 32768.0F;
        *right++ = sample.right / 32768.0F;
    }
    // The time base is one sample, so the position serves as the timestamp without conversion.
    planar->pts = position;
    return planar.get();
}

}  // namespace vh::video
