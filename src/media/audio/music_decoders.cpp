/*
 * Turns MP3, FLAC and Vorbis files held in memory into interleaved 16-bit samples. A decoder takes
 * compressed bytes from a view that shrinks as it is read, and pushes whole frames into the
 * caller's `TrackSink`, which fixes the format by the first frames and bounds the length. When the
 * sink refuses, decoding stops. Nothing is returned: the sink's content and its overflow flag are
 * the result, so a file damaged halfway can still yield its beginning.
 */
#include "media/audio/music_decoders.h"

#include "media/audio/speakers.h"
#include "platform/large_results.h"

#define OV_EXCLUDE_STATIC_CALLBACKS
#include <FLAC/stream_decoder.h>
#include <algorithm>
#include <bit>
#include <memory>
#include <mpg123.h>
#include <vorbis/vorbisfile.h>

namespace vh::music {

namespace {

constexpr std::size_t mostSamples = audio::maxTrackBytes / sizeof(std::int16_t);
using Chunk = std::array<std::int16_t, 16384>;

// Hands out the next bytes of a file in memory.
std::size_t takeBytes(ByteView& rest, void* out, std::size_t wanted) {
    const std::size_t count = std::min(wanted, rest.size());
    std::copy_n(rest.data(), count, static_cast<std::uint8_t*>(out));
    rest = rest.subspan(count);
    return count;
}

struct FlacJob {
    ByteView rest;
    TrackSink& sink;
    std::vector<std::int16_t> interleaved;

    static FLAC__StreamDecoderReadStatus read(const FLAC__StreamDecoder*, FLAC__byte* out, std::size_t* bytes,
                                              void* job) {
        *bytes = takeBytes(static_cast<FlacJob*>(job)->rest, out, *bytes);
        return *bytes ? FLAC__STREAM_DECODER_READ_STATUS_CONTINUE
                      : FLAC__STREAM_DECODER_READ_STATUS_END_OF_STREAM;
    }

    static FLAC__StreamDecoderWriteStatus write(const FLAC__StreamDecoder*, const FLAC__Frame* frame,
                                                const FLAC__int32* const* planes, void* job) {
        return static_cast<FlacJob*>(job)->append(frame->header, planes)
                   ? FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE
                   : FLAC__STREAM_DECODER_WRITE_STATUS_ABORT;
    }

    // The decoder finds the next frame by itself.
    static void skipDamage(const FLAC__StreamDecoder*, FLAC__StreamDecoderErrorStatus, void*) {}

    bool append(const FLAC__FrameHeader& header, const FLAC__int32* const* planes) {
        const std::size_t channels = header.channels;
        // Moves the top bit of a sample up to bit 31, so that the shift down by 16 brings every
        // width to 16 bits with its sign. A 24-bit 0x123456 goes up by 8 to 0x12345600 and comes
        // down as 0x1234; an 8-bit 0x12 goes up by 24 and becomes 0x1200.
        const unsigned up = 32 - header.bits_per_sample;
        interleaved.resize(header.blocksize * channels);
        for (std::size_t channel = 0; channel < channels; ++channel)
            for (std::size_t i = 0; i < header.blocksize; ++i)
                interleaved[i * channels + channel] =
                    static_cast<std::int16_t>(planes[channel][i] << up >> 16);
        return sink.append(interleaved, header.channels, header.sample_rate);
    }
};

// Vorbis puts the centre second and the subwoofer last. Our layouts of three and five channels have a
// subwoofer where it has a centre, so there the centre goes to the two front speakers.
void toSpeakerOrder(std::span<std::int16_t> samples, std::size_t channels) {
    constexpr int silent = -1;
    // One row for each count from 3 to 8, in which entry i names the Vorbis channel for speaker i.
    // With six channels the right front comes from channel 2, the centre from 1 and the subwoofer
    // from 5.
    constexpr int sourceChannels[][audio::maxChannels] = {{0, 2, silent},        {0, 1, 2, 3},
                                                          {0, 2, silent, 3, 4},  {0, 2, 1, 5, 3, 4},
                                                          {0, 2, 1, 6, 5, 3, 4}, {0, 2, 1, 7, 5, 6, 3, 4}};
    if (channels < 3 || channels > audio::maxChannels) return;
    const int* const source = sourceChannels[channels - 3];
    for (std::size_t at = 0; at < samples.size(); at += channels) {
        // The frame is copied first because the reordering overwrites samples that it has yet to
        // read.
        std::array<std::int16_t, audio::maxChannels> frame{};
        std::copy_n(&samples[at], channels, frame.begin());
        // The weights 10 and 7 add up to the divisor, so the result stays within 16 bits: a left
        // of 1700 and a centre of 850 give (17000 + 5950) / 17 = 1350.
        if (source[2] == silent)
            for (const int front : {0, 2})
                frame[front] = static_cast<std::int16_t>((frame[front] * 10 + frame[1] * 7) / 17);
        for (std::size_t i = 0; i < channels; ++i)
            samples[at + i] = source[i] == silent ? 0 : frame[source[i]];
    }
}

}  // namespace

// Room that is never touched costs nothing, while growing would copy the track and touch twice the memory.
TrackSink::TrackSink(std::size_t fileBytes) {
    constexpr std::size_t samplesAByte = 12;  // down to about 60 kbit/s
    platform::reserveLarge(track.samples, std::min(fileBytes * samplesAByte, mostSamples));
}

// A refusal leaves the samples taken so far as they are. After a change of format they still make
// a playable track, whereas `tooLong` makes `decodeAtOwnRate` discard them.
bool TrackSink::append(std::span<const std::int16_t> samples, std::int64_t channels, std::int64_t rate) {
    if (!audio::playableFormat(channels, rate)) return false;
    // The default rate and channel count of `track` mean nothing until samples are in, hence the
    // test for empty.
    if (!empty() && (channels != track.channels || rate != track.rate)) return false;
    const std::size_t total = track.samples.size() + samples.size();
    tooLong = total > mostSamples;
    if (tooLong) return false;
    // Reached when the file is packed more tightly than the constructor reckoned with. Doubling
    // keeps further copies few.
    if (total > track.samples.capacity())
        platform::reserveLarge(track.samples, std::min(2 * total, mostSamples));
    track.channels = static_cast<int>(channels);
    track.rate = static_cast<int>(rate);
    track.samples.insert(track.samples.end(), samples.begin(), samples.end());
    return true;
}

void decodeMp3(ByteView file, TrackSink& sink) {
    const std::unique_ptr<mpg123_handle, decltype(&mpg123_delete)> decoder(mpg123_new(nullptr, nullptr),
                                                                           mpg123_delete);
    if (!decoder) return;
    mpg123_param(decoder.get(), MPG123_ADD_FLAGS, MPG123_QUIET | MPG123_SKIP_ID3V2, 0);
    mpg123_format_none(decoder.get());
    constexpr long everyRate = 0;
    mpg123_format2(decoder.get(), everyRate, MPG123_MONO | MPG123_STEREO, MPG123_ENC_SIGNED_16);
    if (mpg123_open_feed(decoder.get()) != MPG123_OK) return;

    constexpr std::size_t feedBytes = 1 << 16;
    long rate = 0;
    int channels = 0, encoding = 0;
    for (Chunk chunk;;) {
        std::size_t bytes = 0;
        const int status = mpg123_read(decoder.get(), chunk.data(), sizeof chunk, &bytes);
        // Bytes that arrive together with MPG123_NEW_FORMAT still belong to the old format, so
        // they are appended before the new rate and channel count are fetched.
        if (bytes != 0 && !sink.append({chunk.data(), bytes / sizeof chunk[0]}, channels, rate)) return;
        if (status == MPG123_NEW_FORMAT) {
            mpg123_getformat(decoder.get(), &rate, &channels, &encoding);
        } else if (status == MPG123_NEED_MORE && !file.empty()) {
            const std::size_t count = std::min(feedBytes, file.size());
            if (mpg123_feed(decoder.get(), file.data(), count) != MPG123_OK) return;
            file = file.subspan(count);
        } else if (status != MPG123_OK) {
            return;
        }
    }
}

void decodeFlac(ByteView file, TrackSink& sink) {
    // Declared before the decoder, which keeps its address, so that it is destroyed after it.
    FlacJob job{file, sink, {}};
    const std::unique_ptr<FLAC__StreamDecoder, decltype(&FLAC__stream_decoder_delete)> decoder(
        FLAC__stream_decoder_new(), FLAC__stream_decoder_delete);
    if (decoder && FLAC__stream_decoder_init_stream(decoder.get(), FlacJob::read, nullptr, nullptr, nullptr,
                                                    nullptr, FlacJob::write, nullptr, FlacJob::skipDamage,
                                                    &job) == FLAC__STREAM_DECODER_INIT_STATUS_OK)
        FLAC__stream_decoder_process_until_end_of_stream(decoder.get());
}

void decodeVorbis(ByteView file, TrackSink& sink) {
    ov_callbacks fromMemory{};
    // Like fread, this returns whole items, not bytes. As the other callbacks are null, vorbisfile
    // treats the file as a stream that cannot seek.
    fromMemory.read_func = [](void* out, std::size_t size, std::size_t count, void* rest) {
        return takeBytes(*static_cast<ByteView*>(rest), out, size * count) / size;
    };
    OggVorbis_File stream;
    if (ov_open_callbacks(&file, &stream, nullptr, 0, fromMemory) != 0) return;
    const std::unique_ptr<OggVorbis_File, decltype(&ov_clear)> owner(&stream, ov_clear);

    constexpr int bigEndian = std::endian::native == std::endian::big, signedSamples = 1;
    for (Chunk chunk;;) {
        const long bytes = ov_read(&stream, reinterpret_cast<char*>(chunk.data()), sizeof chunk, bigEndian,
                                   sizeof chunk[0], signedSamples, nullptr);
        // A hole is a gap in the data, after which decoding can go on. Zero is the end, and other
        // negative values are errors.
        if (bytes == OV_HOLE) continue;
        // Asked anew for each chunk, because a chained file may change its format from one link to
        // the next.
        const vorbis_info* const info = ov_info(&stream, -1);
        if (bytes <= 0 || !info) return;
        const std::span samples(chunk.data(), static_cast<std::size_t>(bytes) / sizeof chunk[0]);
        toSpeakerOrder(samples, static_cast<std::size_t>(info->channels));
        if (!sink.append(samples, info->channels, info->rate)) return;
    }
}

}  // namespace vh::music
