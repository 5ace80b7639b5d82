#pragma once

#include "media/audio/pcm.h"
#include "media/audio/speakers.h"

#include <array>
#include <cstdint>

// Reads a sound at any speed up to four times the output rate, through a windowed sinc filter.
namespace vh::audio {

// Mixing goes in slices of at most this many frames. So all its buffers have a fixed size whatever block a
// device asks for, and its loops have a length that the compiler knows.
inline constexpr int sliceFrames = 128;
using Slice = std::array<float, sliceFrames>;
using ChannelSlices = std::array<Slice, maxChannels>;

// A place in a sound and the speed at which it moves, both in frames as 32.32 fixed point.
struct Cursor {
    static constexpr std::uint64_t oneFrame = std::uint64_t{1} << 32;

    std::uint64_t pos = 0;
    std::uint64_t step = oneFrame;  // for each output frame
    bool loop = false;
    bool wrapped = false;  // only then does a loop's end lie before its start

    // At the start of the sound, playing it at that multiple of its own speed, which is clamped to 0.25 to 4.
    static Cursor start(const Pcm& pcm, float speed, bool loop);
    bool ended(const Pcm& pcm) const { return pcm.samples.empty() || (!loop && pos >> 32 >= pcm.frames()); }
};

// Writes the next `frames` frames of each channel as whole numbers and moves the cursor on. Past the end of
// the sound, and in the rest of each slice, there is silence.
void resample(const Pcm& pcm, Cursor& cursor, int frames, ChannelSlices& out);

// The sum of the first `channels` slices, each with its gain.
Slice weightedSum(const ChannelSlices& slices, const Gains& gains, int channels);

}  // namespace vh::audio
