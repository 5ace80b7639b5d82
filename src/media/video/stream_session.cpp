/*
 * Paces the encoders by a steady clock and hands their packets to the outputs. Construction opens
 * the encoders, connect opens the outputs, and run then loops until a stop is requested. Each pass
 * turns the elapsed time into the sample and the frame that are due, encodes what is missing, and
 * sleeps until the earlier of the next two.
 */
#include "media/video/stream_session.h"

#include <algorithm>

namespace vh::video {
namespace {

constexpr std::int64_t microsPerSecond = 1'000'000;

// The first microsecond at which that frame or sample is due.
std::int64_t microsOf(std::int64_t number, int perSecond) {
    // Rounded up to match the divisions that find what is due. At 60 fps frame 1 is due at 16667;
    // at 16666 the division would still give frame 0, and the loop would wake too early.
    return (number * microsPerSecond + perSecond - 1) / perSecond;
}

Bitrate bitrateFor(const Destination& to) {
    const bool limited = to.kind == Destination::Kind::Live && to.service.limitsBitrate();
    return limited ? Bitrate::AtMostRecommended : Bitrate::AsConfigured;
}

}  // namespace

// Members are built in the order of the class, so both encoders exist when the output asks for
// their codecs.
StreamSession::StreamSession(const StreamConfig& configured, const Destination& to, StreamExchange& shared)
    : config(configured),
      destination(to),
      exchange(shared),
      video(config, bitrateFor(to), control),
      output(to, {video.codec(), sound.codec()}, control) {
    control.change([&](StreamStatus& status) { status.detail = video.name(); });
    control.report("CONNECTING");
}

void StreamSession::connect() {
    // The copy comes second, so a connection that throws leaves none begun.
    output.connect();
    if (!config.copyDir.empty()) copy.emplace(config.copyDir, Codecs{video.codec(), sound.codec()}, control);
}

const char* StreamSession::liveState() const {
    if (destination.kind == Destination::Kind::Recording) return "RECORDING";
    return config.encoder.empty() && video.name() == softwareEncoder ? "LIVE - CPU FALLBACK" : "LIVE";
}

void StreamSession::run() {
    // Drops sound from before this session, so that sample 0 belongs to its start.
    exchange.sound.clear();
    control.report(liveState());
    const Clock::time_point start = Clock::now();
    while (!control.stopRequested()) {
        const std::int64_t micros = (Clock::now() - start) / std::chrono::microseconds(1);
        encodeDueSound(micros);
        encodeDuePicture(micros);
        sleepUntil(start + std::chrono::microseconds(std::min(microsOf(nextFrame, config.fps),
                                                              microsOf(nextSample, audio::outputRate))));
    }
    if (destination.kind != Destination::Kind::Recording) return;
    // A null frame drains an encoder. A recording thus gets the packets still held back before it
    // is finished; a live stream ends without them.
    send(video.codec(), nullptr);
    send(sound.codec(), nullptr);
    output.finish();
}

void StreamSession::encodeDueSound(std::int64_t micros) {
    const std::int64_t due = micros * audio::outputRate / microsPerSecond;
    if (due - nextSample > audio::outputRate) {
        // To catch up on more than a second would only make the pictures later still.
        nextSample = due - due % sound.frameSize();
        exchange.sound.clear();
    }
    for (; nextSample <= due && !control.stopRequested(); nextSample += sound.frameSize())
        send(sound.codec(), sound.frame(exchange.sound, nextSample));
}

void StreamSession::encodeDuePicture(std::int64_t micros) {
    const std::int64_t due = micros * config.fps / microsPerSecond, missed = due - nextFrame;
    if (missed < 0 || control.stopRequested()) return;
    // Without a new picture the encoder's own one is left as it is and goes out again.
    if (exchange.pictures.take(captured)) fitter.fit(captured, video.picture());
    control.change([&](StreamStatus& status) {
        status.late += missed;
        ++status.frames;
    });
    // At 60 fps and 150000 microseconds, frame 9 is due. If 5 was next, frames 5 to 8 count as
    // late, 9 is encoded and 10 comes next.
    nextFrame = due + 1;
    send(video.codec(), video.frame(due));
}

void StreamSession::send(AVCodecContext& codec, const AVFrame* frame) {
    encode(codec, frame, *packet, [&](AVPacket& made) {
        if (copy) copy->write(made, codec);
        output.write(made, codec);
    });
}

void StreamSession::sleepUntil(Clock::time_point time) {
    const auto left = time - Clock::now();
    // If the fine timer reports failure, the wait falls to the control, where a stop request can
    // cut it short.
    if (left > Clock::duration::zero() && !timer.sleep(left)) control.sleepUntil(time);
}

}  // namespace vh::video
