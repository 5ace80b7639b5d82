#pragma once

#include <array>
#include <cstdint>
#include <span>

// Which speaker each channel of a frame feeds, and how a frame for one set of speakers is played on another.
namespace vh::audio {

inline constexpr int maxChannels = 8;

enum class Speaker : std::uint8_t {
    Mono,
    FrontLeft,
    FrontRight,
    FrontCenter,
    LowFrequency,
    BackLeft,
    BackRight,
    SideLeft,
    SideRight,
    BackCenter
};

// One gain for each channel.
using Gains = std::array<float, maxChannels>;
// Output channel j is the sum of matrix[j][i] times input channel i.
using Matrix = std::array<Gains, maxChannels>;

// The speakers in the order of their channels. Here and below, counts are clamped to 1 to 8.
std::span<const Speaker> speakersOf(int channels);
// The channel of that speaker, or -1 when there is none.
int speakerIndex(int channels, Speaker speaker);

// Loses no speaker but the subwoofer, and makes no output louder than the loudest input.
Matrix downmixMatrix(int source, int target);
// Returns the matrix for music: mono and stereo fill the room, wider sources are mixed down.
Matrix spreadMatrix(int source, int target);
// The gains of a sound at x (-1 left to 1 right) and y (-1 front to 1 rear).
Gains panGains(int channels, float x, float y);

}  // namespace vh::audio
