/*
 * Wraps Opus for single frames of mono speech. A codec that could not be created leaves a null
 * handle, which the methods check: encoding then gives empty packets, and decoding gives silence
 * and false. The three ways to decode meet in one function, which accepts nothing but a whole
 * frame.
 */
#include "media/voice/codec.h"

#include <opus.h>

namespace vh::voice {
namespace {

constexpr int bitsPerSecond = 24000, complexity = 5, expectedLossPercent = 5;

// Bounds what reaches the decoder. An unfit packet means silence in decode, but in decodeFec it
// leads to concealment.
bool isPacket(ByteView bytes) { return !bytes.empty() && bytes.size() <= largestPacket; }

}  // namespace

void FreeCodec::operator()(OpusEncoder* encoder) const { opus_encoder_destroy(encoder); }
void FreeCodec::operator()(OpusDecoder* decoder) const { opus_decoder_destroy(decoder); }

Encoder::Encoder() : handle(opus_encoder_create(rate, 1, OPUS_APPLICATION_VOIP, nullptr)) {
    OpusEncoder* const encoder = handle.get();
    if (!encoder) return;
    opus_encoder_ctl(encoder, OPUS_SET_BITRATE(bitsPerSecond));
    opus_encoder_ctl(encoder, OPUS_SET_VBR(1));
    opus_encoder_ctl(encoder, OPUS_SET_SIGNAL(OPUS_SIGNAL_VOICE));
    opus_encoder_ctl(encoder, OPUS_SET_COMPLEXITY(complexity));
    opus_encoder_ctl(encoder, OPUS_SET_INBAND_FEC(1));
    // Opus spends bits on the copy of the previous frame only if it expects loss, so the line
    // above needs this one.
    opus_encoder_ctl(encoder, OPUS_SET_PACKET_LOSS_PERC(expectedLossPercent));
    opus_encoder_ctl(encoder, OPUS_SET_DTX(0));
}

Bytes Encoder::encode(const Samples& samples) {
    if (!handle) return {};
    Bytes packet(largestPacket);
    const int size =
        opus_encode_float(handle.get(), samples.data(), frameSamples, packet.data(), largestPacket);
    // Opus reports errors as negative numbers, which become an empty packet here.
    packet.resize(size > 0 ? size : 0);
    return packet;
}

void Encoder::reset() {
    if (handle) opus_encoder_ctl(handle.get(), OPUS_RESET_STATE);
}

Decoder::Decoder() : handle(opus_decoder_create(rate, 1, nullptr)) {}

bool Decoder::decode(ByteView packet, Samples& out) {
    if (isPacket(packet)) return run(packet, Source::OwnFrame, out);
    out.fill(0);
    return false;
}

bool Decoder::decodeFec(ByteView nextPacket, Samples& out) {
    return isPacket(nextPacket) ? run(nextPacket, Source::FrameBefore, out) : conceal(out);
}

bool Decoder::run(ByteView packet, Source source, Samples& out) {
    // An empty packet asks Opus to conceal a loss, and the last argument asks for the frame
    // before. A packet of 10 ms yields 480 samples, not 960, and so counts as failed.
    const bool whole =
        handle && opus_decode_float(handle.get(), packet.data(), static_cast<opus_int32>(packet.size()),
                                    out.data(), frameSamples, source == Source::FrameBefore) == frameSamples;
    if (!whole) out.fill(0);
    return whole;
}

void Decoder::reset() {
    if (handle) opus_decoder_ctl(handle.get(), OPUS_RESET_STATE);
}

}  // namespace vh::voice
