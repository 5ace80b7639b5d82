#include "media/video/outputs.h"

#include "base/files.h"
#include "data/archives/virtual_path.h"
#include "platform/local_time.h"

#include <filesystem>

namespace vh::video {
namespace {

namespace fs = std::filesystem;

constexpr std::chrono::seconds patience(5);
constexpr int videoTrack = 0, audioTrack = 1;

fs::path copyName(const fs::path& folder) {
    constexpr int lastNumber = 99;
    const std::string stem = platform::localTimeText("VH-%Y%m%d-%H%M%S");
    fs::path file = folder / (stem + ".mp4");
    std::error_code unknown;
    for (int number = 2; number <= lastNumber && fs::exists(file, unknown); ++number)
        file = folder / (stem + "-" + std::to_string(number) + ".mp4");
    return file;
}

}  // namespace

void Muxer::Close::operator()(AVFormatContext* opened) const {
    avio_closep(&opened->pb);
    avformat_free_context(opened);
}

Muxer::Muxer(const char* formatName, const Codecs& codecs) {
    AVFormatContext* made = nullptr;
    if (!av_guess_format(formatName, nullptr, nullptr)) throw FfmpegError{AVERROR_MUXER_NOT_FOUND};
    check(avformat_alloc_output_context2(&made, nullptr, formatName, nullptr));
    context.reset(made);
    made->max_interleave_delta = 250'000;
    for (const AVCodecContext* codec : {&codecs.video, &codecs.audio}) {
        AVStream* const track = allocated(avformat_new_stream(made, nullptr));
        track->time_base = codec->time_base;
        check(avcodec_parameters_from_context(track->codecpar, codec));
    }
}

void Muxer::open(const char* address, Options& options) {
    check(avio_open2(&context->pb, address, AVIO_FLAG_WRITE, &context->interrupt_callback, options.get()));
}

void Muxer::writeHeader(Options&& options) {
    check(avformat_write_header(context.get(), options.get()));
    check(context->pb->error);
}

void Muxer::write(AVPacket& packet, const AVCodecContext& codec) {
    packet.stream_index = codec.codec_type == AVMEDIA_TYPE_VIDEO ? videoTrack : audioTrack;
    av_packet_rescale_ts(&packet, codec.time_base, context->streams[packet.stream_index]->time_base);
    // "End of file" is a failure here too: it is what a service that hangs up in good order looks like.
    check(av_interleaved_write_frame(context.get(), &packet));
    check(context->pb->error);
}

void Muxer::finish() {
    check(av_write_trailer(context.get()));
    check(context->pb->error);
    check(avio_closep(&context->pb));
}

MainOutput::MainOutput(const Destination& to, const Codecs& codecs, RunControl& runControl)
    : destination(to), control(runControl), muxer("flv", codecs) {
    // A file is not interrupted: its end is written after the stop request.
    if (to.kind == Destination::Kind::Live) muxer.format().interrupt_callback = {interrupted, this};
}

int MainOutput::interrupted(void* self) {
    const MainOutput& output = *static_cast<MainOutput*>(self);
    return output.control.stopRequested() || RunControl::Clock::now() > output.deadline;
}

void MainOutput::setDeadline() { deadline = RunControl::Clock::now() + patience; }

void MainOutput::connect() {
    Options options{{"tls_verify", "1"}};
    options.set("rw_timeout", std::to_string(std::chrono::microseconds(patience).count()).c_str());
    if (const std::string& file = destination.service.authorities; !file.empty())
        options.set("ca_file", file.c_str());
    setDeadline();
    muxer.open(destination.address.c_str(), options);
    setDeadline();
    muxer.writeHeader(
        {{"flvflags", destination.kind == Destination::Kind::Live ? "no_duration_filesize" : "0"}});
}

void MainOutput::write(AVPacket& packet, const AVCodecContext& codec) {
    const int size = packet.size;
    const auto began = RunControl::Clock::now();
    deadline = began + patience;
    muxer.write(packet, codec);
    const std::int64_t micros = (RunControl::Clock::now() - began) / std::chrono::microseconds(1);
    control.change([&](StreamStatus& status) {
        status.bytes += size;
        status.sendMicros += micros;
    });
}

LocalCopy::LocalCopy(const std::string& folder, const Codecs& codecs, RunControl& runControl)
    : control(runControl) {
    std::error_code error;
    fs::create_directories(u8path(folder), error);
    if (!fs::is_directory(u8path(folder), error)) {
        report("LOCAL COPY FAILED - CANNOT CREATE THE VIDEOS FOLDER");
        return;
    }
    const fs::path file = copyName(u8path(folder));
    const char* failure = "LOCAL COPY FAILED - OUT OF MEMORY";
    try {
        muxer.emplace("mp4", codecs);
        reference.reset(allocated(av_packet_alloc()));
        if (codecs.video.codec_id == AV_CODEC_ID_HEVC)
            muxer->format().streams[videoTrack]->codecpar->codec_tag = MKTAG('h', 'v', 'c', '1');
        muxer->format().flush_packets = 1;  // Or a whole fragment might still be in memory at a crash.

        failure = "LOCAL COPY FAILED - VIDEOS FOLDER NOT WRITABLE";
        Options none;
        muxer->open(("file:" + utf8(file)).c_str(), none);

        failure = "LOCAL COPY FAILED - CANNOT WRITE THE FILE";
        muxer->writeHeader({{"movflags", "frag_keyframe+empty_moov+default_base_moof"}});
    } catch (const FfmpegError& fault) {
        const bool created = muxer && muxer->format().pb;
        giveUp(fault.code == AVERROR_MUXER_NOT_FOUND ? "LOCAL COPY FAILED - MP4 WRITER MISSING" : failure);
        if (created) fs::remove(file, error);
        return;
    }
    control.change([&](StreamStatus& status) {
        status.copyState = "SAVING LOCAL COPY";
        status.copyDetail = utf8(file);
    });
}

LocalCopy::~LocalCopy() {
    if (!muxer) return;
    try {
        muxer->finish();
        report("LOCAL COPY SAVED");
    } catch (const FfmpegError&) {
        giveUp("LOCAL COPY STOPPED - WRITE FAILED");
    }
}

void LocalCopy::write(const AVPacket& packet, const AVCodecContext& codec) {
    if (!muxer) return;
    try {
        check(av_packet_ref(reference.get(), &packet));
        muxer->write(*reference, codec);
    } catch (const FfmpegError&) {
        giveUp("LOCAL COPY STOPPED - WRITE FAILED (DISK FULL?)");
    }
}

void LocalCopy::giveUp(const char* copyState) {
    muxer.reset();
    report(copyState);
}

void LocalCopy::report(const char* copyState) {
    control.change([&](StreamStatus& status) { status.copyState = copyState; });
}

}  // namespace vh::video
