/*
 * Loops one piece of music through an output device of its own. startLoop and playTrack load the
 * samples, play stores them and opens the device, and SDL then calls mix on its audio thread. The
 * music, the cursor and the matrix have no lock: they are replaced only while the device is
 * closed. The volumes are atomic, and the tap is changed under the device's lock.
 */
#include "media/audio/menu_music.h"

#include "media/audio/music_files.h"
#include "media/audio/sound_bank.h"

#include <SDL.h>
#include <algorithm>

namespace vh {

void MenuMusic::startLoop(const hpi::Vfs& data, const std::string& wavPath) {
    const std::string what = "file " + wavPath;
    if (playing == what) return;
    std::optional<audio::Pcm> pcm = audio::loadSound(data, wavPath);
    // The file keeps its rate, since mix resamples anyway, but is folded to two channels at most.
    // A failed conversion counts as a missing file.
    if (pcm && !audio::convert(*pcm, pcm->rate, std::min(pcm->channels, 2))) pcm.reset();
    play(std::move(pcm), what);
}

void MenuMusic::playTrack(const hpi::Vfs& data, int track) {
    const std::string what = "track " + std::to_string(track);
    if (playing != what) play(music::loadTrack(data, track, audio::outputRate, music::Custom::Ignored), what);
}

void MenuMusic::play(std::optional<audio::Pcm> pcm, std::string what) {
    // Comes before the test, so music that cannot be loaded still ends the old one. The name then
    // stays empty, and the next request for the same music tries again.
    stop();
    if (!pcm || pcm->samples.empty()) return;
    music = std::move(*pcm);
    cursor = audio::Cursor::start(music, 1, true);
    playing = std::move(what);
    openDevice();
}

void MenuMusic::stop() {
    // Must come first: closing waits for the callback, which reads the samples freed below.
    device.close();
    running = false;
    music = {};
    playing.clear();
}

void MenuMusic::reopen() {
    if (!device) return;
    device.close();
    openDevice();
}

// The device runs at the rate of the taps, so that the callback needs no second converter for them.
void MenuMusic::openDevice() {
    constexpr int blockFrames = 2048;
    // Both are set before the device opens, because mix uses them from its first block.
    deviceChannels = detectOutputChannels();
    matrix = audio::spreadMatrix(music.channels, deviceChannels);
    SDL_AudioSpec desired{};
    desired.freq = audio::outputRate;
    desired.format = AUDIO_S16SYS;
    desired.channels = static_cast<Uint8>(deviceChannels);
    desired.samples = blockFrames;
    desired.userdata = this;
    desired.callback = [](void* self, Uint8* stream, int bytes) {
        static_cast<MenuMusic*>(self)->mix(
            {reinterpret_cast<std::int16_t*>(stream), bytes / sizeof(std::int16_t)});
    };
    // With no changes allowed SDL converts for the hardware itself, so the callback gets exactly
    // this format, even on the fallback output.
    device = openAudioDevice(desired, nullptr, 0);
    if (!device) return stop();
    running = true;
    device.start();
}

void MenuMusic::setAudioTap(void* user, audio::AudioTap tap) {
    // Keeps mix from seeing the new function with the old user pointer.
    const std::scoped_lock lock(device);
    tapUser = user;
    tapFn = tap;
}

void MenuMusic::mix(std::span<std::int16_t> out) {
    const auto share = [](int level) {
        return static_cast<float>(std::clamp(level, 0, audio::fullLevel)) / audio::fullLevel;
    };
    // Two halves multiply: 128 and 128 of 256 give a gain of 0.25. It is read once, so a block has
    // one volume.
    const float gain = share(musicVolume) * share(masterVolume);
    const int total = static_cast<int>(out.size()) / deviceChannels;
    for (int done = 0; done < total; done += audio::sliceFrames) {
        const int frames = std::min(audio::sliceFrames, total - done);
        audio::ChannelSlices waves;
        audio::resample(music, cursor, frames, waves);
        for (int channel = 0; channel < deviceChannels; ++channel) {
            const audio::Slice sum = audio::weightedSum(waves, matrix[channel], music.channels);
            for (int i = 0; i < frames; ++i)
                out[(done + i) * deviceChannels + channel] =
                    static_cast<std::int16_t>(std::clamp(sum[i] * gain, -32768.0F, 32767.0F));
        }
    }
    // The tap gets the finished block, with the volumes already applied.
    if (tapFn) tapFn(tapUser, out.data(), total, deviceChannels);
}

}  // namespace vh
