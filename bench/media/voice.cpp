// One frame of voice chat in which the player talks and nine others are heard, beside the codec alone.
#include "media/voice/receiver.h"
#include "media/voice/transmitter.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <vector>

namespace vh::voice {
namespace {

constexpr std::size_t talkers = 9, frameCount = 250;

// A vowel whose pitch and loudness wander, so that the codec takes it for speech.
struct Speech {
    // Phase and time run on from frame to frame, so the tone has no break at the borders. One
    // encoder takes the frames in order, because the codec carries state from each frame to the
    // next; packets[i] belongs to frames[i].
    Speech() {
        Encoder encoder;
        double phase = 0, time = 0;
        for (Samples& frame : frames) {
            for (float& sample : frame) {
                time += 1.0 / rate;
                // The pitch swings between 100 and 160 Hz. Summing the phase keeps the wave
                // continuous while the pitch changes.
                phase += (130 + 30 * std::sin(5 * time)) / rate;
                // A sawtooth from -0.5 to 0.5, scaled by 0.1 to 0.7, so samples stay within 0.35
                // of zero.
                sample =
                    static_cast<float>((phase - std::floor(phase) - 0.5) * (0.4 + 0.3 * std::sin(19 * time)));
            }
            packets.push_back(encoder.encode(frame));
        }
    }

    std::vector<Samples> frames{frameCount};
    std::vector<Bytes> packets;
};

void codecAlone(benchmark::State& state) {
    const Speech speech;
    Encoder encoder;
    // Each talker needs a decoder of its own, since a decoder keeps the state of one voice.
    std::vector<Decoder> decoders(talkers);
    Samples heard;
    for (std::size_t frame = 0; auto _ : state) {
        benchmark::DoNotOptimize(encoder.encode(speech.frames[frame % frameCount]));
        for (Decoder& decoder : decoders) decoder.decode(speech.packets[frame % frameCount], heard);
        ++frame;
    }
}
BENCHMARK(codecAlone)->Unit(benchmark::kMicrosecond);

void update(benchmark::State& state) {
    const Speech speech;
    Stats stats;
    Transmitter transmitter(stats);
    Receiver receiver(stats);
    Samples heard;
    double sent = 0, mixed = 0;
    for (std::size_t frame = 0; auto _ : state) {
        transmitter.capture(speech.frames[frame % frameCount]);
        // The callback counts the frames instead of sending them.
        transmitter.pump({.enabled = true}, true, [&](const Frame&) { ++sent; });
        // Only the very first frame carries talkStart. The speech repeats after 250 frames, but
        // the sequence number runs on, and wraps to 0 after 65535.
        for (std::uint8_t talker = 0; talker < talkers; ++talker)
            receiver.push(
                {talker, talker, static_cast<std::uint16_t>(frame), frame == 0 ? talkStart : std::uint8_t{},
                 "somebody", speech.packets[frame % frameCount]},
                20 * frame);
        mixed += receiver.mixFrame(heard, 100);
        ++frame;
    }
    // Divided by the number of passes, so 1 means one frame sent in each.
    state.counters["sent"] = {sent, benchmark::Counter::kAvgIterations};
    state.counters["mixed"] = {mixed, benchmark::Counter::kAvgIterations};
}
BENCHMARK(update)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace vh::voice

BENCHMARK_MAIN();
