#pragma once

#include "media/audio/resampler.h"

#include <array>
#include <cstdint>
#include <span>

namespace vh::audio {

struct Levels {
    int master = fullLevel, effects = fullLevel, music = fullLevel / 2;
    Gains channelGain{1, 1, 1, 1, 1, 1, 1, 1};
};

// Where a sound is heard.
struct Pan {
    float x = 0;     // -1 left to 1 right
    float y = 0;     // -1 front to 1 rear
    float gain = 1;  // what the distance leaves of it
};

struct Voice {
    const Pcm* pcm = nullptr;  // must outlive the voice
    Cursor cursor;
    float volume = 1;
    Pan pan;
    bool positional = false;  // its pan follows from its place in the world
    float worldX = 0, worldZ = 0;
    int priority = 0;
    std::uint64_t serial = 0;  // rises with each start

    bool active() const { return pcm && !cursor.ended(*pcm); }
};

// Mixes one music track and up to 256 voices for one to eight speakers. It knows no device and takes no lock;
// `mix` allocates nothing, and gives the same samples however the time is cut into blocks.
class Mixer {
  public:
    static constexpr int slotCount = 256, fewestSlots = 8;

    Levels levels;
    int musicFade = fullLevel;  // on top of levels.music

    explicit Mixer(int channels = 1) { setChannels(channels); }

    void setChannels(int count);
    int channels() const { return outChannels; }
    // Ends the voices in the slots beyond the new limit.
    void setVoiceLimit(int limit);

    // Takes a free slot, or else that of the oldest of the least important voices below its own priority.
    // False when there is none. Priorities 0 and 1 never take another's slot. Nothing ends a loop, so a sound
    // loops only once, and loops get at most half of the slots.
    bool start(const Voice& voice);
    std::span<Voice> voices() { return std::span(slots).first(static_cast<std::size_t>(voiceLimit)); }
    void stopVoices() { slots.fill({}); }

    // Plays `track` from its start and leaves the former one in its place, to be freed outside the lock.
    void swapMusic(Pcm& track);
    void rewindMusic() { musicCursor.pos = 0; }
    bool hasMusic() const { return !music.samples.empty(); }
    bool musicEnded() const { return musicCursor.ended(music); }

    // Fills whole frames of channels() samples at outputRate.
    void mix(std::span<std::int16_t> out);

  private:
    class Bus;

    Voice* slotFor(const Voice& voice);
    void mixMusic(Bus& bus, int frames);
    void mixVoice(Bus& bus, Voice& voice, int frames) const;

    int outChannels = 1;
    int voiceLimit = 32;
    std::uint64_t lastSerial = 0;
    std::array<Voice, slotCount> slots{};
    Pcm music;
    Cursor musicCursor;
    float bass = 0;      // the state of the subwoofer's low-pass
    float overload = 1;  // by which the output is turned down so that it does not clip
    // By the number of channels of the source, less one.
    std::array<Matrix, maxChannels> downmix{}, spread{}, toStereo{};
    std::array<Gains, maxChannels> toSubwoofer{};
};

}  // namespace vh::audio
