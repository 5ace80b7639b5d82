/*
 * Renders two tunes sample by sample. Small functions each compute one hit of an instrument as a
 * clip of floats, a Studio adds the clips to a ten-second canvas at their times, and its master
 * step scales the sum and clips it softly to 16 bits. The build functions walk a table of bars and
 * place the instruments of each. Noise is drawn from one generator with a fixed seed per tune, so
 * the order in which noisy instruments are rendered is part of the result: moving one such call
 * changes the noise of those after it.
 */
#include "media/audio/emote_tunes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>

namespace vh::audio {

namespace {

constexpr int rate = 11025, tuneSamples = 10 * rate;
constexpr double radiansAHertz = 6.2831854820251465 / rate;  // in one sample

using Clip = std::vector<float>;

// One period for each whole turn, between -1 and 1: 0.25 turns give 0.5, and 0.75 turns give -0.5.
float saw(float turns) { return 2 * (turns - std::floor(turns + 0.5F)); }
float decay(float speed, float t) { return std::exp(-speed * t); }
// Limits the top only; a negative value passes through. The fades at the end of the lead notes
// therefore need clips that end before their ramp crosses zero: discoLead's last sample is at
// 0.4499 s, just short of 0.45.
float ramp(float value) { return std::min(value, 1.0F); }

// `sample` is called for each time from the clip's start, in order, and may keep a state.
Clip clipOf(int length, auto sample) {
    Clip clip(static_cast<std::size_t>(length));
    for (int n = 0; n < length; ++n) clip[n] = sample(static_cast<float>(n) / rate);
    return clip;
}

float peakOf(const Clip& clip) {
    // Not zero, because callers divide by the peak, and a silent clip would make that a division
    // by zero.
    float peak = 1e-6F;
    for (const float value : clip) peak = std::max(peak, std::abs(value));
    return peak;
}

// The mean of the samples from `first` to `last`, as far as the clip has them.
float meanOver(const Clip& clip, int first, int last) {
    // Near an edge the window shrinks, and the divisor with it: from -3 to 2 becomes 0 to 2,
    // divided by 3. The window must overlap the clip, or nothing is left to divide by.
    first = std::max(first, 0);
    last = std::min(last, static_cast<int>(clip.size()) - 1);
    float sum = 0;
    for (int n = first; n <= last; ++n) sum += clip[n];
    return sum / static_cast<float>(last - first + 1);
}

class Studio {
  public:
    explicit Studio(std::uint32_t seed) : random(seed) {}

    // Spreads the 32 random bits over -1 to 1: 0 gives -1, and 2^31 gives 0. Every call moves the
    // generator on.
    float noise() { return static_cast<float>(random()) * 0x1p-32F * 2 - 1; }

    // The start is cut to a whole sample, so 0.25 s is sample 2756. What would ring on past the
    // end of the canvas is dropped.
    void place(float seconds, const Clip& clip) {
        const auto start = static_cast<std::size_t>(seconds * rate);
        for (std::size_t n = 0; n < clip.size() && start + n < canvas.size(); ++n)
            canvas[start + n] += clip[n];
    }

    // Drives the loudest sample that far into a soft clipper.
    Pcm master(float drive, float level) const {
        // With a drive of 1.4 the loudest sample becomes tanh(1.4), about 0.89, and a level of 0.9
        // brings that to 0.80 of full scale. Since tanh stays within 1, a level up to 1 cannot
        // overflow 16 bits.
        const float gain = drive / peakOf(canvas);
        Pcm pcm{{}, rate, 1};
        for (const float value : canvas)
            pcm.samples.push_back(static_cast<std::int16_t>(std::tanh(value * gain) * level * 32767));
        return pcm;
    }

  private:
    std::mt19937 random;
    Clip canvas = Clip(tuneSamples);
};

// A sine whose pitch falls from rest + sweep to rest.
Clip kick(int length, float rest, float sweep, float sweepSpeed, float fadeSpeed) {
    return clipOf(length, [=, phase = 0.0](float t) mutable {
        // The phase is summed step by step because the pitch changes; a sine of pitch times time
        // would bend wrongly. With rest 46 and sweep 110 the pitch starts at 156 Hz and sinks
        // towards 46.
        phase += (decay(sweepSpeed, t) * sweep + rest) * radiansAHertz;
        return static_cast<float>(std::sin(phase) * decay(fadeSpeed, t));
    });
}

// Three bursts 10 ms apart over a body of noise.
Clip clap(Studio& studio) {
    Clip clip = clipOf(2425, [&, n = 0](float t) mutable {
        float envelope = 0.6F * decay(22, t);
        for (const int burst : {0, 110, 220})
            if (n >= burst) envelope += decay(90, static_cast<float>(n - burst) / rate);
        ++n;
        return studio.noise() * envelope;
    });
    // The bursts overlap, so the envelope passes 1: at sample 220 it is about 0.39 + 0.17 + 0.41 +
    // 1 = 1.96. Scaling the peak to 0.5 makes the loudness independent of that and of the noise
    // drawn.
    const float gain = 0.5F / peakOf(clip);
    for (float& value : clip) value *= gain;
    return clip;
}

Clip hiHat(Studio& studio, int length, float gain, float fadeSpeed) {
    // The noise is rendered in full first, because the filter below looks two samples ahead.
    // Subtracting the mean of the neighbours removes the low part and leaves the hiss.
    const Clip hiss = clipOf(length, [&](float) { return studio.noise(); });
    return clipOf(length, [&, n = -1](float t) mutable {
        ++n;
        return (hiss[n] - meanOver(hiss, n - 3, n + 2)) * gain * decay(fadeSpeed, t);
    });
}

Clip discoBass(float hertz) {
    return clipOf(2618, [=, filtered = 0.0F](float t) mutable {
        const float raw = saw(hertz * t) + saw(hertz * 0.5F * t) * 0.5F;
        // A low-pass whose share of each new sample sinks from 0.31 towards 0.06, so the note
        // starts bright and turns dull. The ramp below lasts 5 ms and avoids a click at the start.
        filtered += (raw - filtered) * (decay(12, t) * 0.25F + 0.06F);
        return ramp(200 * t) * 0.55F * filtered * decay(3, t);
    });
}

Clip chordStab(const std::array<float, 3>& notes) {
    constexpr int noiseLength = 3307;
    const Clip raw = clipOf(noiseLength, [&](float t) {
        float sum = 0;
        // Two saws per note, 1.2 Hz apart, beat slowly against each other. Six waves in the sum
        // are why it is divided by 6.
        for (const float hertz : notes) sum += saw((hertz - 0.6F) * t) + saw((hertz + 0.6F) * t);
        return sum / 6;
    });
    return clipOf(noiseLength, [&, n = -1](float t) mutable {
        ++n;
        return ((raw[n] - meanOver(raw, n - 1, n + 1)) * 0.3F + raw[n] * 0.7F) * 0.5F * decay(9, t);
    });
}

Clip discoLead(float hertz) {
    return clipOf(4961, [=, phase = 0.0](float t) mutable {
        // A vibrato of 6 Hz that bends the pitch by 0.6 percent either way.
        phase += (std::sin(t * 37.699112F) * 0.006F + 1) * (hertz * radiansAHertz);
        const auto tone = static_cast<float>(std::sin(2 * phase) * 0.3 + std::sin(phase));
        return tone * 0.28F * ramp(40 * t) * ramp((0.45F - t) * 30);
    });
}

Clip crash(Studio& studio) {
    return clipOf(7717, [&](float t) {
        // Two statements fix which draw comes first; within one expression the compiler could
        // choose the order, and the sound would depend on it.
        const float first = studio.noise();
        const float second = studio.noise();
        return (first - second * 0.5F) * 0.3F * decay(4, t);
    });
}

// Root and fifth, each doubled a little sharp, and the octave, through an overdrive.
Clip powerChord(int length, float root) {
    const float fifth = 1.4983071F * root;
    return clipOf(length, [=, filtered = 0.0F](float t) mutable {
        const float strings = saw(root * t) + saw((root + 0.35F) * t) + saw(fifth * t) +
                              saw((fifth + 0.35F) * t) + 0.7F * saw(2 * root * t);
        filtered += (std::tanh(5.5F * strings) - filtered) * 0.5F;
        return 0.42F * filtered * decay(26, t);
    });
}

Clip metalKick() {
    constexpr float clickSeconds = 0.004F;
    const Clip body = kick(1323, 50, 150, 55, 22);
    return clipOf(1323, [&, n = 0](float t) mutable {
        // The click starts at 0.5 and is gone after 4 ms, about 44 samples.
        return body[n++] + std::max(1 - t / clickSeconds, 0.0F) * 0.5F;
    });
}

Clip snare(Studio& studio) {
    return clipOf(1984, [&, phase = 0.0](float t) mutable {
        phase += 180 * radiansAHertz;
        return (studio.noise() * 0.7F + static_cast<float>(std::sin(phase)) * 0.4F) * decay(26, t);
    });
}

// Degree 7 of the scale is the E above the bass string.
Clip metalLead(int degree) {
    constexpr std::array semitonesFromA{-5, -3, -2, 0, 2, 3, 5};
    // Seven degrees make an octave: degree 9 is 12 - 2 = 10 semitones above 110 Hz, about 196 Hz.
    // A degree must not be negative, since the remainder would then index before the array.
    const float hertz =
        110 * std::pow(2.0F, static_cast<float>(degree / 7 * 12 + semitonesFromA[degree % 7]) / 12);
    return clipOf(8007, [=](float t) {
        const float bent = (std::sin(t * 34.557522F) * 0.012F + 1) * hertz;
        const float tone = std::tanh((saw(t * bent) + saw(bent * 1.006F * t)) * 4);
        return ramp(90 * t) * ramp((0.7263158F - t) * 45) * 0.2F * tone;
    });
}

}  // namespace

Pcm buildDisco() {
    struct Bar {
        float root;  // semitones from A
        std::array<float, 3> chord;
    };
    constexpr Bar aMinor{0, {220.0F, 261.62555F, 329.62756F}}, f{-4, {174.61412F, 220.0F, 261.62555F}},
        c{3, {261.62555F, 329.62756F, 391.99545F}}, g{-2, {195.99771F, 246.94165F, 293.66476F}};
    constexpr float beatSeconds = 0.5F;

    Studio studio(1234567);
    float start = 0;
    // Five bars of four half-second beats fill the ten seconds exactly.
    for (const Bar& bar : {aMinor, f, c, g, aMinor}) {
        const auto eighth = [&](int count) { return start + static_cast<float>(count) * beatSeconds / 2; };
        const float bass = std::pow(2.0F, bar.root / 12) * 110;
        for (const int k : {0, 2, 4, 6}) studio.place(eighth(k), kick(2205, 46, 110, 42, 16));
        for (const int k : {2, 6}) studio.place(eighth(k), clap(studio));
        for (int k = 0; k < 7; ++k) studio.place(eighth(k), hiHat(studio, 496, 0.28F, 70));
        studio.place(eighth(7), hiHat(studio, 3087, 0.22F, 11));
        for (int k = 0; k < 8; ++k) studio.place(eighth(k), discoBass(k % 2 ? 2 * bass : bass));
        for (const int k : {1, 3, 5, 7}) studio.place(eighth(k), chordStab(bar.chord));
        // The notes start 1, 1.33 and 1.66 s into the bar and last 0.45 s, so the third rings
        // about 0.11 s into the next bar. In the last bar the canvas cuts it off.
        for (int note = 0; note < 3; ++note)
            studio.place(start + (static_cast<float>(note) * 0.66F + 2) * beatSeconds,
                         discoLead(bar.chord[note]));
        start += 4 * beatSeconds;
    }
    return studio.master(1.4F, 0.9F);
}

Pcm buildMetal() {
    struct Bar {
        float root;
        std::array<int, 2> lead;  // degrees of the scale
    };
    constexpr float e = 82.40689F, g = 97.99886F, a = 110.0F, c = 130.81277F;
    // Six bars of 1.58 s end at 9.47 s, which leaves about half a second of silence before the
    // tune ends.
    constexpr Bar bars[] = {{e, {7, 9}},   {e, {11, 10}}, {g, {13, 11}},
                            {a, {14, 12}}, {e, {11, 9}},  {c, {7, 9}}};
    constexpr float beatSeconds = 0.39473686F;

    Studio studio(99887766);
    float beatsBefore = 0;
    for (const Bar& bar : bars) {
        const auto beat = [&](int count) {
            return beatsBefore * beatSeconds + static_cast<float>(count) * beatSeconds;
        };
        studio.place(beat(0), crash(studio));
        for (int k = 0; k < 4; ++k)
            for (const float gallop : {0.0F, 0.5F * beatSeconds, 0.75F * beatSeconds}) {
                // The long chord lasts 0.197 s, just under half a beat, and the short one 0.089 s,
                // under a quarter, so each stops before the next stroke.
                studio.place(beat(k) + gallop, powerChord(gallop == 0 ? 2175 : 979, bar.root));
                studio.place(beat(k) + gallop, metalKick());
            }
        for (const int k : {1, 3}) studio.place(beat(k), snare(studio));
        for (const int half : {0, 1})
            for (const int third : {0, 2}) studio.place(beat(2 * half), metalLead(bar.lead[half] + third));
        // Beats are counted and multiplied afresh for every time, where the disco tune adds up
        // seconds.
        beatsBefore += 4;
    }
    return studio.master(1.5F, 0.92F);
}

}  // namespace vh::audio
