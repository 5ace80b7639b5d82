#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

// Decoded sound. Its files come from strangers, so rates and sizes are bounded before room is made for them.
namespace vh::audio {

inline constexpr int fullLevel = 256;     // levels go from 0 to this
inline constexpr int outputRate = 44100;  // of every mixer and of every tap
inline constexpr int lowestRate = 1000, highestRate = 384000;
inline constexpr std::uint64_t maxSoundBytes = 32 << 20;  // as a file and as samples
inline constexpr std::uint64_t maxTrackBytes = 256 << 20;

struct Pcm {
    std::vector<std::int16_t> samples;  // frame after frame, `channels` in each
    int rate = outputRate;
    int channels = 1;
    float gain = 1;  // what would bring it to the level of other sounds; see evenLevelGain

    std::size_t frames() const { return samples.size() / static_cast<std::size_t>(channels); }
};

// Hears all that a player puts out, on the audio thread, at outputRate. It must neither wait nor keep the
// pointer.
using AudioTap = void (*)(void* user, const std::int16_t* samples, int frames, int channels);

bool playableFormat(std::int64_t channels, std::int64_t rate);

// A WAV file of any sample format, at its own rate and with its own channels. On failure `error`, if given,
// receives the reason.
std::optional<Pcm> readWav(ByteView file, std::string* error = nullptr,
                           std::uint64_t maxBytes = maxSoundBytes);

// Brings the sound to that rate and number of channels. False, with the sound unchanged, when SDL cannot or
// the result would pass `maxBytes`.
bool convert(Pcm& pcm, int rate, int channels, std::uint64_t maxBytes = maxSoundBytes);

// Brings the samples from full level to this one.
void applyLevel(std::span<std::int16_t> samples, int level);

// The factor, at least 1, that raises the loudest 200 ms to -15 dB: by at most 10 dB, and never so far that
// the peak passes 95 % of full scale.
float evenLevelGain(const Pcm& pcm);
// The largest magnitude of a sample, 0 to 32768.
int peakOf(const Pcm& pcm);

}  // namespace vh::audio
