#include "media/audio/resampler.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vh::audio {

namespace {

constexpr int taps = 32, tapsBefore = 15, phaseCount = 256;
constexpr int maxWidening = 4;  // of the kernel when a sound is read faster than the output rate
constexpr int tapReach = taps / 2 * maxWidening + 1;
constexpr int windowFrames = sliceFrames * maxWidening + 2 * tapReach + 2;

using Kernel = std::array<float, taps>;

double besselI0(double z) {
    double sum = 1, term = 1;
    for (int m = 1; m < 64; ++m) {
        term *= z / (2 * m) * (z / (2 * m));
        sum += term;
    }
    return sum;
}

// A low-pass at 0.84 of the source's Nyquist frequency under a Kaiser window, x frames from its centre.
double impulse(double x) {
    constexpr double cutoff = 0.84, beta = 8;
    const double t = x / (taps / 2);
    if (std::abs(t) >= 1) return 0;
    const double window = besselI0(beta * std::sqrt(1 - t * t)) / besselI0(beta);
    const double angle = cutoff * std::numbers::pi * x;
    return (x == 0 ? 1 : std::sin(angle) / angle) * cutoff * window;
}

// A kernel for each 256th of a frame. The last is the first again, one tap on, so that every phase has a
// next.
struct SincTable {
    alignas(64) std::array<Kernel, phaseCount + 1> phases;

    SincTable() {
        for (int phase = 0; phase <= phaseCount; ++phase) {
            std::array<double, taps> weights{};
            double sum = 0;
            for (int tap = 0; tap < taps; ++tap)
                sum += weights[tap] = impulse(tap - tapsBefore - static_cast<double>(phase) / phaseCount);
            for (int tap = 0; tap < taps; ++tap) phases[phase][tap] = static_cast<float>(weights[tap] / sum);
        }
    }
};
const SincTable table;

// To the nearest whole number, ties to even: a float of this size has no bits left for a fraction.
float rounded(float value) {
    constexpr float shift = 1.5F * (1 << 23);
    return value + shift - shift;
}

// One channel of the frames from `first` on, with what the filter has to see beyond the two ends.
void gather(const Pcm& pcm, const Cursor& cursor, int channel, std::int64_t first, int count, float* out) {
    const auto frames = static_cast<std::int64_t>(pcm.frames());
    const std::int16_t* const samples = pcm.samples.data() + channel;
    if (first >= 0 && first + count <= frames) {
        for (int i = 0; i < count; ++i) out[i] = samples[(first + i) * pcm.channels];
        return;
    }
    for (int i = 0; i < count; ++i) {
        std::int64_t frame = first + i;
        if (cursor.loop && (frame >= frames || cursor.wrapped)) frame = (frame % frames + frames) % frames;
        out[i] = frame >= 0 && frame < frames ? samples[frame * pcm.channels] : 0;
    }
}

// Four sums side by side, which the compiler makes one vector.
float dot(const Kernel& weights, const float* samples) {
    std::array<float, 4> sums{};
#pragma GCC unroll 8
    for (int tap = 0; tap < taps; tap += 4)
        for (int lane = 0; lane < 4; ++lane) sums[lane] += weights[tap + lane] * samples[tap + lane];
    return (sums[0] + sums[2]) + (sums[1] + sums[3]);
}

// The sound a fraction of a frame after `centre`, when it is read slower than the output rate.
float stretchedAt(const float* centre, std::uint32_t fraction) {
    constexpr std::uint32_t phaseStep = 1 << 24;
    const Kernel& lower = table.phases[fraction / phaseStep];
    // Sounds of half or a quarter of the output rate, which are nearly all, always hit a phase.
    if (fraction % phaseStep == 0) return dot(lower, centre - tapsBefore);
    const Kernel& upper = table.phases[fraction / phaseStep + 1];
    const float blend = static_cast<float>(fraction % phaseStep) / phaseStep;
    Kernel weights;
    for (int tap = 0; tap < taps; ++tap) weights[tap] = lower[tap] + (upper[tap] - lower[tap]) * blend;
    return dot(weights, centre - tapsBefore);
}

// The same when it is read faster: the kernel is widened to take out what the output could not carry.
float squeezedAt(const float* centre, std::uint32_t fractionBits, double widening) {
    const double fraction = fractionBits / static_cast<double>(Cursor::oneFrame);
    const double reach = taps / 2 * widening;
    float sum = 0, weights = 0;
    for (auto k = static_cast<int>(std::floor(fraction - reach)) + 1; k < reach + fraction; ++k) {
        const double u = (k - fraction) / widening + taps / 2;
        if (u <= 0 || u >= taps) continue;
        const auto tap = static_cast<int>(u);
        const double phase = (1 - (u - tap)) * phaseCount;
        const int row = std::min(static_cast<int>(phase), phaseCount - 1);
        const float lower = table.phases[row][tap], upper = table.phases[row + 1][tap];
        const float weight = lower + (upper - lower) * static_cast<float>(phase - row);
        sum += weight * centre[k];
        weights += weight;
    }
    return weights != 0 ? sum / weights : 0;
}

// `count` frames of one channel, none of which lies past the end of the sound.
void resampleStretch(const Pcm& pcm, const Cursor& cursor, int channel, int count, float* out) {
    const auto first = static_cast<std::int64_t>(cursor.pos >> 32);
    if (cursor.step == Cursor::oneFrame) return gather(pcm, cursor, channel, first, count, out);

    const bool stretched = cursor.step < Cursor::oneFrame;
    const int reach = stretched ? taps / 2 : tapReach;
    std::uint64_t pos = cursor.pos % Cursor::oneFrame;
    const auto spanned = static_cast<int>((pos + cursor.step * static_cast<unsigned>(count - 1)) >> 32) + 1;
    std::array<float, windowFrames> window;
    gather(pcm, cursor, channel, first - reach, spanned + 2 * reach, window.data());

    const float* const origin = window.data() + reach;
    const std::uint64_t step = cursor.step;
    if (stretched) {
        for (int i = 0; i < count; ++i, pos += step)
            out[i] = rounded(stretchedAt(origin + (pos >> 32), static_cast<std::uint32_t>(pos)));
    } else {
        const double widening = static_cast<double>(step) / Cursor::oneFrame;
        for (int i = 0; i < count; ++i, pos += step)
            out[i] = rounded(squeezedAt(origin + (pos >> 32), static_cast<std::uint32_t>(pos), widening));
    }
}

}  // namespace

Cursor Cursor::start(const Pcm& pcm, float speed, bool loop) {
    const double step = std::clamp<double>(speed, 0.25, maxWidening) * pcm.rate / outputRate;
    return {.step = static_cast<std::uint64_t>(std::min<double>(step, maxWidening) * oneFrame + 0.5),
            .loop = loop};
}

void resample(const Pcm& pcm, Cursor& cursor, int frames, ChannelSlices& out) {
    const std::uint64_t end = pcm.frames() * Cursor::oneFrame;
    int done = 0;
    while (done < frames && !cursor.ended(pcm)) {
        if (cursor.pos >= end) {
            cursor.pos %= end;
            cursor.wrapped = true;
        }
        const std::uint64_t untilEnd = (end - cursor.pos + cursor.step - 1) / cursor.step;
        const auto count = static_cast<int>(std::min<std::uint64_t>(untilEnd, frames - done));
        for (int channel = 0; channel < pcm.channels; ++channel)
            resampleStretch(pcm, cursor, channel, count, out[channel].data() + done);
        cursor.pos += cursor.step * static_cast<unsigned>(count);
        done += count;
    }
    for (int channel = 0; channel < pcm.channels; ++channel)
        std::fill(out[channel].begin() + done, out[channel].end(), 0.0F);
}

Slice weightedSum(const ChannelSlices& slices, const Gains& gains, int channels) {
    Slice sum{};
    for (int channel = 0; channel < channels; ++channel)
        if (const float gain = gains[channel]; gain != 0)
            for (int i = 0; i < sliceFrames; ++i) sum[i] += gain * slices[channel][i];
    return sum;
}

}  // namespace vh::audio
