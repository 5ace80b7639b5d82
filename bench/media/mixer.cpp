// What the audio thread does for each block, and what a change of track costs the main thread.

#include "demo/writers/wav.h"
#include "media/audio/playlist.h"
#include "media/audio/sound_bank.h"
#include "tests/support/data_set.h"

#include <SDL_stdinc.h>
#include <benchmark/benchmark.h>
#include <ctime>
#include <random>
#include <thread>

namespace vh::audio {
namespace {

Pcm hiss(int seconds, int rate, int channels) {
    Pcm pcm{std::vector<std::int16_t>(seconds * rate * channels), rate, channels};
    std::minstd_rand random;
    for (std::int16_t& sample : pcm.samples) sample = static_cast<std::int16_t>(random() % 2001 - 1000);
    return pcm;
}

// 1,024 frames of stereo from mono voices at 22,050 Hz, with stereo music or without.
void block(benchmark::State& state) {
    const Pcm sound = hiss(1, 22050, 1);
    Pcm music = hiss(state.range(1) ? 1 : 0, outputRate, 2);
    Mixer mixer(2);
    mixer.setVoiceLimit(Mixer::slotCount);
    mixer.swapMusic(music);
    for (int i = 0; i < state.range(0); ++i)
        mixer.start({.pcm = &sound,
                     .cursor = Cursor::start(sound, 1, false),
                     .pan = {static_cast<float>(i % 9 - 4) / 5}});
    std::array<std::int16_t, 2 * 1024> out;
    std::uint64_t frame = 0;
    for (auto _ : state) {
        for (Voice& voice : mixer.voices()) voice.cursor.pos = (frame += 7919) % 20000 * Cursor::oneFrame;
        mixer.rewindMusic();
        mixer.mix(out);
        benchmark::DoNotOptimize(out);
    }
    state.counters["voices"] = static_cast<double>(std::ranges::count_if(mixer.voices(), &Voice::active));
}
BENCHMARK(block)->Args({256, 0})->Args({32, 1})->Unit(benchmark::kMillisecond);

double threadMs() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

// Ten changes between tracks of three minutes. Only the counter means anything.
void changeOfTrack(benchmark::State& state) {
    SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
    const hpi::Vfs data = test::dataSet(
        {{"music/2.mp3", demo::writeWav(std::vector<double>(180 * outputRate, 0.1), {outputRate, 2})}});
    SoundBank bank;
    bank.init(data);
    Playlist playlist(bank);
    double worst = 0;
    for (auto _ : state) {
        bank.mixer()->musicFade = 0;
        for (bool first = true; bank.mixer()->musicFade == 0; first = false) {
            const double start = threadMs();
            playlist.update();
            if (first) playlist.play(data, {1}, Playlist::AtEnd::Hold);
            worst = std::max(worst, threadMs() - start);
            std::this_thread::sleep_for(std::chrono::milliseconds(16));
        }
    }
    state.counters["worst frame ms"] = worst;
}
BENCHMARK(changeOfTrack)->Iterations(10)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vh::audio

BENCHMARK_MAIN();
