#pragma once

#include "media/voice/device_slot.h"
#include "media/voice/receiver.h"
#include "media/voice/reserve.h"
#include "media/voice/transmitter.h"

namespace vh {

class WallClock;

// Voice chat: the microphone, the other players' voices, and a device for each. It has no thread. Whoever has
// borrowed it from the shell calls `configure` and `update` once a frame, on the main thread.
class VoiceEngine {
  public:
    using Device = voice::DeviceState;
    using Frame = voice::Frame;
    using Incoming = voice::Incoming;
    using Speaker = voice::Speaker;

    // Opens no device yet. The clock must outlive the engine.
    explicit VoiceEngine(const WallClock& wallClock) : clock(wallClock) {}
    VoiceEngine(const VoiceEngine&) = delete;
    VoiceEngine& operator=(const VoiceEngine&) = delete;

    void configure(voice::Config wanted);
    // Keeps the microphone open outside a room, so that `micLevel` moves. Nothing of it is sent.
    void setMonitoring(bool on) { monitoring = on; }
    // Takes a packet that has arrived. It is dropped unless voice is on and the last update was in a room.
    void push(Incoming packet);
    // Voices are played only while `room` is true. `talk` is the push-to-talk key; with voice activation it
    // says whether sending is allowed. `onFrame`, which may be empty, gets each packet to send.
    void update(bool room, bool talk, const voice::OnFrame& onFrame);

    void setPlayerVolume(int slot, int percent) { receiver.setPlayerVolume(slot, percent); }
    int playerVolume(int slot) const { return receiver.playerVolume(slot); }

    bool enabled() const { return config.enabled; }
    bool transmitting() const { return transmitter.transmitting(); }
    // The recent peak of the microphone after its gain, 0 to 1.
    float micLevel() const { return transmitter.level(); }
    std::vector<Speaker> speaking() const;
    Device micState() const { return mic.state(); }
    Device outState() const { return out.state(); }
    const voice::Stats& stats() const { return counters; }
    // Returns what the player is told about a device in this state; empty while all is well.
    static const char* note(Device state);

  private:
    void closeMicrophone();
    void listen(bool wanted);
    void play(std::uint64_t nowMs);

    const WallClock& clock;
    voice::Config config;
    voice::Stats counters;
    voice::Transmitter transmitter{counters};
    voice::Receiver receiver{counters};
    voice::Reserve reserve;
    voice::DeviceSlot mic{AudioDirection::Capture}, out{AudioDirection::Playback};
    bool monitoring = false, inRoom = false;
    int capturingOpen = 0;  // the `mic.opens()` that is being read; 0 while the microphone is paused
};

}  // namespace vh
