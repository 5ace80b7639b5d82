#pragma once

#include "media/audio/pcm.h"

#include <span>

// The three compressed formats of music files, each through its library. Use music::decode.
namespace vh::music {

// Collects what a decoder puts out. It trusts no length of a header: room is made for what has come.
class TrackSink {
  public:
    // Takes whole frames. False tells the decoder to stop: the format is unplayable or not that of the first
    // frames, or the track has grown too long.
    bool append(std::span<const std::int16_t> samples, std::int64_t channels, std::int64_t rate);

    bool empty() const { return total == 0; }
    bool overflowed() const { return tooLong; }
    audio::Pcm take();

  private:
    // Samples wait in blocks, so that a growing track is copied once and not at every doubling.
    std::vector<std::vector<std::int16_t>> blocks;
    std::size_t total = 0;
    int trackChannels = 0, trackRate = 0;
    bool tooLong = false;
};

// Each decodes as far as the file is sound.
void decodeMp3(ByteView file, TrackSink& sink);
void decodeFlac(ByteView file, TrackSink& sink);
void decodeVorbis(ByteView file, TrackSink& sink);

}  // namespace vh::music
