/*
 * Turns a list of tones into samples and samples into the bytes of a wave file. `mix` lets
 * `addTone` add each tone onto one shared buffer, then scales the whole buffer once, so levels
 * count only relative to each other. `writeWav` expects samples from -1 to 1, which `mix`
 * provides, and copies them into the file.
 */
#include "demo/writers/wav.h"

#include "demo/writers/writers.h"

#include <algorithm>

namespace vh::demo {
namespace {

constexpr double peak = 0.7;

// A sine of plain products, equal on every machine. `phase` counts turns, from 0 up to 1.
double sine(double phase) {
    // Starts a quarter turn ahead, because the fold below begins at -1: phase 0 becomes 0.25 and
    // gives x = 0, phase 0.25 becomes 0.5 and gives x = 1.
    phase += phase < 0.75 ? 0.25 : -0.75;
    const double x = phase < 0.5 ? 4 * phase - 1 : 3 - 4 * phase;  // -1 to 1 and back
    const double x2 = x * x;
    return x * (1.5707903 + x2 * (-0.6458859 + x2 * (0.0794343 - x2 * 0.0043334)));
}

void addTone(std::vector<double>& samples, const Tone& tone, int rate) {
    const std::size_t first = static_cast<std::size_t>(tone.start * rate);
    // Cuts the tone at the end of the buffer. One that starts beyond it gets a count of 0, so
    // `first` is never used as an index.
    const std::size_t count = std::min(static_cast<std::size_t>(tone.length * rate),
                                       samples.size() - std::min(first, samples.size()));
    const double edge = std::max(tone.swell, 0.002) * rate;  // a tone that starts or ends at once would click
    // The factor for one sample. With a fade of 0.05 at 22050 Hz it is about 0.99909, which leaves
    // roughly 0.37 of the volume after 1102 samples.
    const double decay = tone.fade > 0 ? 1 - 1 / (tone.fade * rate) : 1;
    const double turn = 6.2831853 * tone.lowPass / rate;
    // The share of the remaining distance that `filtered` covers per sample: 1000 Hz at a rate of
    // 22050 gives about 0.22, while 1 passes the wave through unchanged.
    const double follow = tone.lowPass > 0 ? turn / (1 + turn) : 1;

    double phase = 0, volume = tone.level, filtered = 0;
    std::uint32_t noise = 0x9E3779B9;
    for (std::size_t i = 0; i < count; ++i) {
        double value = 0;
        switch (tone.wave) {
            case Wave::Sine:
                value = sine(phase);
                break;
            case Wave::Triangle:
                value = phase < 0.5 ? 4 * phase - 1 : 3 - 4 * phase;
                break;
            case Wave::Saw:
                value = 2 * phase - 1;
                break;
            case Wave::Noise:
                noise = noise * 1664525 + 1013904223;
                // The upper 24 bits, scaled to lie from -1 to just below 1.
                value = static_cast<double>(noise >> 8) / 8388608 - 1;
                break;
        }
        filtered += follow * (value - filtered);
        double gain = volume;
        if (tone.fade > 0)
            gain *= std::min({1.0, static_cast<double>(i) / edge, static_cast<double>(count - i) / edge});
        samples[first + i] += gain * filtered;
        volume *= decay;
        phase +=
            (tone.from + (tone.to - tone.from) * static_cast<double>(i) / static_cast<double>(count)) / rate;
        phase -= static_cast<std::int64_t>(phase);
    }
}

}  // namespace

std::vector<double> mix(std::span<const Tone> tones, double seconds, int rate) {
    std::vector<double> samples(static_cast<std::size_t>(seconds * rate + 0.5));
    for (const Tone& tone : tones) addTone(samples, tone, rate);
    double loudest = 0;
    for (double value : samples) loudest = std::max({loudest, value, -value});
    // Silence stays as it is, since there is nothing to divide by.
    if (loudest > 0)
        for (double& value : samples) value *= peak / loudest;
    return samples;
}

Bytes writeWav(std::span<const double> samples, const SoundForm& form) {
    const int frame = form.channels * form.bits / 8;
    const std::size_t size = samples.size() * static_cast<std::size_t>(frame);
    Writer out;
    out.text("RIFF");
    // Counts all that follows these first eight bytes: three mono samples of 8 bits give 36 + 3 +
    // 1 = 40 in a file of 48.
    out.u32(36 + size + size % 2);
    out.text("WAVEfmt ");
    out.u32(16);
    out.u16(1);
    out.u16(form.channels);
    out.u32(form.rate);
    out.u32(form.rate * frame);
    out.u16(frame);
    out.u16(form.bits);
    out.text("data");
    out.u32(size);
    // Every channel gets the same value. Eight bits are unsigned around 128, so -1, 0 and 1 become
    // 1, 128 and 255; wider samples are signed and take two bytes.
    for (double value : samples)
        for (int channel = 0; channel < form.channels; ++channel)
            if (form.bits == 8) out.u8(static_cast<int>(128.5 + 127 * value));
            else out.u16(static_cast<int>(32767 * value));
    if (size % 2 != 0) out.u8(0);  // chunks end on even places
    return std::move(out.bytes);
}

}  // namespace vh::demo
