#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <span>
#include <vector>

namespace vh::demo {

enum class Wave : std::uint8_t { Sine, Triangle, Saw, Noise };

// One tone of a sound. Pitch glides evenly from `from` to `to`.
struct Tone {
    Wave wave = Wave::Sine;
    double start = 0, length = 0;  // seconds
    double from = 440, to = 440;   // Hz
    double fade = 0.05;            // seconds to fall to a third; 0 = steady, without attack or release
    double level = 1;
    double lowPass = 0;  // Hz; 0 = none
    double swell = 0;    // seconds in which it comes and goes; 0 = as fast as can be without a click
};

struct SoundForm {
    int rate = 22050;
    int channels = 1;
    int bits = 16;
};

// Mixes the tones and brings the loudest moment to the same level in every sound.
std::vector<double> mix(std::span<const Tone> tones, double seconds, int rate);

Bytes writeWav(std::span<const double> samples, const SoundForm& form);

}  // namespace vh::demo
