#pragma once

#include "media/audio/device.h"
#include "media/audio/resampler.h"

#include <atomic>
#include <span>
#include <string>

namespace vh::hpi {
class Vfs;
}

namespace vh {

// The endless background music of the screens outside a match, on an output device of its own. Whatever
// cannot be loaded or opened leaves it silent. All functions but `active` are for the main thread.
class MenuMusic {
  public:
    // From 0 to 256. A change is heard from the next block.
    std::atomic<int> masterVolume = 256, musicVolume = 256;

    // Each of the two does nothing when the same music plays already.
    void startLoop(const hpi::Vfs& data, const std::string& wavPath);
    void playTrack(const hpi::Vfs& data, int track);
    void stop();
    // Goes on from the same place on the output that is chosen now.
    void reopen();

    void setAudioTap(void* user, audio::AudioTap tap);
    // Whether it plays. The stream takes the game's sound only while it does not.
    bool active() const { return running; }

  private:
    void play(std::optional<audio::Pcm> pcm, std::string what);
    void openDevice();
    void mix(std::span<std::int16_t> out);

    std::string playing;  // names the music; empty when there is none
    audio::Pcm music;
    audio::Cursor cursor;
    int deviceChannels = 2;
    audio::Matrix matrix{};
    void* tapUser = nullptr;
    audio::AudioTap tapFn = nullptr;
    std::atomic<bool> running = false;
    AudioDevice device;  // last, so that its thread ends before all that it reads
};

}  // namespace vh
