/*
 * Decodes a movie held in memory into RGBA pictures and 16-bit sound. `Movie::open` builds a
 * `Decoder`, which reads the container through callbacks and opens a video decoder and, where
 * possible, one for sound. `nextFrame` reads packets until a picture is complete; sound packets
 * met on the way are decoded into a buffer that `drainAudio` empties, so sound arrives only as
 * pictures are asked for. FFmpeg errors while opening are exceptions inside and become a plain
 * false at `open`.
 */
#include "media/video/movie.h"

#include "base/report.h"
#include "media/video/ffmpeg.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <mutex>
#include <optional>
#include <span>

namespace vh::video {
namespace {

// A file in memory with FFmpeg's reader of containers on it.
class Container {
  public:
    // FFmpeg keeps `this` for its callbacks, so the object must stay at its address; that is why
    // copying is deleted.
    explicit Container(Bytes file) : bytes(std::move(file)) {
        constexpr int bufferSize = 32768;
        auto* const buffer = static_cast<unsigned char*>(allocated(av_malloc(bufferSize)));
        io.reset(avio_alloc_context(buffer, bufferSize, 0, this, read, nullptr, seek));
        // Until the reader exists, nothing else owns the buffer.
        if (!io) av_free(buffer);
        allocated(io.get());

        AVFormatContext* opening = allocated(avformat_alloc_context());
        opening->pb = io.get();
        opening->flags |= AVFMT_FLAG_CUSTOM_IO;
        // A playlist is a container too, and would have FFmpeg open whatever it names.
        opening->protocol_whitelist = av_strdup("none");
        // On failure FFmpeg frees the context itself, so `format` takes ownership only after
        // success. Taking it earlier would free it twice.
        check(avformat_open_input(&opening, nullptr, nullptr, nullptr));
        format.reset(opening);
        check(avformat_find_stream_info(opening, nullptr));
    }
    Container(const Container&) = delete;
    Container& operator=(const Container&) = delete;

    AVFormatContext* get() const { return format.get(); }

    const AVStream* first(AVMediaType type) const {
        for (const AVStream* stream : std::span(format->streams, format->nb_streams))
            if (stream->codecpar->codec_type == type) return stream;
        return nullptr;
    }

  private:
    struct Close {
        void operator()(AVFormatContext* opened) const { avformat_close_input(&opened); }
        void operator()(AVIOContext* reader) const {
            // The buffer is freed through the reader, since FFmpeg may have replaced the one that
            // the constructor allocated. `avio_context_free` does not free it.
            av_freep(&reader->buffer);
            avio_context_free(&reader);
        }
    };

    static int read(void* opaque, std::uint8_t* into, int wanted) {
        Container& self = *static_cast<Container*>(opaque);
        const std::int64_t count = std::min<std::int64_t>(wanted, std::ssize(self.bytes) - self.position);
        // The end must be reported as an error code, because FFmpeg does not take a count of 0 as
        // the end.
        if (count <= 0) return AVERROR_EOF;
        std::copy_n(self.bytes.begin() + self.position, count, into);
        self.position += count;
        return static_cast<int>(count);
    }

    static std::int64_t seek(void* opaque, std::int64_t offset, int whence) {
        Container& self = *static_cast<Container*>(opaque);
        const std::int64_t size = std::ssize(self.bytes);
        // With this flag FFmpeg asks for the size, and the position must not move.
        if (whence & AVSEEK_SIZE) return size;
        whence &= ~AVSEEK_FORCE;
        const std::int64_t from = whence == SEEK_CUR ? self.position : whence == SEEK_END ? size : 0;
        // The target is held within the file. With size 1000 and position 900, a step of 300 from
        // the current position is cut to 100 and ends at 1000, where `read` reports the end.
        return self.position = from + std::clamp(offset, -from, size - from);
    }

    const Bytes bytes;
    std::int64_t position = 0;
    // Members are destroyed in reverse order, so the format context closes while its reader and
    // the bytes still exist. Keep `format` last.
    std::unique_ptr<AVIOContext, Close> io;
    std::unique_ptr<AVFormatContext, Close> format;
};

Owned<AVCodecContext> openDecoder(const AVStream& stream) {
    const AVCodec* const decoder = avcodec_find_decoder(stream.codecpar->codec_id);
    if (!decoder) throw FfmpegError{AVERROR_DECODER_NOT_FOUND};
    Owned<AVCodecContext> codec(allocated(avcodec_alloc_context3(decoder)));
    check(avcodec_parameters_to_context(codec.get(), stream.codecpar));
    // The decoder itself refuses larger pictures. This limits the area only; `isPlayableSize` also
    // limits each side, since a very long and thin picture could pass here.
    codec->max_pixels = std::int64_t{Movie::largestSide} * Movie::largestSide;
    check(avcodec_open2(codec.get(), decoder, nullptr));
    return codec;
}

const AVStream& videoStreamOf(const Container& container) {
    const AVStream* const stream = container.first(AVMEDIA_TYPE_VIDEO);
    if (!stream) throw FfmpegError{AVERROR_STREAM_NOT_FOUND};
    static std::once_flag told;
    // This only tells the user, once per process; the missing decoder becomes an error in
    // `openDecoder`.
    if (const AVCodecID id = stream->codecpar->codec_id; !avcodec_find_decoder(id))
        std::call_once(told, [id] {
            logLine(
                "video: installed FFmpeg has no '%s' decoder -- movies disabled. Install the full "
                "FFmpeg (e.g. RPM Fusion's 'ffmpeg', or 'libavcodec-freeworld').",
                avcodec_get_name(id));
        });
    return *stream;
}

bool isPlayableSize(int width, int height) {
    return width > 0 && height > 0 && std::max(width, height) <= Movie::largestSide;
}

double ratioOf(AVRational preferred, AVRational second, double otherwise) {
    // The second ratio counts only if the first has a numerator of 0. A first one that is set but
    // invalid leads straight to `otherwise`.
    const AVRational ratio = preferred.num != 0 ? preferred : second;
    return ratio.num > 0 && ratio.den > 0 ? av_q2d(ratio) : otherwise;
}

int frameCountOf(const AVStream& stream, double fps) {
    double frames = static_cast<double>(stream.nb_frames);
    // Without a stored count, it is estimated from the duration: 5000 ticks of 1/1000 second at 30
    // fps give 150 frames.
    if (frames <= 0 && stream.duration > 0 && stream.time_base.den > 0)
        frames = av_q2d(stream.time_base) * static_cast<double>(stream.duration) * fps;
    // Clamping comes before the cast, since converting a double outside the range of `int` is
    // undefined.
    return static_cast<int>(std::clamp<double>(frames, 0, INT_MAX));
}

// Decodes the sound to interleaved 16-bit samples at its own rate.
class SoundTrack {
  public:
    explicit SoundTrack(const AVStream& stream)
        : index(stream.index),
          codec(openDecoder(stream)),
          rate(codec->sample_rate),
          channels(codec->ch_layout.nb_channels),
          sampleFormat(codec->sample_fmt) {
        // A decoder passes on what a damaged file says, and the converter crashes on a negative rate.
        constexpr int mostChannels = 64;
        if (rate <= 0 || channels < 1 || channels > mostChannels) throw FfmpegError{AVERROR_INVALIDDATA};
        AVChannelLayout layout;
        av_channel_layout_default(&layout, channels);
        SwrContext* made = nullptr;
        check(swr_alloc_set_opts2(&made, &layout, AV_SAMPLE_FMT_S16, rate, &codec->ch_layout, sampleFormat,
                                  rate, 0, nullptr));
        // Ownership is taken before `swr_init` is checked, so that a failure there does not leak
        // the converter.
        converter.reset(made);
        check(swr_init(made));
    }

    // A null packet says that there are no more.
    void decode(const AVPacket* packet) {
        // A packet that the decoder refuses is skipped, and the sound goes on with the next.
        if (avcodec_send_packet(codec.get(), packet) < 0) return;
        while (avcodec_receive_frame(codec.get(), frame.get()) >= 0)
            // The converter would read planes that a frame of another form does not have.
            if (frame->format == sampleFormat && frame->ch_layout.nb_channels == channels) keepFrame();
        // At most 2 MiB of undrained sound is kept, rounded down to whole sample frames so that
        // the channels stay in step. Six channels take 12 bytes a frame, so the limit is 174762 *
        // 12 = 2097144. The oldest sound is dropped.
        const std::size_t most = (2 << 20) / bytesPerFrame() * bytesPerFrame();
        if (pcm.size() > most) pcm.erase(pcm.begin(), pcm.end() - static_cast<std::ptrdiff_t>(most));
    }

    const int index;
    // `rate`, `channels` and `sampleFormat` are initialised from the codec, so it must stay
    // declared before them.
    const Owned<AVCodecContext> codec;
    const int rate, channels;
    Bytes pcm;

  private:
    std::size_t bytesPerFrame() const { return sizeof(std::int16_t) * channels; }

    void keepFrame() {
        // This is an upper bound, including samples that the converter still holds. The buffer
        // grows by that much and is cut afterwards to what was really written.
        const int room = swr_get_out_samples(converter.get(), frame->nb_samples);
        if (room <= 0) return;
        const std::size_t kept = pcm.size();
        pcm.resize(kept + room * bytesPerFrame());
        std::uint8_t* into = pcm.data() + kept;
        const int made =
            swr_convert(converter.get(), &into, room, const_cast<const std::uint8_t**>(frame->extended_data),
                        frame->nb_samples);
        // A negative result counts as no samples, which restores the old size.
        pcm.resize(kept + std::max(made, 0) * bytesPerFrame());
    }

    const AVSampleFormat sampleFormat;
    Owned<SwrContext> converter;
    Owned<AVFrame> frame{allocated(av_frame_alloc())};
};

// Some of FFmpeg's conversions work on pairs of pixels and never write the last column of an odd width.
void mendLastColumn(Bytes& rgba, int width) {
    const std::size_t row = 4 * static_cast<std::size_t>(width);
    if (width < 2) return;
    // The column is mended only if it is zero in every row, alpha included; one other value shows
    // that it was written. With width 3, bytes 8 to 11 of each row are then copied from bytes 4 to
    // 7.
    for (std::size_t end = row; end <= rgba.size(); end += row)
        if (u32At(rgba, end - 4) != 0) return;
    for (std::size_t end = row; end <= rgba.size(); end += row)
        std::memcpy(&rgba[end - 4], &rgba[end - 8], 4);
}

class RgbaConverter {
  public:
    bool convert(const AVFrame& frame, Bytes& rgba) {
        // The converter is kept from picture to picture and replaced when the size or format
        // changes.
        if (!fitConverter(converter, frame.width, frame.height, frame.format, AV_PIX_FMT_RGBA)) return false;
        // The game's movies are shown with the weights of the two colour differences exchanged.
        const int* const usual = sws_getCoefficients(SWS_CS_ITU601);
        const int exchanged[] = {usual[1], usual[0], usual[3], usual[2]};
        setColours(converter.get(), exchanged, AVCOL_RANGE_MPEG, AVCOL_RANGE_JPEG);

        // FFmpeg writes whole vectors, also past the end of a row.
        constexpr int vector = 64;
        // A row is rounded up to a multiple of 64 bytes: 10 pixels take 40 bytes and get a stride
        // of 64.
        const int row = 4 * frame.width, strides[4] = {FFALIGN(row, vector)};
        // The spare 64 bytes catch writes beyond the last row. The zeros matter as well, because
        // `mendLastColumn` recognises an unwritten column by them.
        padded.assign(static_cast<std::size_t>(strides[0]) * frame.height + vector, 0);
        std::uint8_t* const planes[4] = {padded.data()};
        if (sws_scale(converter.get(), frame.data, frame.linesize, 0, frame.height, planes, strides) < 0)
            return false;
        rgba.resize(static_cast<std::size_t>(row) * frame.height);
        // Copies the rows without their padding, so that the result is tightly packed.
        av_image_copy_plane(rgba.data(), row, padded.data(), strides[0], row, frame.height);
        mendLastColumn(rgba, frame.width);
        return true;
    }

  private:
    Owned<SwsContext> converter;
    Bytes padded;
};

}  // namespace

struct Movie::Decoder {
    // The members below are initialised before this body runs, so a missing or unusable video
    // stream throws out of the constructor, while errors in the sound are caught here.
    explicit Decoder(Bytes bytes) : container(std::move(bytes)) {
        try {
            if (const AVStream* const stream = container.first(AVMEDIA_TYPE_AUDIO)) sound.emplace(*stream);
        } catch (const FfmpegError&) {
            // The movie plays without its sound.
        }
    }

    // Reads on until `frame` holds a picture.
    bool decodePicture() {
        for (;;) {
            const int result = avcodec_receive_frame(codec.get(), frame.get());
            if (result >= 0) return true;
            // More input is read only when the decoder asks for it. Any other result, including
            // its end after the last picture, finishes the loop.
            if (result != AVERROR(EAGAIN) || inputEnded || !readPacket()) return false;
        }
    }

    bool readPacket() {
        const int result = av_read_frame(container.get(), packet.get());
        if (result < 0 && result != AVERROR_EOF) return false;
        inputEnded = result == AVERROR_EOF;
        // At the end a null packet goes to both decoders, which makes them give out the frames
        // that they have held back.
        const AVPacket* const next = inputEnded ? nullptr : packet.get();
        // The result is ignored, so a packet that the decoder refuses does not end the movie.
        if (!next || next->stream_index == video.index) avcodec_send_packet(codec.get(), next);
        if (sound && (!next || next->stream_index == sound->index)) sound->decode(next);
        av_packet_unref(packet.get());
        return true;
    }

    Container container;
    // `video` points into `container`, and `codec` is opened from `video`, so the three must be
    // declared in this order.
    const AVStream& video = videoStreamOf(container);
    Owned<AVCodecContext> codec = openDecoder(video);
    Owned<AVFrame> frame{allocated(av_frame_alloc())};
    Owned<AVPacket> packet{allocated(av_packet_alloc())};
    RgbaConverter toRgba;
    std::optional<SoundTrack> sound;
    bool inputEnded = false;
};

Movie::Movie() = default;
Movie::Movie(Movie&&) noexcept = default;
Movie& Movie::operator=(Movie&&) noexcept = default;
Movie::~Movie() = default;

bool Movie::open(Bytes bytes) {
    // The previous movie goes first, so after a failed `open` there is none, rather than the old
    // one.
    close();
    av_log_set_level(AV_LOG_ERROR);
    if (bytes.empty()) return false;
    try {
        auto opened = std::make_unique<Decoder>(std::move(bytes));
        const AVStream& video = opened->video;
        const AVCodecContext& codec = *opened->codec;
        if (!isPlayableSize(codec.width, codec.height)) return false;
        const double rate = ratioOf(video.avg_frame_rate, video.r_frame_rate, Facts{}.fps);
        facts = {.width = codec.width,
                 .height = codec.height,
                 .fps = rate,
                 .pixelAspect = ratioOf(video.sample_aspect_ratio, codec.sample_aspect_ratio, 1),
                 .frameCount = frameCountOf(video, rate),
                 .audioRate = opened->sound ? opened->sound->rate : 0,
                 .audioChannels = opened->sound ? opened->sound->channels : 0};
        // The decoder is stored last, when nothing more can fail. The other methods take a null
        // decoder to mean that no movie is open.
        decoder = std::move(opened);
    } catch (const FfmpegError&) {
        return false;
    }
    return true;
}

void Movie::close() {
    decoder.reset();
    facts = {};
}

bool Movie::nextFrame(Bytes& rgba) {
    if (!decoder || !decoder->decodePicture()) return false;
    const AVFrame& frame = *decoder->frame;
    // The size is checked again for each picture, since it may change within a stream; `facts`
    // then follows the picture just converted.
    if (!isPlayableSize(frame.width, frame.height) || !decoder->toRgba.convert(frame, rgba)) return false;
    facts.width = frame.width;
    facts.height = frame.height;
    return true;
}

void Movie::drainAudio(Bytes& out) {
    if (!decoder || !decoder->sound) return;
    Bytes& pcm = decoder->sound->pcm;
    // The sound is appended to what the caller already has in `out`, and is handed over only once.
    out.insert(out.end(), pcm.begin(), pcm.end());
    pcm.clear();
}

void Movie::rewind() {
    if (!decoder) return;
    av_seek_frame(decoder->container.get(), decoder->video.index, 0, AVSEEK_FLAG_BACKWARD);
    // A decoder that has been given its null packet accepts no more input until it is flushed.
    // Clearing `inputEnded` then lets `decodePicture` read packets again.
    avcodec_flush_buffers(decoder->codec.get());
    decoder->inputEnded = false;
}

}  // namespace vh::video
