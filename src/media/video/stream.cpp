#include "media/video/stream.h"

#include "media/video/encoders.h"
#include "media/video/stream_log.h"
#include "media/video/stream_worker.h"

#include <algorithm>
#include <system_error>

namespace vh::video {
namespace {

// FFmpeg would take a path with this in it for an address.
bool isAddress(std::string_view path) { return path.find("://") != std::string_view::npos; }

bool isSide(int pixels) { return pixels >= 1 && pixels <= largestStreamSide; }

bool isValid(const StreamConfig& config) {
    return isSide(config.width) && config.width % 2 == 0 && isSide(config.height) && config.height % 2 == 0 &&
           (config.fps == 30 || config.fps == 60) && config.kbps >= 1000 && config.kbps <= 80000 &&
           !isAddress(config.copyDir) && (config.encoder.empty() || isKnownEncoder(config.encoder));
}

bool isKey(std::string_view key) {
    return !key.empty() && key.size() <= longestStreamKey && std::ranges::all_of(key, [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' ||
               c == '_';
    });
}

}  // namespace

Stream::Stream(StreamService service)
    : ingest(std::move(service)), exchange(std::make_unique<StreamExchange>()) {
    installLogFilter();
    [[maybe_unused]] static const int networkStarted = avformat_network_init();
}

Stream::~Stream() { stop(); }

bool Stream::start(const StreamConfig& config) {
    if (!isKey(config.key.view())) return false;
    Secret address(ingest.address);
    address.append(config.key.view());
    return begin(config, {Destination::Kind::Live, std::move(address), ingest});
}

bool Stream::startRecording(const StreamConfig& config, const std::string& path) {
    if (path.empty() || isAddress(path)) return false;
    return begin(config, {Destination::Kind::Recording, Secret("file:" + path), ingest});
}

bool Stream::begin(StreamConfig config, Destination destination) {
    if (active() || !isValid(config)) return false;
    if (worker.joinable()) worker.join();
    config.key.clear();  // The worker has it in the address.
    exchange->pictures.clear();
    exchange->control.begin(config);
    try {
        worker = std::jthread(runStream, std::move(config), std::move(destination), std::ref(*exchange));
    } catch (const std::system_error&) {
        exchange->control.end("FAILED - CANNOT START WORKER");
        return false;
    }
    return true;
}

void Stream::stop() { exchange->control.requestStop(); }
bool Stream::active() const { return exchange->control.running(); }
StreamStatus Stream::status() const { return exchange->control.status(); }

void Stream::audio(const std::int16_t* samples, int frames, int channels) noexcept {
    if (active() && samples && frames > 0 && channels >= 1 && channels <= audio::maxChannels)
        exchange->sound.offer({samples, std::size_t(frames) * channels}, channels);
}

bool Stream::video(Bytes& rgba, int width, int height) {
    if (!active() || exchange->control.stopRequested() || !isSide(width) || !isSide(height) ||
        rgba.size() != std::size_t{4} * width * height)
        return false;
    const FrameSlot::Offered offered = exchange->pictures.offer(rgba, width, height, pointer);
    if (offered != FrameSlot::Offered::Taken) ++exchange->control.dropped;
    return offered != FrameSlot::Offered::Refused;
}

bool Stream::video(const std::uint8_t* rgba, int width, int height, int stride) {
    if (!active() || !rgba || !isSide(width) || !isSide(height) || stride < 4 * width) return false;
    spare.resize(std::size_t{4} * width * height);
    av_image_copy_plane(spare.data(), 4 * width, rgba, stride, 4 * width, height);
    return video(spare, width, height);
}

}  // namespace vh::video
