#pragma once

#include "media/audio/device.h"
#include "media/audio/mixer.h"

#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

namespace vh::hpi {
class Vfs;
}

namespace vh::audio {

// The part of the map that the player sees, in map units.
struct Listener {
    float centreX = 0, centreZ = 0;
    float halfWidth = 1, halfHeight = 1;

    // The edges of the view are the speakers. Inside it a sound has its full level; outside it fades to
    // nothing over the view's shorter side.
    Pan panOf(float x, float z) const;
};

struct MixSettings {
    Levels levels;
    int voices = 32;
    bool evenLevels = false;  // quiet sounds are raised
};

// How to start a sound.
struct Playing {
    struct Place {
        float x = 0, z = 0;
    };

    int priority = 0;                           // 0 to 7; the higher takes the slot of the lower
    std::optional<Place> place = std::nullopt;  // without one it comes from the middle
    float volume = 1, rate = 1;
    bool loop = false;
};

// The sound of a match: the WAV files of the data set by name, loaded on first use, and the output device
// whose thread runs the mixer. All functions are for the main thread. Without a device they do nothing
// audible.
class SoundBank {
  public:
    // The mixer, kept from the audio thread for as long as this lives.
    class LockedMixer {
      public:
        LockedMixer(const AudioDevice& device, Mixer& locked) : lock(device), mixer(locked) {}
        Mixer* operator->() const { return &mixer; }

      private:
        std::scoped_lock<const AudioDevice> lock;
        Mixer& mixer;
    };

    bool silenced = false;  // no sound starts, as while a replay races

    SoundBank() = default;
    SoundBank(const SoundBank&) = delete;
    SoundBank& operator=(const SoundBank&) = delete;

    // Ends and forgets all sounds, lists those of `data`, which must outlive their use, and opens the output.
    void init(const hpi::Vfs& data);
    // Opens the chosen output anew. What plays goes on there.
    void openOutput();
    bool hasOutput() const { return static_cast<bool>(device); }
    int outChannels() const { return mixing.channels(); }
    void apply(const MixSettings& settings);
    void setAudioTap(void* user, AudioTap tap);

    // A name is that of a file under "sounds" without its extension, in any letter case.
    bool has(std::string_view name) const;
    // Null when there is no such file or it cannot be played; that is found out once.
    const Pcm* load(std::string_view name);
    // Gives a computed sound a name that no loaded one has.
    void add(std::string_view name, Pcm pcm);

    void playAt(std::string_view name, const Playing& how);
    void playWorld(std::string_view name, float x, float z, int priority) {
        playAt(name, {.priority = priority, .place = Playing::Place{x, z}});
    }
    // The sounds that play follow the view.
    void listen(const Listener& view);
    void moveVoicesOf(std::string_view name, float x, float z);

    LockedMixer mixer() { return {device, mixing}; }

  private:
    struct Sound {
        std::string path;
        bool tried = false;
        Pcm pcm;  // empty unless it is loaded
    };

    static void mixThunk(void* self, std::uint8_t* stream, int bytes);

    const hpi::Vfs* vfs = nullptr;
    std::map<std::string, Sound> sounds;  // by lower-case name
    Listener listener;
    bool evenLevels = false;
    Mixer mixing;
    void* tapUser = nullptr;
    AudioTap tapFn = nullptr;
    AudioDevice device;  // last, so that its thread ends before all that it reads
};

// The WAV file at that path, at no more than outputRate; empty when it is missing, broken or too large.
std::optional<Pcm> loadSound(const hpi::Vfs& data, const std::string& path);

// The name in a bank of a sound that game data gives with or without ".wav".
std::string soundNameOf(std::string_view written);

}  // namespace vh::audio
