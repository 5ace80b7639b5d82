#pragma once

#include "media/audio/pcm.h"

#include <span>

// The three compressed formats of music files, each through its library. Use music::decode.
namespace vh::music {

// Collects what a decoder puts out. It trusts no length of a header: its first room goes by the size of
// the file.
class TrackSink {
  public:
    explicit TrackSink(std::size_t fileBytes);

    // Takes whole frames. False tells the decoder to stop: the format is unplayable or not that of the first
    // frames, or the track has grown too long.
    bool append(std::span<const std::int16_t> samples, std::int64_t channels, std::int64_t rate);

    bool empty() const { return track.samples.empty(); }
    bool overflowed() const { return tooLong; }
    audio::Pcm take() { return std::move(track); }

  private:
    audio::Pcm track;
    bool tooLong = false;
};

// Each decodes as far as the file is sound.
void decodeMp3(ByteView file, TrackSink& sink);
void decodeFlac(ByteView file, TrackSink& sink);
void decodeVorbis(ByteView file, TrackSink& sink);

}  // namespace vh::music
