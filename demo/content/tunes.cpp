#include "demo/content/tunes.h"

#include "demo/parallel.h"
#include "demo/writers/wav.h"

#include <array>

// A tune is a key, a pace and eight chords; rules make the rest. The melody is one motif of two bars that
// follows the chords and is answered by another. Nothing is bright or sudden, because it will be heard a
// hundred times.
namespace vh::demo {
namespace {

using enum Wave;

using Scale = std::array<int, 7>;  // semitones above the key note
constexpr Scale major{0, 2, 4, 5, 7, 9, 11}, dorian{0, 2, 3, 5, 7, 9, 10}, minor{0, 2, 3, 5, 7, 8, 10};

constexpr int rest = 99, eighthsABar = 8;
// Two bars of eighths, in steps of the scale above the root of the bar's chord. Even steps lie in the chord.
using Motif = std::array<int, 2 * eighthsABar>;

struct Tune {
    int track;
    double keyNote;  // Hz, in the octave of the bass
    Scale scale;
    double beatsAMinute;
    int bars;
    bool battle;
    std::array<int, 8> chords;  // the root of each bar, as a step of the scale
    Motif call, answer;
};

// clang-format off
constexpr int o = rest;
constexpr Tune tunes[] = {
    {1, 73.42, minor, 112, 16, true, {0, 0, 5, 6, 0, 0, 3, 4},
     {4, o, o, 2, 4, o, 7, o,  6, o, 4, o, 2, o, o, o}, {2, o, o, 3, 4, o, 2, o,  0, o, o, o, o, o, o, o}},
    {2, 82.41, dorian, 120, 16, true, {0, 0, 3, 3, 2, 6, 0, 0},
     {0, o, 2, 4, o, o, 2, o,  4, o, 6, 7, o, o, o, o}, {7, o, 4, o, 2, o, 4, 3,  2, o, o, o, 0, o, o, o}},
    {3, 65.41, minor, 104, 16, true, {0, 5, 2, 6, 0, 5, 3, 4},
     {7, o, o, o, 4, o, 6, 7,  4, o, o, 2, o, o, o, o}, {4, o, 2, o, 4, 5, 4, o,  2, o, o, o, o, o, o, o}},
    {4, 55.00, minor, 108, 16, true, {0, 3, 0, 4, 5, 3, 6, 0},
     {0, o, o, 4, o, o, 2, o,  7, o, o, 6, 4, o, o, o}, {4, o, o, 2, o, o, 1, o,  0, o, o, o, 4, o, o, o}},
    {5, 73.42, dorian, 126, 20, true, {0, 0, 6, 6, 3, 3, 4, 0},
     {4, 4, o, 7, o, 6, 4, o,  2, o, 4, o, o, o, o, o}, {7, o, 6, 4, o, 2, 4, o,  0, o, o, 2, 0, o, o, o}},
    {6, 61.74, minor, 96, 14, true, {0, 6, 5, 4, 0, 6, 3, 4},
     {7, o, o, o, 9, o, 7, o,  6, o, o, o, 4, o, o, o}, {4, o, o, 6, o, o, 4, 2,  4, o, o, o, o, o, o, o}},
    {7, 98.00, dorian, 116, 18, true, {0, 3, 6, 2, 0, 3, 4, 0},
     {2, o, 4, o, 2, o, 0, o,  4, o, o, 6, 4, o, o, o}, {0, o, 2, 4, 6, o, 4, o,  7, o, o, o, o, o, o, o}},
    {8, 87.31, major, 84, 12, false, {0, 4, 5, 3, 0, 2, 3, 4},
     {2, o, o, o, 4, o, o, 3,  2, o, o, o, o, o, o, o}, {4, o, o, 2, o, o, 0, o,  2, o, o, o, o, o, o, o}},
    {9, 73.42, dorian, 80, 12, false, {0, 3, 0, 6, 2, 3, 4, 0},
     {4, o, o, o, o, o, 7, o,  4, o, 2, o, o, o, o, o}, {2, o, o, 4, o, o, 2, 1,  0, o, o, o, o, o, o, o}},
    {10, 98.00, major, 88, 12, false, {0, 2, 3, 0, 5, 1, 3, 4},
     {0, o, 2, o, 4, o, o, o,  2, o, o, o, o, o, 0, o}, {4, o, o, o, 2, o, 1, o,  0, o, o, o, o, o, o, o}},
    {11, 65.41, major, 76, 12, false, {0, 5, 3, 4, 2, 5, 1, 4},
     {4, o, o, 2, o, o, 4, o,  7, o, o, o, 6, o, o, o}, {4, o, o, o, 2, o, o, o,  0, o, o, 1, 2, o, o, o}},
    {12, 82.41, minor, 72, 10, false, {0, 5, 0, 2, 3, 6, 5, 4},
     {0, o, o, o, 4, o, o, o,  2, o, o, 3, 4, o, o, o}, {7, o, o, o, 4, o, o, o,  2, o, 1, o, 0, o, o, o}},
    {13, 98.00, dorian, 92, 14, false, {0, 3, 0, 3, 6, 2, 3, 0},
     {4, o, 2, o, o, o, 4, 5,  4, o, o, o, 2, o, o, o}, {0, o, 2, o, 4, o, 2, o,  o, o, 0, o, o, o, o, o}},
    {14, 73.42, major, 80, 12, false, {0, 1, 4, 0, 5, 3, 4, 0},
     {2, o, o, 4, o, o, 6, o,  7, o, o, o, 4, o, o, o}, {6, o, o, 4, o, o, 2, o,  4, o, o, o, o, o, o, o}},
    {15, 61.74, dorian, 66, 10, false, {0, 6, 3, 0, 5, 6, 3, 0},
     {7, o, o, o, o, o, 6, o,  4, o, o, o, o, o, o, o}, {2, o, o, o, 4, o, o, o,  0, o, o, o, o, o, o, o}},
    {16, 87.31, major, 96, 14, false, {0, 3, 4, 3, 0, 5, 3, 4},
     {4, o, 4, o, 2, o, 4, o,  6, o, o, o, 4, o, o, o}, {2, o, 2, o, 4, o, 2, o,  0, o, o, o, o, o, o, o}},
};
// clang-format on

class Arranger {
  public:
    explicit Arranger(const Tune& arranged) : tune(arranged), eighth(30 / arranged.beatsAMinute) {}

    std::vector<double> play() {
        constexpr double ringOut = 2.5;  // seconds
        for (bar = 0; bar < tune.bars; ++bar) {
            // The last bar comes home.
            root = bar == tune.bars - 1 ? 0 : tune.chords[static_cast<std::size_t>(bar) % tune.chords.size()];
            addChord();
            addBass();
            if (bar == tune.bars - 1) break;
            addRipple();
            if (bar >= 2) addMelody();
            if (tune.battle) addDrums();
        }
        std::vector<double> samples =
            mix(tones, tune.bars * eighthsABar * eighth + ringOut, SoundForm{}.rate);
        addRoom(samples);
        return samples;
    }

  private:
    double timeOf(int eighths) const { return (bar * eighthsABar + eighths) * eighth; }

    // By products alone, which give the same bytes on every machine.
    double pitchOf(int step) const {
        double hertz = tune.keyNote;
        const int semitones = step / 7 * 12 + tune.scale[static_cast<std::size_t>(step % 7)];
        for (int i = 0; i < semitones; ++i) hertz *= 1.0594630943592953;
        return hertz;
    }

    // A note rings until it has faded, so none ends with a click.
    void note(Wave wave, double start, double hertz, double fade, double level, double lowPass,
              double swell = 0) {
        tones.push_back({wave, start, 5 * fade, hertz, hertz, fade, level, lowPass, swell});
    }

    // Every note of the chord is taken within one octave, so that the voices move by small steps.
    void addChord() {
        const double length = eighthsABar * eighth;
        for (const int third : {0, 2, 4})
            for (const double detune : {0.998, 1.002}) {
                const double hertz = pitchOf(7 + (root + third) % 7) * detune;
                tones.push_back(
                    {Triangle, timeOf(0), length * 1.3, hertz, hertz, 2 * length, 0.1, 700, length * 0.3});
            }
    }

    void addBass() {
        const double hertz = pitchOf(root) / (root > 4 ? 2 : 1);
        if (!tune.battle || bar == tune.bars - 1)
            return note(Triangle, timeOf(0), hertz, 3 * eighth, 0.45, 300, 0.03);
        for (const int at : {0, 2, 3, 4, 6, 7})
            note(Saw, timeOf(at), hertz, 0.6 * eighth, at % 4 == 0 ? 0.5 : 0.3, 320);
    }

    // The chord, broken and plucked, each tune in its own way.
    void addRipple() {
        constexpr std::array<int, eighthsABar> figures[] = {
            {0, 4, 7, 4, 2, 4, 7, 4}, {7, 4, 2, 0, 7, 4, 2, 4}, {0, 7, 4, 9, 7, 4, 2, 7}};
        const auto& figure = figures[static_cast<std::size_t>(tune.track) % std::size(figures)];
        for (int at = 0; at < eighthsABar; ++at)
            note(Triangle, timeOf(at), pitchOf(7 + root + figure[static_cast<std::size_t>(at)]), 1.1 * eighth,
                 at % 4 == 0 ? 0.16 : 0.11, 1400);
    }

    void addMelody() {
        const Motif& motif = bar / 2 % 2 != 0 ? tune.call : tune.answer;
        const int base = 14 + root - (root > 3 ? 7 : 0);
        for (int at = 0; at < eighthsABar; ++at) {
            const int step = motif[static_cast<std::size_t>(bar % 2 * eighthsABar + at)];
            if (step == rest) continue;
            const double hertz = pitchOf(base + step);
            note(tune.battle ? Saw : Sine, timeOf(at), hertz, 2 * eighth, tune.battle ? 0.24 : 0.34, 1100,
                 0.015);
            note(Sine, timeOf(at), 2 * hertz, eighth, 0.07, 0);
        }
    }

    void addDrums() {
        for (const int at : {0, 3, 4}) tones.push_back({Sine, timeOf(at), 0.25, 95, 38, 0.07, 0.6});
        if (bar < 2) return;
        for (const int at : {2, 6}) note(Noise, timeOf(at), 0, 0.05, 0.35, 1800);
        for (const int at : {1, 3, 5, 7}) note(Noise, timeOf(at), 0, 0.015, 0.09, 0);
        if (bar % 4 == 3)
            for (const int at : {5, 6, 7})
                tones.push_back({Sine, timeOf(at), 0.3, 250.0 - 20 * at, 70, 0.08, 0.35});
    }

    // Dull echoes a dotted quaver apart, and a level that leaves room for the guns.
    void addRoom(std::vector<double>& samples) const {
        const auto delay = static_cast<std::size_t>(1.5 * eighth * SoundForm{}.rate);
        const double echo = tune.battle ? 0.15 : 0.3;
        double dulled = 0;
        for (std::size_t i = 0; i < samples.size(); ++i) {
            if (i >= delay) dulled += 0.25 * (samples[i - delay] - dulled);
            const double end = std::min(1.0, static_cast<double>(samples.size() - i) / SoundForm{}.rate);
            samples[i] = (0.4 * samples[i] + echo * dulled) * end;
        }
    }

    const Tune& tune;
    const double eighth;  // seconds
    std::vector<Tone> tones;
    int bar = 0, root = 0;
};

}  // namespace

void addTunes(Files& files) {
    std::vector<Bytes> written = onAllProcessors(
        std::size(tunes), [](std::size_t i) { return writeWav(Arranger(tunes[i]).play(), {}); });
    // The name says nothing of the content, and the files count from 2.
    for (std::size_t i = 0; i < written.size(); ++i)
        files["Music/" + std::to_string(tunes[i].track + 1) + ".mp3"] = std::move(written[i]);
}

}  // namespace vh::demo
